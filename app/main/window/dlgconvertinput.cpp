// The main window's input page: how files come in from outside, the filter, the hot folders.
#include <QDropEvent>
#include <QShortcut>

#include "app/core/background.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/filelist/views/filedrag.h"
#include "app/filelist/views/filelistviewex.h"
#include "app/main/filearguments.h"
#include "app/main/hotfolders/dlghotfolder.h"
#include "app/main/hotfolders/hotfolders.h"
#include "app/main/window/closing.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/outputform.h"
#include "ui_dlgconvert.h"

void DlgConvert::setupInput()
{
    ui->wFilelist->layout()->setContentsMargins({});
    MySingleton<MyThumbSettings>::instance().viewSettings.onTheFly = true;
    connect(inputModel(), &ItemModel::rowsInserted, this, &DlgConvert::updateListCount);
    connect(inputModel(), &ItemModel::rowsRemoved, this, &DlgConvert::updateListCount);
    connect(inputModel(), &ItemModel::modelReset, this, &DlgConvert::updateListCount);
    // Qt ignores the shortcuts of a hidden or disabled widget. As a child of this page, the Delete
    // key therefore removes files only while the page is shown.
    connect(new QShortcut(QKeySequence::Delete, ui->tabFileList), &QShortcut::activated, ui->wFilelist,
            &FileListWidget::removeSelectedFiles);
    connect(ui->filter, &QLineEdit::textChanged, this, &DlgConvert::onFilter);
    connect(ui->pbFilter, &QPushButton::clicked, this, &DlgConvert::onDelFilter);
    connect(ui->pbUnfilter, &QPushButton::clicked, this, &DlgConvert::onDelUnfilter);
    connect(ui->pbHotFolders, &QPushButton::clicked, this, &DlgConvert::onHotFolders);
    // Queued, so that the queue starts its work from the event loop and not in the middle of the
    // code in HotFolders that emits the signal.
    connect(m_hotFolders, &HotFolders::processNeeded, this, &DlgConvert::onHotFoldersRequested,
            Qt::QueuedConnection);
    // No signal has come yet, so the caption and the buttons get their first state here.
    updateListCount();
}

ItemModel* DlgConvert::inputModel() const
{
    return ui->wFilelist->view()->itemModel();
}

// Takes over the arguments of a program start. The files are read in the background and reach the
// list later, while the page and the output folder change at once. Without arguments the window
// stays as it is.
void DlgConvert::argMessage(const QStringList& arguments)
{
    if (arguments.isEmpty())
        return;
    inBackground(
        this, [arguments] { return readFileArguments(arguments); },
        [this](const FileArguments& found) {
            if (found.onlyPictures)
                inputModel()->addPictures(found.paths);
            else
                inputModel()->addFileList(found.paths);
        });
    ui->tabWidget->setCurrentIndex(ActionsPage);
    if (const QString folder = outputArgument(arguments); !folder.isEmpty()) {
        // Starts from what the form shows now, so that only the target and the folder differ when
        // everything is written back to the output page.
        RunSettings settings = currentSettings();
        settings.target = RunSettings::Folder;
        settings.usesFolder = true;
        settings.folder = folder;
        m_output->show(settings);
    }
}

// Drops are refused during the run of the list, whose end may clear it, and if the drag began in this
// program.
bool DlgConvert::acceptDrop(QDropEvent* event) const
{
    // The event starts out as refused. acceptAsCopy() comes last in the chain, so it can accept
    // the event only when the other two conditions hold.
    event->ignore();
    return !m_queue->isListRunning() && !event->source() && acceptAsCopy(event);
}

void DlgConvert::dragEnterEvent(QDragEnterEvent* event)
{
    // Accepted whatever it carries, because Qt sends no move events after a refused enter event.
    // The decision is made in dragMoveEvent() and again in dropEvent(), as a run may begin or end
    // during the drag.
    event->accept();
}

void DlgConvert::dragMoveEvent(QDragMoveEvent* event)
{
    acceptDrop(event);
}

void DlgConvert::dropEvent(QDropEvent* event)
{
    if (!acceptDrop(event))
        return;
    inputModel()->addFileList(localPaths(event->mimeData()));
    ui->tabWidget->setCurrentIndex(InputPage);
}

void DlgConvert::updateListCount()
{
    const int count = inputModel()->count();
    const bool isFiltered = !ui->filter->text().isEmpty();
    ui->tabWidget->setTabText(InputPage, tr("Input: %n file(s)", nullptr, count));
    ui->pbConvert->setEnabled(count > 0);
    ui->pbFilter->setEnabled(count > 0);
    ui->pbFilter->setVisible(isFiltered);
    ui->pbUnfilter->setVisible(isFiltered);
}

void DlgConvert::onFilter(const QString& text)
{
    // Dropped before the rows change, so that no file stays selected that the new filter hides.
    ui->wFilelist->view()->itemSelection()->selectNone();
    inputModel()->setFilter(text);
    updateListCount();
}

// Removes the files that pass the filter and then shows the others. The filter must be cleared
// last: with an empty filter, selectAll() would take the whole list.
void DlgConvert::onDelFilter()
{
    ui->wFilelist->selectAll();
    ui->wFilelist->removeSelectedFiles();
    ui->filter->clear();
}

void DlgConvert::onDelUnfilter()
{
    ItemModel* const model = inputModel();
    // Remembered while the filter still applies. Clearing it runs onFilter() at once, so the loop
    // below sees all files. If 3 of 10 passed, the other 7 are collected.
    const QSet<ItemData*> passed(model->visibleItems().begin(), model->visibleItems().end());
    ui->filter->clear();
    QList<QModelIndex> others;
    for (int row = 0; row < model->count(); ++row) {
        if (!passed.contains(model->itemAt(row)))
            others += model->index(row, 0);
    }
    // Removed in one call after the loop, because removing them one by one would shift the rows
    // still to be visited.
    model->removeIndexes(others);
}

void DlgConvert::onHotFolders()
{
    // Asked before the dialog, since confirming it may change the answer.
    const bool wereSetUpElsewhere = m_hotFolders->areSetUpElsewhere();
    if (!editHotFolders(this))
        return;
    m_hotFolders->start();
    // At its end this window stores only what has changed in it, and the rest would be the other one's again.
    if (wereSetUpElsewhere)
        saveDefaults();
}

void DlgConvert::onHotFoldersRequested()
{
    m_queue->next();
}

// Asked for between two runs. Until then the files stay pending.
QStringList DlgConvert::takeNewFiles()
{
    // Returns before HotFolders is asked, so the files are not taken from it.
    if (m_closing->isUnderWay())
        return {};
    const QStringList files = m_hotFolders->takeNewFiles();
    // Files that have been taken must go somewhere: to the queue as a batch, or, with the box
    // unchecked, to the input list. In that case the list also gets those the queue has held back,
    // and the queue gets an empty batch.
    if (ui->cbHotFolderProcess->isChecked())
        return files;
    if (const QStringList all = m_queue->takeHeldBack() + files; !all.isEmpty())
        inputModel()->addFileList(all);
    return {};
}
