/*
 * Connects the list view with its buttons, its display modes and the drop area that can stand in
 * for an empty list. Files come from the dialogs, from a drop or from callers and go into the
 * model, whose signals then bring the Remove button and the visible page up to date. The start
 * folder of the dialogs is kept in m_folder, which is saved and restored together with the view's
 * mode, header and order.
 */
#include "app/filelist/filelistwidget.h"

#include <QDir>
#include <QFileDialog>
#include <QSettings>
#include <QStandardPaths>

#include "app/core/helper.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/filelist/model/itemselectionmodel.h"
#include "app/filelist/views/thumbfilelist.h"
#include "app/meta/path.h"
#include "ui_filelistwidget.h"

FileListWidget::FileListWidget(QWidget* parent) : QWidget(parent), ui(new Ui::FileListWidget)
{
    ui->setupUi(this);
    const int dropImageSize = 64;
    ui->lDropImage->setPixmap(ui->pbAddFiles->icon().pixmap(dropImageSize));
    ui->stackedWidget->setCurrentWidget(ui->page_2);

    connect(ui->pbAddFiles, &QPushButton::clicked, this, &FileListWidget::onAddFiles);
    connect(ui->pbAddFolder, &QPushButton::clicked, this, &FileListWidget::onAddFolder);
    connect(ui->pbRemove, &QPushButton::clicked, this, &FileListWidget::removeSelectedFiles);
    connect(ui->pbRemoveAll, &QPushButton::clicked, this, &FileListWidget::clear);
    // clicked() comes from the user but not from setChecked(), so restoreSettings() can set the
    // buttons without triggering a change of mode.
    for (const QRadioButton* const button : {ui->rbThumb, ui->rbList, ui->rbThumb1, ui->rbThumb2})
        connect(button, &QRadioButton::clicked, this, &FileListWidget::onChangeMode);
    connect(view()->itemSelection(), &ItemSelectionModel::selectionChanged, this,
            &FileListWidget::onSelectionChanged);
    connect(model(), &ItemModel::modelReset, this, &FileListWidget::onModelUpdated);
    connect(model(), &ItemModel::rowsInserted, this, &FileListWidget::onModelUpdated);
    connect(model(), &ItemModel::rowsRemoved, this, &FileListWidget::onModelUpdated);
    // Dropped files go through setFileList() and not addFileList(), so they keep the order in
    // which they came.
    connect(ui->firstPage, &FileListDropWidget::dropped, this, &FileListWidget::setFileList);
}

// Defined here because the unique_ptr needs the complete Ui::FileListWidget to delete it, and the
// header only declares that class.
FileListWidget::~FileListWidget() = default;

FileListViewEx* FileListWidget::view() const
{
    return ui->wFilelist;
}

ItemModel* FileListWidget::model() const
{
    return view()->itemModel();
}

void FileListWidget::selectAll()
{
    view()->selectAll();
}

void FileListWidget::clear()
{
    view()->clear();
}

void FileListWidget::removeSelectedFiles()
{
    view()->removeSelectedFiles();
}

// restoreSettings() reads the same keys, so a key renamed here must be renamed there too.
void FileListWidget::saveSettings(QSettings& store) const
{
    store.setValue("list_folder", m_folder);
    store.setValue("list_mode", view()->viewMode());
    store.setValue("list_header", view()->headerState());
    store.setValue("list_own_order", view()->hasOwnOrder());
}

void FileListWidget::restoreSettings(QSettings& store)
{
    // With nothing stored, setPathname() tries the folder of the first item in the list; the
    // user's pictures folder is the last resort.
    setPathname(store.value("list_folder").toString());
    if (m_folder.isEmpty())
        m_folder = QStandardPaths::writableLocation(QStandardPaths::PicturesLocation);

    view()->setViewMode(store.value("list_mode", FileListViewEx::Thumbnails).toInt());
    const struct {
        QRadioButton* button;
        int mode;
    } buttons[] = {{ui->rbThumb, FileListViewEx::Thumbnails},
                   {ui->rbList, FileListViewEx::List},
                   {ui->rbThumb1, FileListViewEx::SmallThumbnails},
                   {ui->rbThumb2, FileListViewEx::BigThumbnails}};
    // Compared with the mode the view reports and not with the stored number, so the buttons show
    // what the view really uses.
    for (const auto& entry : buttons)
        entry.button->setChecked(entry.mode == view()->viewMode());
    view()->restoreHeader(store.value("list_header").toByteArray());
    if (store.value("list_own_order").toBool())
        view()->keepOrderOfAddition();  // the files may be restored too
}

QStringList FileListWidget::getFileList() const
{
    model()->finishAdding();
    return view()->getFileList();
}

void FileListWidget::setFileList(const QStringList& paths)
{
    view()->keepOrderOfAddition();
    model()->setFileList(paths, QString());
}

void FileListWidget::addFileList(const QStringList& paths)
{
    model()->addFileList(paths);
}

void FileListWidget::setPathname(const QString& folder)
{
    const ItemData* const first = model()->itemAt(0);
    // The first item matters only if the given folder is empty. Without an item, m_folder becomes
    // empty as well.
    m_folder = folder.isEmpty() && first ? folderOf(first->fullFilename()) : folder;
}

void FileListWidget::setExtended(bool extended)
{
    m_isExtended = extended;
    // Goes by the flag alone; whether there are files decides the page only from the model's next
    // change on, in onModelUpdated(). The cast gives both branches of the conditional a common
    // pointer type.
    ui->stackedWidget->setCurrentWidget(extended ? static_cast<QWidget*>(ui->firstPage) : ui->page_2);
    ui->labelDrag->setVisible(!extended);
}

// A dialog would take the name of a missing folder for that of the file to open.
QString FileListWidget::startFolder() const
{
    return QDir(m_folder).exists() ? m_folder : QDir::homePath();
}

void FileListWidget::onAddFiles()
{
    const QStringList paths = getOpenImageFilenames(this, startFolder());
    // first() needs at least one path, so an empty choice ends here and leaves m_folder as it was.
    if (paths.isEmpty())
        return;
    m_folder = folderOf(paths.first());
    addFileList(paths);
}

void FileListWidget::onAddFolder()
{
    const QString folder = QFileDialog::getExistingDirectory(this, tr("Choose a directory"), startFolder());
    // A cancelled dialog returns a null string. Unlike onAddFiles(), this leaves the start folder
    // unchanged.
    if (!folder.isEmpty())
        model()->addPictures({folder});
}

void FileListWidget::onChangeMode()
{
    // Serves all four buttons by looking at which one is checked; Thumbnails is what remains when
    // the other three are not.
    view()->setViewMode(ui->rbThumb1->isChecked()   ? FileListViewEx::SmallThumbnails
                        : ui->rbThumb2->isChecked() ? FileListViewEx::BigThumbnails
                        : ui->rbList->isChecked()   ? FileListViewEx::List
                                                    : FileListViewEx::Thumbnails);
}

void FileListWidget::onSelectionChanged()
{
    ui->pbRemove->setEnabled(view()->itemSelection()->hasSelection());
}

void FileListWidget::onModelUpdated()
{
    onSelectionChanged();  // a reset clears the selection without a signal
    // Without the extended mode the list page stays in front even when the last file is gone.
    if (m_isExtended)
        ui->stackedWidget->setCurrentWidget(model()->count() ? ui->page_2
                                                             : static_cast<QWidget*>(ui->firstPage));
}
