#include "fuzz/window/habits.h"

#include "app/main/window/dlgconvert.h"
#include "app/run/runsettings.h"

namespace {

class Habit {
public:
    explicit Habit(const std::function<int(int)>& below) : m_below(below) {}

    const QList<Step>& steps() const { return m_steps; }

    void useFormat()
    {
        open(DlgConvert::OutputPage);
        pick("cbFormat", 60);
        press("tbFormatSettings");
    }
    void useReadOptions()
    {
        open(DlgConvert::SettingsPage);
        press("pbLoadSettings");
    }
    void convert()
    {
        press("pbConvert");
        wait(400);
    }
    // The second time there is a question.
    void convertTwice()
    {
        choose(RunSettings::Folder);
        press("rbSrcFolder");
        convert();
        convert();
    }
    void replaceOriginals()
    {
        choose(RunSettings::Folder);
        press("cbDelOrg");
        pick("cbOverwrite", 4);
        pick("cbFormat", 8);
        press("pbConvert");
        key("Return");  // to the question about it
        wait(400);
    }
    void stop()
    {
        press("pbConvert");
        press("pbStop");
    }
    void closeDuringRun()
    {
        press("pbConvert");
        m_steps += Step{"close"};
    }
    void sendMail()
    {
        choose(RunSettings::Email);
        convert();
        press("cbUseClient");
        key("Return");
        wait(400);
    }
    void upload()
    {
        choose(RunSettings::Ftp);
        press("tbFtpSettings");
        write("leHost", "host");
        key("Return");
        write("cbList", "site");
        key("Return");
        convert();
    }
    void pack()
    {
        choose(RunSettings::Zip);
        write("leZIPFile", "pictures");
        convert();
    }
    void useHotFolder()
    {
        open(DlgConvert::InputPage);
        press("pbHotFolders");
        press("pbAddHot");
        m_steps += Step{"choose", m_below(2) ? "sub" : "."};
        press("QPushButton");  // OK
        wait(200);
        for (int i = m_below(3); i >= 0; --i)
            m_steps += Step{"file", "a.png", "copy", QString("sub/hot%1.png").arg(m_below(20))};
        wait(600);
    }
    void openListMenu()
    {
        const char* const views[] = {"rbThumb1", "rbThumb", "rbThumb2", "rbList"};
        open(DlgConvert::InputPage);
        press(views[m_below(4)]);
        m_steps += Step{"click", "wFilelist", QString("%1 %2").arg(m_below(100)).arg(m_below(100)), "right"};
    }
    void filter()
    {
        open(DlgConvert::InputPage);
        write("filter", m_below(2) ? "b" : "png");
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

private:
    void open(DlgConvert::Page page) { m_steps += Step{"page", QString::number(page)}; }
    void press(const QString& widget) { m_steps += Step{"click", widget, "50 50"}; }
    void key(const QString& name) { m_steps += Step{"key", name}; }
    void wait(int milliseconds) { m_steps += Step{"wait", QString::number(milliseconds)}; }
    void write(const QString& field, const QString& text)
    {
        press(field);
        key("Ctrl+A");
        m_steps += Step{"text", text};
    }
    void pickEntry(const QString& box, int number)
    {
        press(box);
        key("Home");
        for (int i = 0; i < number; ++i)
            key("Down");
        key("Return");
    }
    void pick(const QString& box, int count) { pickEntry(box, m_below(count)); }
    void choose(RunSettings::Target target)
    {
        open(DlgConvert::OutputPage);
        pickEntry("cbOutput", target);
    }

    const std::function<int(int)> m_below;
    QList<Step> m_steps;
};

}  // namespace

QList<Step> habit(const std::function<int(int)>& below)
{
    void (Habit::*const habits[])() = {
        &Habit::useFormat,      &Habit::useFormat,    &Habit::useReadOptions,   &Habit::convert,
        &Habit::convert,        &Habit::convertTwice, &Habit::replaceOriginals, &Habit::stop,
        &Habit::closeDuringRun, &Habit::sendMail,     &Habit::upload,           &Habit::pack,
        &Habit::useHotFolder,   &Habit::openListMenu, &Habit::filter,           &Habit::lookAtPreview,
    };
    Habit habit(below);
    (habit.*habits[below(int(std::size(habits)))])();
    return habit.steps();
}
