/*
 * Lays out lists of labelled thumbnails and connects such a list to the "effect" parameter. A
 * strip or a grid gets a fixed height, computed from the icon size, the font and the frame, so the
 * icon size must be set beforehand.
 */
#include "app/panels/actions/misc/looks/thumblist.h"

#include <QListView>
#include <QScrollBar>

QIcon thumbIcon(const QImage& image)
{
    const QPixmap pixmap = QPixmap::fromImage(image);
    QIcon icon(pixmap);
    // Qt tints the normal pixmap for a selected item unless a pixmap for that state is given.
    icon.addPixmap(pixmap, QIcon::Selected);
    return icon;
}

void arrangeThumbs(QListView* list, ThumbLayout layout)
{
    const int gap = 10;
    list->setViewMode(QListView::IconMode);
    list->setMovement(QListView::Static);
    list->setResizeMode(QListView::Adjust);
    list->setEditTriggers(QListView::NoEditTriggers);
    // A cell holds the icon, a gap and one line of text, and widens if a name needs more than the
    // icon.
    list->setGridSize({qMax(list->iconSize().width() + gap, list->sizeHintForColumn(0)),  // holds every name
                       list->iconSize().height() + gap + list->fontMetrics().height()});
    if (layout == ThumbLayout::Grid) {
        const int rows = 3;
        // With cells 100 high and a frame of 1, the grid is 3 * 100 + 2 * 1 = 302 high.
        list->setFixedHeight(rows * list->gridSize().height() + 2 * list->frameWidth());
        return;
    }
    list->setWrapping(false);
    list->setHorizontalScrollMode(QListView::ScrollPerPixel);
    list->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Reserves the height of the scroll bar, so that it does not cover the names.
    list->setFixedHeight(list->gridSize().height() + list->horizontalScrollBar()->sizeHint().height() +
                         2 * list->frameWidth());
}

void PresetPanel::bindPresets(QListView* list, ThumbLayout layout, QAbstractItemModel* presets)
{
    // The model comes first: the layout measures its names, and setting a model replaces the
    // selection model connected below.
    list->setModel(presets);
    arrangeThumbs(list, layout);
    // Without a current item the row is -1, which is stored as 0.
    bind(
        [=](ParamList& params) { params["effect"] = qMax(list->currentIndex().row(), 0); },
        [=](const ParamList& params) { list->setCurrentIndex(presets->index(params["effect"].toInt(), 0)); });
    connect(list->selectionModel(), &QItemSelectionModel::currentChanged, this,
            &PresetPanel::settingsChanged);
}
