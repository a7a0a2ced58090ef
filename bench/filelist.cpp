// Times common operations on a long file list, using the program's input page.
//
//     QT_QPA_PLATFORM=offscreen bench-filelist FOLDER
//
// Each line shows the CPU time of all threads, and the longest stretch for which the GUI thread was blocked.
#include <QApplication>
#include <QFile>
#include <cstdio>

#include "app/filelist/filelistwidget.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemselection.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/filelist/views/filelistviewex.h"
#include "app/main/startup.h"
#include "bench/measures.h"

namespace {

// Times the step, and the event processing that follows it while isBusy() is true.
void measure(const QString& name, const std::function<void()>& step, const std::function<bool()>& isBusy = {})
{
    // The process clock includes worker threads, so work moved off the GUI thread still counts in
    // the total. The thread clock in timed() sees the calling thread alone and stands still while
    // it sleeps.
    const double begin = milliseconds(CLOCK_PROCESS_CPUTIME_ID);
    double longest = 0;
    const auto timed = [&](const std::function<void()>& part) {
        const double start = milliseconds(CLOCK_THREAD_CPUTIME_ID);
        part();
        longest = qMax(longest, milliseconds(CLOCK_THREAD_CPUTIME_ID) - start);
    };
    // The step and the events it has posted count as one stretch, because the user would wait
    // through both.
    timed([&] {
        step();
        QApplication::processEvents();
    });
    // Waiting for events lets the thread sleep; polling would burn processor time that ends up in
    // the total. Without isBusy the measurement ends after the first round.
    while (isBusy && isBusy())
        timed([] { QApplication::processEvents(QEventLoop::WaitForMoreEvents); });
    printf("%-36s %6.0f ms, longest %5.0f ms\n", qUtf8Printable(name),
           milliseconds(CLOCK_PROCESS_CPUTIME_ID) - begin, longest);
    fflush(stdout);
}

void fill(ItemModel& model, const QString& folder)
{
    // Both memory figures are growth since this point, divided by the file count, so the one after
    // "load" includes what "add" took. A growth of 3,000,000 bytes over 1,000 files prints 3000.
    const double before = usedBytes();
    const auto tellMemory = [&] {
        printf("%d files, %.0f bytes each\n", model.count(), (usedBytes() - before) / qMax(model.count(), 1));
    };
    model.setUseThread(false, 0);
    measure(
        "add", [&] { model.addFileList({folder}); }, [&] { return model.isAdding(); });
    tellMemory();
    model.setUseThread(true, 0);
    measure(
        "load", [&] { model.startThread(); }, [&] { return model.threadRunning(); });
    tellMemory();
    model.setUseThread(false, 0);
    // The path is that of the first row, so the list is offered a file it already holds.
    measure(
        "add one more", [&] { model.addFileList({model.itemAt(0)->fullFilename()}); },
        [&] { return model.isAdding(); });
}

void sortAndFilter(ItemModel& model)
{
    // Counting down makes column 0 the last sort, and each sort starts from the order that the one
    // before has left.
    for (int column = ItemViewSettings::IptcKeywords; column >= 0; --column)
        measure("sort by " + model.headerData(column, Qt::Horizontal).toString(),
                [&] { model.sort(column); });
    for (const QString pattern : {"1", "12", "nothing", ""})
        measure("filter \"" + pattern + '"', [&] { model.setFilter(pattern); });
}

void selectAndRemove(FileListWidget& page, ItemModel& model, ItemSelectionModel& selection)
{
    measure("select all", [&] { selection.selectAll(); });
    measure("their paths", [&] { ItemSelection(&selection).files(ItemSelection::SelectionSelected); });
    measure("sort with all selected", [&] { model.sort(ItemViewSettings::Size); });
    // Tags the first half in order of size, outside measure() and so untimed. With 5 rows, rows 0
    // and 1 are tagged.
    for (int row = 0; row < model.count(); ++row)
        model.itemAt(row)->setTagged(row < model.count() / 2);
    measure("select half", [&] { selection.selectTagged(); });
    // Sorting by name can scatter the tagged rows, so the next selection may have to gather many
    // short ranges instead of one block.
    measure("sort with half selected", [&] { model.sort(ItemViewSettings::Name); });
    measure("select them again", [&] { selection.selectTagged(); });
    measure("invert", [&] { selection.invertSelection(); });
    measure("remove them", [&] { page.removeSelectedFiles(); });
    measure("remove all", [&] { page.clear(); });
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc != 2) {
        fputs("usage: bench-filelist FOLDER\n", stderr);
        return 2;
    }
    QApplication application(argc, argv);
    QApplication::setApplicationName("bench-filelist");
    const Startup startup(application.arguments());
    MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly = true;
    FileListWidget page;
    page.resize(1200, 800);
    // The page is shown and its first events are handled here, so that this cost does not fall on
    // the first measurement.
    page.show();
    QApplication::processEvents();

    ItemModel& model = *page.view()->itemModel();
    fill(model, QFile::decodeName(argv[1]));
    sortAndFilter(model);
    selectAndRemove(page, model, *page.view()->itemSelection());
}
