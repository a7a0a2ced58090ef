/*
 * Shows a picture before and after the actions, in two views on tabs that share their zoom and
 * position. loadBitmap() hands the wanted file to m_worker, whose signals bring the results back:
 * onLoaded() fills the first view and onPreviewFinished() the second. Changed settings go through
 * m_timer before onUpdate() asks for a new result. The file is either row m_index of the list or,
 * with m_index at -1, m_chosenPath. follow() must run before anything is loaded or updated, since
 * m_inputs and m_currentJob are used unchecked.
 */
#include "app/view/preview/preview.h"

#include <QApplication>
#include <QComboBox>
#include <QFocusEvent>
#include <QGroupBox>
#include <QMenu>
#include <QShortcut>

#include "app/core/helper.h"
#include "app/core/settings/settingshelper.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemmodel.h"
#include "app/panels/widgets/releasechildren.h"
#include "app/view/image/mybitmapview.h"
#include "app/view/preview/previeweventfilter.h"
#include "ui_preview.h"

namespace {

const int delayAfterChange = 500, delayAfterSwitchingOn = 800;  // milliseconds

// In a fit mode each view computes its own zoom, since the actions may have changed the picture's size.
void align(MyBitmapView* view, const MyBitmapView* model)
{
    view->setFit(model->fit());
    if (model->fit() != MyBitmapView::NoFit)
        return;
    // The position is measured at the model's zoom, so the zoom is set first.
    view->setZoomPerc(model->zoom());
    view->setXPosition(model->position().x());
    view->setYPosition(model->position().y());
}

// Leaves Space to a button or box that was reached by the keyboard, which cannot operate it otherwise. After
// a click on one, Space would undo that click.
class SpaceKey : public QShortcut {
public:
    // Focus events go to the widget concerned, so only a filter on the application sees them all.
    explicit SpaceKey(QWidget* parent) : QShortcut(Qt::Key_Space, parent) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        // Objects other than widgets, such as windows, get focus events too, and the cast below
        // would be wrong for them.
        if (event->type() == QEvent::FocusIn && watched->isWidgetType())
            follow(static_cast<const QWidget*>(watched), static_cast<const QFocusEvent*>(event)->reason());
        return false;
    }

    void follow(const QWidget* focus, Qt::FocusReason reason)
    {
        // Coming back to the window or from a popup is not a new choice of widget, so the state
        // from before is kept.
        const bool isReturning = reason == Qt::ActiveWindowFocusReason || reason == Qt::PopupFocusReason;
        if (isReturning || focus->window() != parentWidget()->window())
            return;
        const bool isOperatedBySpace = qobject_cast<const QAbstractButton*>(focus) ||
                                       qobject_cast<const QComboBox*>(focus) ||
                                       qobject_cast<const QGroupBox*>(focus);
        // Tab to a check box turns the shortcut off, and Tab on to a list turns it on again. A
        // click on the check box leaves it on.
        setEnabled(!isOperatedBySpace || reason == Qt::MouseFocusReason);
    }
};

}  // namespace

Preview::Preview(QWidget* parent) : QWidget(parent), ui(new Ui::PreviewForm)
{
    ui->setupUi(this);
    setupViews();
    setupButtons();
    setupSpaceKey();
    // Starting the timer again replaces the pending run, so a series of quick changes ends in one
    // onUpdate().
    m_timer.setSingleShot(true);
    connect(&m_timer, &QTimer::timeout, this, &Preview::onUpdate);
    connect(&m_worker, &PreviewWorker::loaded, this, &Preview::onLoaded);
    connect(&m_worker, &PreviewWorker::applied, this, &Preview::onPreviewFinished);
    connect(&m_worker, &PreviewWorker::busyChanged, this, &Preview::showBusy);
}

Preview::~Preview()
{
    releaseChildren(this);
}

MyBitmapView* Preview::before() const
{
    return ui->wSrcView->view();
}

MyBitmapView* Preview::after() const
{
    return ui->wDstView->view();
}

void Preview::setupViews()
{
    auto* const wheel = new PreviewEventFilter(this);
    for (MyBitmapView* const view : {before(), after()}) {
        // The comparison serves as the tab index: 0 for the view before, 1 for the one after.
        view->setAccessibleName(ui->tabPreview->tabText(view == after()));
        view->setHighZoomQuality(true, false);
        view->setFeature(MyBitmapView::LeftButton, MyBitmapView::ButtonPans);
        view->installEventFilter(wheel);
        connect(view, &MyBitmapView::contextMenuRequested, this, &Preview::onContextMenuRequested);
        // The list compiles only because the four signals have the same signature.
        for (const auto moved : {&MyBitmapView::zoomChanged, &MyBitmapView::fitChanged,
                                 &MyBitmapView::xPositionChanged, &MyBitmapView::yPositionChanged})
            connect(view, moved, this, [this, view] { onViewMoved(view); });
    }
    // Must be the view on the current tab; onTabViewChanged() keeps it so from here on.
    m_shownView = after();
    ui->tabPreview->tabBar()->setToolTip(tr("You can switch between tabs with 'space' key"));
    ui->tabPreview->tabBar()->setAccessibleName(ui->gbPreview->title());
    connect(ui->tabPreview, &QTabWidget::currentChanged, this, &Preview::onTabViewChanged);
}

void Preview::setupButtons()
{
    // The tooltip doubles as the name that screen readers announce.
    for (QToolButton* const button : findChildren<QToolButton*>())
        button->setAccessibleName(button->toolTip());
    connect(ui->tbPreview, &QToolButton::clicked, this, &Preview::onUsePreview);
    connect(ui->tbUpdate, &QToolButton::clicked, this, &Preview::onUpdate);
    connect(ui->tbPrevious, &QToolButton::clicked, this, &Preview::onPrevious);
    connect(ui->tbNext, &QToolButton::clicked, this, &Preview::onNext);
    // m_shownView is read at the click, so the zoom buttons act on the tab shown at that time.
    connect(ui->tbZoomIn, &QToolButton::clicked, this, [this] { m_shownView->zoomIn(); });
    connect(ui->tbZoomOut, &QToolButton::clicked, this, [this] { m_shownView->zoomOut(); });
    connect(ui->tbZoom100, &QToolButton::clicked, this, [this] { m_shownView->zoom100(); });
    connect(ui->tbFit, &QToolButton::clicked, this, [this] { m_shownView->bestFit(); });

    QSizePolicy policy = ui->pbPreview->sizePolicy();
    // A hidden progress bar keeps its room, so that the layout does not jump whenever work starts
    // or ends.
    policy.setRetainSizeWhenHidden(true);
    ui->pbPreview->setSizePolicy(policy);
    showBusy();
}

void Preview::setupSpaceKey()
{
    connect(new SpaceKey(this), &QShortcut::activated, this, &Preview::onSwitchTab);
}

void Preview::follow(const ItemModel* inputs, const std::function<ConvertJob()>& currentJob)
{
    m_inputs = inputs;
    // Stored as a function and called for each update, so that a job is made from the settings of
    // that moment.
    m_currentJob = currentJob;
    // Each of these can change which file stands at m_index, or the path of that file.
    connect(inputs, &ItemModel::rowsInserted, this, &Preview::onInputsChanged);
    connect(inputs, &ItemModel::rowsRemoved, this, &Preview::onInputsChanged);
    connect(inputs, &ItemModel::modelReset, this, &Preview::onInputsChanged);
    connect(inputs, &ItemModel::layoutChanged, this, &Preview::onInputsChanged);
    connect(inputs, &ItemModel::itemRenamed, this, &Preview::onInputsChanged);
    loadBitmap();
}

void Preview::restoreSettings(const SettingsHelper& group)
{
    group.readChecked(ui->tbPreview, "Preview", true);
    group.readString(m_chosenPath, "PictFilename");
    // -1 matches no row, so that wantedPath() falls back on the stored picture.
    m_index = m_chosenPath.isEmpty() ? 0 : -1;
    reload();
}

void Preview::saveSettings(SettingsHelper& group) const
{
    group.writeChecked(ui->tbPreview, "Preview");
    group.writeString(m_chosenPath, "PictFilename");
}

void Preview::onPreviewColorChanged(const QColor& color)
{
    before()->setBackgroundColor(color);
    after()->setBackgroundColor(color);
}

void Preview::reload()
{
    // While hidden, the widget only notes that a load is due, and showEvent() does it later.
    // Several calls thus cost one load.
    m_isStale = true;
    if (isVisible())
        loadBitmap();
}

void Preview::onFilesChanged(const QStringList& files)
{
    // Only the file now in the preview matters.
    if (files.contains(m_worker.path()))
        reload();
}

void Preview::showEvent(QShowEvent*)
{
    if (m_isStale)
        loadBitmap();
}

// A user-chosen picture is dropped when the list gets its first files or becomes empty.
void Preview::onInputsChanged()
{
    const int count = m_inputs->count();
    const bool hasInputs = count > 0 || !m_inputs->allFiles().isEmpty();  // a filter may hide them all
    // True only when the list turns from empty to filled or back, not on other changes.
    if (std::exchange(m_hasInputs, hasInputs) != hasInputs) {
        m_chosenPath.clear();
        m_index = 0;
    }
    // Keeps the index within a shorter list: with row 4 shown and three rows left, it becomes 2.
    // The -1 of a chosen picture passes unchanged.
    m_index = std::min(m_index, std::max(count - 1, 0));
    // Rows may have moved without changing the file in question, and then the views keep their
    // pictures.
    if (wantedPath() != m_worker.path())
        loadBitmap();
    updateInfo();
}

void Preview::showInput(int index)
{
    m_index = index;
    // Clearing the path gives the preview back to the list. If the list is empty, wantedPath() is
    // then empty too.
    m_chosenPath.clear();
    loadBitmap();
}

void Preview::onPrevious()
{
    if (m_index > 0)
        showInput(m_index - 1);
}

void Preview::onNext()
{
    // With a chosen picture m_index is -1, so this goes to the first row, while onPrevious() does
    // nothing.
    if (m_index < m_inputs->count() - 1)
        showInput(m_index + 1);
}

void Preview::onLoad()
{
    const QString path = getOpenImageFilename(this, m_chosenPath);
    // Cancelling the dialog changes nothing.
    if (path.isEmpty())
        return;
    m_index = -1;
    m_chosenPath = path;
    loadBitmap();
}

void Preview::onResetPreview()
{
    showInput(0);
}

void Preview::onContextMenuRequested(const QPoint& screenPoint)
{
    QMenu menu(this);
    menu.addAction(tr("Load image..."), this, &Preview::onLoad);
    if (!m_chosenPath.isEmpty())
        menu.addAction(tr("Use image from input files"), this, &Preview::onResetPreview);
    menu.exec(screenPoint);
}

QString Preview::wantedPath() const
{
    // A row of the list takes precedence over the chosen path.
    const ItemData* const input = m_inputs->itemAt(m_index);
    return input ? input->fullFilename() : m_chosenPath;
}

// Clears the views at once, so that the old picture is not mistaken for the new file.
void Preview::loadBitmap()
{
    m_isStale = false;
    // A pending update is dropped, because onUpdate() is called below if the preview is on.
    m_timer.stop();
    // The number counts from one: row 4 passes 5, and a chosen picture passes 1. This call comes
    // before the loop, which reads the worker's path.
    m_worker.load(wantedPath(), std::max(m_index, 0) + 1);
    showFailures({});
    for (MyBitmapView* const view : {before(), after()}) {
        view->setPlaceholder(m_worker.path().isEmpty() ? tr("Add files to see what the actions do")
                                                       : QString());
        view->clear(true);
        // A new picture starts out fitted, whatever the zoom of the last one was.
        view->bestFit();
    }
    if (ui->tbPreview->isChecked())
        onUpdate();
    updateInfo();
}

void Preview::onLoaded(const BitmapLevels& picture, const TvkFileInfo& info)
{
    // A null picture means that loading failed, and both views say so.
    if (picture.picture().isNull()) {
        for (MyBitmapView* const view : {before(), after()})
            view->setPlaceholder(tr("%1 can't be loaded").arg(QFileInfo(m_worker.path()).fileName()));
    } else if (!ui->tbPreview->isChecked()) {
        // No result will follow by itself, so the second view explains why it is empty.
        after()->setPlaceholder(tr("The preview is switched off"));
    }
    before()->set(m_worker.path(), picture, info);
}

void Preview::onUsePreview(bool isOn)
{
    // Switching off only cancels the pending update. A result already shown stays.
    if (isOn)
        m_timer.start(delayAfterSwitchingOn);
    else
        m_timer.stop();
}

void Preview::onSettingsChanged()
{
    if (ui->tbPreview->isChecked() && !m_worker.path().isEmpty())
        m_timer.start(delayAfterChange);
}

void Preview::onUpdate()
{
    // This update replaces the pending one, which would only repeat the work.
    m_timer.stop();
    if (!m_worker.path().isEmpty())
        m_worker.apply(m_currentJob());
}

void Preview::onPreviewFinished(const BitmapLevels& picture, const TvkFileInfo& info,
                                const QStringList& failures)
{
    showFailures(failures);
    // A null result is reported as a lack of memory. Failed actions do not count here, since they
    // come in their own list.
    after()->setPlaceholder(picture.picture().isNull() ? tr("Not enough memory") : QString());
    after()->set(m_worker.path(), picture, info);
    // The other view has just received a new picture, so it is aligned with the shown one again.
    if (m_shownView == before())
        onViewMoved(before());
    updateInfo();
}

// The picture is still shown, since a conversion would write it, but with a note of the failed actions.
void Preview::showFailures(const QStringList& failures)
{
    const int mostLines = 3;  // more would crowd the picture out
    QStringList lines = failures.mid(0, mostLines);
    // The note takes the place of the last line, so that line's failure is counted too: with 5
    // failures, two are listed and the note says 3 more.
    if (failures.size() > mostLines)
        lines.last() = tr("%1 more actions failed").arg(failures.size() - mostLines + 1);
    ui->lFailures->setText(lines.join('\n'));
    ui->lFailures->setVisible(!failures.isEmpty());
}

void Preview::showBusy()
{
    ui->pbPreview->setVisible(m_worker.isBusy());
}

void Preview::onSwitchTab()
{
    // Swaps 0 and 1, so it relies on there being exactly two tabs.
    ui->tabPreview->setCurrentIndex(1 - ui->tabPreview->currentIndex());
}

// A hidden view's size is not up to date, so it is aligned again when shown. If nothing has moved it keeps
// its own position, which may be out of range for the other picture.
void Preview::onTabViewChanged()
{
    MyBitmapView* const next = ui->tabPreview->currentWidget()->isAncestorOf(before()) ? before() : after();
    // m_shownView is still the view being left. It is replaced only afterwards, so that the
    // signals sent by next while it is aligned are ignored in onViewMoved().
    if (m_hasMoved)
        align(next, m_shownView);
    m_shownView = next;
    m_hasMoved = false;
    // A missing result is computed on a change of tabs even when the preview is switched off.
    if (!after()->hasPicture())
        onUpdate();
    updateInfo();
}

void Preview::onViewMoved(const MyBitmapView* view)
{
    // align() makes the hidden view send these signals as well. Without this test the two views
    // would go on moving each other.
    if (view != m_shownView)
        return;
    m_hasMoved = true;
    align(view == before() ? after() : before(), view);
    updateInfo();
}

void Preview::updateInfo()
{
    const int count = m_inputs->count();
    // Row 2 of 5 at a zoom of 50.7 gives "3/5 [50%]". Without inputs the text is empty.
    QString text = count > 0 ? QString("%1/%2").arg(m_index + 1).arg(count) : QString();
    if (count > 0 && m_shownView->hasPicture())
        text += QString(" [%1%]").arg(int(m_shownView->zoom()));
    ui->lInfo->setText(text);
    ui->tbPrevious->setEnabled(m_index > 0);
    // Stays enabled for a chosen picture if the list has rows, as -1 is below the last index.
    ui->tbNext->setEnabled(m_index < count - 1);
    for (QToolButton* const button : {ui->tbZoomIn, ui->tbZoomOut, ui->tbZoom100, ui->tbFit})
        button->setEnabled(m_shownView->hasPicture());
}
