/*
 * Adds up the errors of successive runs until they count as seen, and keeps the paths concerned in
 * the settings. A run goes through beginRun, show and endRun: the first carries over the unseen
 * count, the second adds the run's own, the last merges its paths into the stored lists. markSeen
 * ends this by forgetting what this window has told. Stored lists are altered only through
 * changeStored, since other windows use them too.
 */
#include "app/main/window/unseenerrors.h"

#include <QEvent>
#include <QFileInfo>
#include <future>

#include "app/core/diskthreads.h"
#include "app/core/settings/settingshelper.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/statusform.h"
#include "app/run/batchrun.h"
#include "ui_dlgconvert.h"

namespace {

typedef UnseenErrors::Missing Missing;

const int mostRemembered = 1000;  // a full disk may meet a whole archive

// Pairs each settings key with its list, so that the functions below treat both lists alike.
const struct {
    const char* key;
    QStringList Missing::*paths;
} kinds[] = {{"Undelivered", &Missing::undelivered}, {"Unwritten", &Missing::unwritten}};

// Keeps the order of the paths, on which the latest-first lists depend.
QStringList without(const QStringList& paths, const QStringList& others)
{
    const QSet<QString> unwanted(others.begin(), others.end());
    QStringList rest;
    for (const QString& path : paths) {
        if (!unwanted.contains(path))
            rest += path;
    }
    return rest;
}

void remove(Missing& missing, const Missing& others)
{
    for (const auto& [key, paths] : kinds)
        missing.*paths = without(missing.*paths, others.*paths);
}

void add(Missing& missing, const Missing& latest)
{
    // Removing first avoids duplicates and moves a repeated path to the front: [b, a] with the
    // latest [a] becomes [a, b]. The cut then drops the oldest entries of each list.
    remove(missing, latest);
    for (const auto& [key, paths] : kinds)
        missing.*paths = (latest.*paths + missing.*paths).mid(0, mostRemembered);
}

// Other windows share what is stored, and may have shown some of it to somebody.
template <class Change>
Missing changeStored(const Change& change)
{
    SettingsHelper group("Convert");
    // Fetches what other windows have written, so that the change applies to the current lists and
    // not to an outdated copy.
    group.store().sync();
    Missing missing;
    for (const auto& [key, paths] : kinds)
        missing.*paths = group.value(key).toStringList();
    const Missing before = missing;
    change(missing);
    for (const auto& [key, paths] : kinds) {
        // Unchanged lists are not written back.
        if (missing.*paths != before.*paths)
            group.setValue(key, missing.*paths);
    }
    return missing;
}

// What lies on a drive that is away has not gone.
bool hasGone(const QString& path)
{
    // If "/media/usb" itself is missing, "/media/usb/a.jpg" is kept; if only the file is missing,
    // it has gone.
    const QFileInfo file(path);
    return !file.exists() && QFileInfo::exists(file.path());
}

// A drive that hangs gives no answer in time.
Missing withoutGone(const Missing& missing)
{
    if (!missing.count())
        return {};
    // The task owns a copy of the lists and is shared with the thread, so it may finish long after
    // this function has returned. After 500 milliseconds the lists are returned unfiltered.
    const auto task = std::make_shared<std::packaged_task<Missing()>>([rest = missing]() mutable {
        for (const auto& [key, paths] : kinds) {
            QStringList& all = rest.*paths;
            all.erase(std::remove_if(all.begin(), all.end(), hasGone), all.end());
        }
        return rest;
    });
    std::future<Missing> rest = task->get_future();
    startDiskThread([task] { (*task)(); });
    const bool isReady = rest.wait_for(std::chrono::milliseconds(500)) == std::future_status::ready;
    return isReady ? rest.get() : missing;
}

}  // namespace

UnseenErrors::UnseenErrors(const Ui::DlgConvertClass& form, StatusForm& status) : ui(&form), m_status(status)
{
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &UnseenErrors::onPageChanged);
    // Key presses reach the view itself, but mouse and wheel events go to its viewport, so both
    // are watched.
    ui->teLog->installEventFilter(this);
    ui->teLog->viewport()->installEventFilter(this);

    m_told = missing();
    if (!m_told.count())
        return;
    m_status.log(m_told.text(mostRemembered) + '\n');
    show(m_told.count());
}

void UnseenErrors::onConvert()
{
    // Tells whether the user started the run from the status page. After the window has turned
    // there, this would be true for every run, and unseen errors would be forgotten.
    if (m_isPageOpen)
        markSeen();
}

void UnseenErrors::beginRun()
{
    // Taken before show overwrites the count. With 2 unseen errors, a run that reports 3 shows 5.
    m_earlierCount = m_areSeen ? 0 : m_count;
    show(0);
}

void UnseenErrors::show(int count)
{
    if (count > 0)
        m_areSeen = false;
    // The count is the run's total so far, not an increment: reports of 1 and then 3 add 3.
    m_count = m_earlierCount + count;
    m_status.showErrors(m_count);
}

void UnseenErrors::endRun(const BatchRun& run)
{
    const BatchRun::Result& result = run.result();
    // Whoever has cancelled the delivery knows of it, but not whose session has ended meanwhile.
    const bool isKnown = run.isAttended() && !run.isLeftAlone() && run.wish() < BatchRun::Nothing;
    Missing added;
    if (!isKnown && !result.undeliveredFolder.isEmpty())
        added.undelivered += result.undeliveredFolder;
    if (!isKnown)
        added.unwritten = result.unwritten;
    if (added.count())
        m_areSeen = false;
    // Noted per window too, so that markSeen forgets only what was told here.
    add(m_told, added);
    changeStored([&](Missing& missing) {
        // Files converted now are no longer owed. This precedes the adding, so that a file that is
        // also among the new failures stays listed.
        remove(missing, {{}, result.converted});
        add(missing, added);
    });
}

Missing UnseenErrors::missing() const
{
    // Reading also stores the shortened lists, although the method is const.
    return changeStored([](Missing& missing) { missing = withoutGone(missing); });
}

void UnseenErrors::forget(const Missing& seen)
{
    changeStored([&seen](Missing& missing) { remove(missing, seen); });
}

QString UnseenErrors::Missing::text(int most) const
{
    const auto list = [most](const QStringList& paths) {
        // With a limit of 2, three paths give the first two and "...".
        return (paths.size() > most ? paths.mid(0, most) + QStringList("...") : paths).join('\n');
    };
    QStringList texts;
    if (!undelivered.isEmpty())
        texts +=
            tr("The finished pictures were not delivered. They are kept here:\n%1").arg(list(undelivered));
    if (!unwritten.isEmpty())
        texts += tr("These files were not converted, because their outputs could not be written:\n%1")
                     .arg(list(unwritten));
    return texts.join("\n\n");
}

void UnseenErrors::markSeen()
{
    // The count shown stays until the next beginRun, which then starts from 0.
    m_areSeen = true;
    if (m_told.count())
        forget(std::exchange(m_told, {}));
}

bool UnseenErrors::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::MouseButtonPress || type == QEvent::KeyPress || type == QEvent::Wheel)
        markSeen();
    // The log still gets the event.
    return false;
}

void UnseenErrors::onPageChanged()
{
    // Opening the page is not enough; errors count as seen once it is left.
    const bool wasOpen = std::exchange(m_isPageOpen, ui->tabWidget->currentIndex() == DlgConvert::StatusPage);
    if (wasOpen)
        markSeen();
}
