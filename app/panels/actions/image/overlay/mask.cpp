/*
 * Chooses a mask picture and the way it is applied, with a small preview. A path comes from the
 * menu of supplied masks, the file dialog, a drop or typing. The menu and the dialog go through
 * choose(), which sets the text and redraws the preview; typed text does so when editing finishes,
 * and loaded parameters do so in setParams().
 */
#include <QDir>
#include <QListWidget>
#include <QMenu>
#include <QPainter>
#include <QWidgetAction>

#include "app/core/bridge/loadthumbnail.h"
#include "app/core/helper.h"
#include "app/core/resourcepath.h"
#include "app/core/settings/tvksettings.h"
#include "app/core/singleton.h"
#include "app/panels/actions/boundpanel.h"
#include "app/panels/widgets/droppedpath.h"
#include "ui_mask.h"

namespace {

// A thumbnail with an outline, since a mask's white or black edges would blend into the background.
QPixmap outlined(const QImage& mask, const QSize& box, qreal pixelRatio)
{
    // updatePreview() relies on this: a null picture gives an empty pixmap, which clears the
    // label.
    if (mask.isNull())
        return {};
    // Scaled in device pixels to stay sharp. At a ratio of 2, a box of 60x40 becomes 120x80, and a
    // square mask fills 80x80 of it, shown as 40x40.
    QImage small = mask.scaled(box * pixelRatio, Qt::KeepAspectRatio, Qt::SmoothTransformation)
                       .convertToFormat(QImage::Format_RGB32);
    QPainter painter(&small);
    painter.setPen(Qt::gray);
    // A pen of width 1 draws the right and bottom lines just outside the rectangle's size, so
    // without the adjustment they would fall off the picture.
    painter.drawRect(small.rect().adjusted(0, 0, -1, -1));
    painter.end();
    // Set after painting, because the outline above is measured in device pixels and a ratio would
    // scale the painter's coordinates.
    small.setDevicePixelRatio(pixelRatio);
    return QPixmap::fromImage(small);
}

// The masks that come with the program, as a grid of small pictures in a menu.
class MaskAction : public QWidgetAction {
public:
    using QWidgetAction::QWidgetAction;

    QString chosenPath() const { return m_chosenPath; }

private:
    // Qt calls this when the action is added to a menu. The returned container owns the list and
    // its items.
    QWidget* createWidget(QWidget* parent) override
    {
        const QSize icon(60, 40), cell = icon + QSize(8, 8);
        const int columns = 3, rows = 2, margin = 2;
        auto* const container = new QWidget(parent);
        auto* const list = new QListWidget;
        auto* const layout = new QVBoxLayout(container);
        layout->setContentsMargins(margin, margin, margin, margin);
        layout->addWidget(list);
        container->setFocusProxy(list);
        container->setFocusPolicy(Qt::TabFocus);
        list->setAccessibleName(QCoreApplication::translate("DlgConvertMaskClass", "Masks"));
        list->setViewMode(QListView::IconMode);
        list->setMovement(QListView::Static);
        list->setIconSize(icon);
        list->setGridSize(cell);
        const int scrollBar = list->style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        // Fits 3 by 2 cells of 68x48 without scrolling: 3 * 68 + 8 = 212 plus the scroll bar in
        // width, and 2 * 48 + 8 = 104 in height.
        list->setFixedSize(columns * cell.width() + scrollBar + 4 * margin,
                           rows * cell.height() + 4 * margin);
        for (const QFileInfo& file : QDir(resourcePath(resourceMasks)).entryInfoList(QDir::Files)) {
            // Files that can't be read as a picture are left out of the grid.
            const QImage mask(file.filePath());
            if (mask.isNull())
                continue;
            auto* const item =
                new QListWidgetItem(outlined(mask, icon, parent->devicePixelRatioF()), {}, list);
            item->setData(Qt::UserRole, file.filePath());
            item->setData(Qt::AccessibleTextRole, file.completeBaseName());
            item->setToolTip(file.completeBaseName());
        }
        connect(list, &QListWidget::itemClicked, this, &MaskAction::onClicked);
        // Activation lets the keyboard choose a mask too.
        connect(list, &QListWidget::itemActivated, this, &MaskAction::onClicked);
        return container;
    }

    void onClicked(const QListWidgetItem* item)
    {
        // Stored before trigger(), because the handler of triggered asks for chosenPath() at once.
        m_chosenPath = item->data(Qt::UserRole).toString();
        trigger();
    }

    QString m_chosenPath;
};

class DlgConvertMask : public BoundPanel {
public:
    DlgConvertMask()
    {
        m_ui.setupUi(this);
        m_ui.cpColor->setCurrentColor(Qt::black);
        bind("filename", m_ui.leFilename);
        bind("color", m_ui.cpColor);
        bind("opacity", m_ui.sbOpacity);
        bind("blur", m_ui.cbBlur);
        bind("stretch", m_ui.rbStretch, m_ui.rbRepeat);
        bind("usealpha", m_ui.cbAlpha);
        takeDroppedPath(m_ui.leFilename);
        connect(m_ui.tbFilename, &QToolButton::clicked, this, &DlgConvertMask::onPathname);
        connect(m_ui.leFilename, &QLineEdit::editingFinished, this, &DlgConvertMask::updatePreview);
        addMenu();
    }

    void setParams(const ParamList& params) override
    {
        BoundPanel::setParams(params);
        // Setting the text from code doesn't emit editingFinished, so the preview has to be
        // refreshed here.
        updatePreview();
    }

private:
    // The masks are loaded when the menu first opens.
    void addMenu()
    {
        auto* const menu = new QMenu(this);
        auto* const masks = new MaskAction(menu);
        m_ui.tbMask->setMenu(menu);
        m_ui.tbMask->setStyleSheet(
            "QToolButton::menu-indicator { image: none; }");  // the button already shows an arrow
        connect(menu, &QMenu::aboutToShow, masks, [=] {
            if (menu->isEmpty())
                menu->addAction(masks);
        });
        connect(masks, &QAction::triggered, this, [=] {
            // A click inside an embedded widget doesn't close the menu by itself.
            menu->hide();
            choose(masks->chosenPath());
        });
    }

    void onPathname()
    {
        const QString old = m_ui.leFilename->text();
        // Without a path, the dialog starts in the folder of the supplied masks.
        const QString path = getOpenImageFilename(this, old.isEmpty() ? resourcePath(resourceMasks) : old);
        if (!path.isEmpty())
            choose(path);
    }

    void choose(const QString& path)
    {
        m_ui.leFilename->setText(path);
        updatePreview();
    }

    // Hidden without a picture: not every desktop frames it, and it would be a gap. Sized by height, as the
    // label may have no width yet.
    void updatePreview()
    {
        const QString path = m_ui.leFilename->text();
        // The preview box is twice as wide as it is high. A minimum height of 58 leaves 50 after
        // the margins, so the box is 100x50.
        const int margin = 4, height = m_ui.lPreview->minimumHeight() - 2 * margin;
        const TVKLoadSettings& settings = MySingleton<TVKSettings>::instance().load;
        const QImage thumb =
            path.isEmpty() ? QImage() : TVK::loadThumbnail(path, 2 * height, height, settings, nullptr);
        m_ui.lPreview->setPixmap(outlined(thumb, {2 * height, height}, devicePixelRatioF()));
        m_ui.lPreview->setVisible(!thumb.isNull());
    }

    Ui::DlgConvertMaskClass m_ui;
};

}  // namespace

QWidget* createMaskPanel()
{
    return new DlgConvertMask;
}
