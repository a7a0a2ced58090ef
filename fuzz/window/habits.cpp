/*
 * Makes up sequences of steps that belong together, such as choosing sources, an output and a
 * format and then converting. habit() draws one method from a table, lets it append its steps to a
 * new Habit and returns them; no window is touched here. Small private helpers write the single
 * steps, and larger ones such as saveBesideSources and convert form the usual beginning and end of
 * a run. All chance comes from the function passed in, so the same numbers give the same steps.
 */
#include "fuzz/window/habits.h"

#include "app/core/formatlists.h"
#include "app/core/settings/savesettings.h"
#include "app/main/window/dlgconvert.h"

namespace {

// Collects the steps of a habit. The methods only append, so one habit can contain another, as
// usePreset does with changeOutput.
class Habit {
public:
    explicit Habit(const Chance& below) : m_below(below) {}

    const QList<Step>& steps() const { return m_steps; }

    void writeWithOptions()
    {
        // The format comes before its settings are opened, and is one that has some, so that there
        // is something to change.
        saveBesideSources();
        set("cbFormat", formatWithOptions());
        press("tbFormatSettings");
        changeFields(3);
        accept();
        convert();
    }
    void writeAnyFormat()
    {
        saveBesideSources();
        set("cbFormat");
        convert();
    }
    void useAction()
    {
        open(DlgConvert::ActionsPage);
        // Otherwise the new actions join those of earlier steps.
        if (m_below(2))
            press("tbClear");
        // One to three actions. "entry" without texts leaves the choice in the button's menu open.
        for (int i = m_below(3); i >= 0; --i) {
            press("tbAdd");
            m_steps += Step{"entry"};
            changeFields(4, "apActionList");
        }
        if (m_below(2))
            convert();
    }
    void changeOutput()
    {
        // The fields come afterwards, so that this doesn't undo them.
        saveBesideSources();
        changeFields(6, "outputBoxes");
        convert();
    }
    // The second time the files are there.
    void convertTwice()
    {
        saveBesideSources();
        set("cbOverwrite");
        // Whether to overwrite is left open above, so the second run meets its own outputs with
        // either setting.
        convert();
        convert();
    }
    void replaceOriginals()
    {
        saveBesideSources();
        set("cbDelOrg");
        set("cbOverwrite");
        if (m_below(2))
            set("cbFormat", "Original");
        convert();
    }
    void stop()
    {
        // No finish in between, as it would wait until there is nothing left to stop.
        press("pbConvert");
        press("pbStop");
    }
    void closeDuringRun()
    {
        // If the run still goes on when the window has closed, use() in main.cpp ends the process
        // with code 0, and the rest of the play is dropped.
        press("pbConvert");
        m_steps += Step{"close"};
    }
    void sendMail()
    {
        chooseTarget("E-Mail");
        press("pbConvert");
        finish();
        // The client is switched on after these random fields, so that they can't switch it off
        // again.
        changeFields(3);
        set("cbUseClient", "on");
        accept();
        finish();
    }
    void upload()
    {
        chooseTarget("FTP");
        // The host needn't exist: in isolation only local sockets can be made, so the upload meets
        // a failing connection.
        press("tbFtpSettings");
        set("leHost", "host");
        press("tbSave");
        set("cbList", "site");
        accept();
        changeFields(2);
        accept();
        convert();
    }
    void pack()
    {
        chooseTarget("ZIP");
        set("leZIPFile", m_below(2) ? "pictures" : "sub/more.zip");
        convert();
    }
    void useHotFolder()
    {
        open(DlgConvert::InputPage);
        press("pbHotFolders");
        press("pbAddHot");
        m_steps += Step{"choose", m_below(2) ? "sub" : "."};
        accept();
        // Gives the watch time to begin before files arrive; the later pause lets it notice them.
        wait(100);
        // One to three copies under twenty names, so a later one may replace an earlier one.
        for (int i = m_below(3); i >= 0; --i)
            m_steps += Step{"file", "a.png", "copy", QString("sub/hot%1.png").arg(m_below(20))};
        wait(300);
        finish();
    }
    void useListMenu()
    {
        // As many names as the number given to `below` further down.
        const char* const views[] = {"rbThumb1", "rbThumb", "rbThumb2", "rbList"};
        open(DlgConvert::InputPage);
        press(views[m_below(4)]);
        m_steps += Step{"copy"};
        m_steps += Step{"click", "wFilelist", QString("%1 %2").arg(m_below(100)).arg(m_below(100)), "right"};
        // Chooses from the menu that the right click brings up.
        m_steps += Step{"entry"};
    }
    void filter()
    {
        open(DlgConvert::InputPage);
        set("filter", m_below(2) ? "b" : "png");
        press(m_below(2) ? "pbFilter" : "pbUnfilter");
    }
    void lookAtPreview()
    {
        open(DlgConvert::ActionsPage);
        press(m_below(2) ? "tbNext" : "tbPrevious");
        press(m_below(2) ? "tbZoom100" : "tbZoomIn");
        m_steps += Step{"drag", "wDstView", "30 30", "wDstView", "70 60"};
        m_steps += Step{"wheel", "wDstView", m_below(2) ? "120" : "-240"};
    }
    void usePreset()
    {
        press("tbScriptSave");
        // With just three names, presets are often saved over earlier ones.
        m_steps += Step{"choose", QString("preset%1").arg(m_below(3))};
        if (m_below(2))
            changeOutput();
        set("cbScript");
    }
    void changeSettings()
    {
        open(DlgConvert::SettingsPage);
        changeFields(3, "tab_2");
        press("pbLoadSettings");
        changeFields(4);
        accept();
    }

private:
    // The page is noted as its number, so a new order of DlgConvert::Page changes what noted steps
    // do.
    void open(DlgConvert::Page page) { m_steps += Step{"page", QString::number(page)}; }
    void press(const QString& widget) { m_steps += Step{"click", widget, "50 50"}; }
    void accept() { m_steps += Step{"accept"}; }
    void wait(int milliseconds) { m_steps += Step{"wait", QString::number(milliseconds)}; }
    void finish() { m_steps += Step{"finish"}; }
    // The value has to be encoded already. The fixed ones here have no character that encoding
    // would change; labels of formats go through encodedText. "?" leaves the value open.
    void set(const QString& field, const QString& value = "?") { m_steps += Step{"set", field, value}; }
    void changeFields(int most, const QString& place = {})
    {
        // Counts down to 0, so at least one field is changed: with `most` 3, `below` gives 0 to 2
        // and there are one to three. "?outputBoxes" leaves the field open within that place, a
        // bare "?" leaves it open altogether.
        for (int i = m_below(most); i >= 0; --i)
            set('?' + place);
    }
    QString formatWithOptions() const
    {
        QStringList labels;
        for (const auto& [label, format] : formatList(true, false))
            if (TVKSaveSettings::hasSettings(format))
                labels += encodedText(label);
        return labels.isEmpty() ? "?" : labels[m_below(labels.size())];  // the user may offer only others
    }
    // A few, for with the outputs of earlier runs the list grows and grows.
    void chooseSources()
    {
        open(DlgConvert::InputPage);
        press("pbRemoveAll");
        m_steps += Step{"drop"};
    }
    // The target must be spelled like the item in the box, since setField compares with case. Half
    // of the time the sources stay as they are.
    void chooseTarget(const QString& target)
    {
        if (m_below(2))
            chooseSources();
        open(DlgConvert::OutputPage);
        set("cbOutput", target);
    }
    void saveBesideSources()
    {
        chooseTarget("Folder");
        set("rbSrcFolder", "on");
    }
    // A question may come up on the way.
    void convert()
    {
        // User in main.cpp waits only while the main window is on top, and at most five seconds.
        // So the first finish also ends at a question, and the second waits for the rest of the
        // run.
        press("pbConvert");
        finish();
        finish();
    }

    const Chance m_below;
    QList<Step> m_steps;
};

}  // namespace

QList<Step> habit(const Chance& below)
{
    // Repeated lines are weights: writeWithOptions has 3 of 24 places, so it comes up once in
    // eight. Any change to the table changes what a seed plays, but not what noted steps do.
    void (Habit::*const habits[])() = {
        &Habit::writeWithOptions,
        &Habit::writeWithOptions,
        &Habit::writeWithOptions,
        &Habit::writeAnyFormat,
        &Habit::useAction,
        &Habit::useAction,
        &Habit::useAction,
        &Habit::changeOutput,
        &Habit::changeOutput,
        &Habit::convertTwice,
        &Habit::replaceOriginals,
        &Habit::replaceOriginals,
        &Habit::stop,
        &Habit::closeDuringRun,
        &Habit::sendMail,
        &Habit::upload,
        &Habit::pack,
        &Habit::useHotFolder,
        &Habit::useListMenu,
        &Habit::useListMenu,
        &Habit::filter,
        &Habit::lookAtPreview,
        &Habit::usePreset,
        &Habit::changeSettings,
    };
    Habit habit(below);
    (habit.*habits[below(int(std::size(habits)))])();
    return habit.steps();
}
