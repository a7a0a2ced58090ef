// Panels in which a preset is chosen from labelled thumbnails.
#pragma once

#include "app/panels/actions/boundpanel.h"

class QAbstractItemModel;
class QIcon;
class QImage;
class QListView;

// An icon that is not tinted when selected.
QIcon thumbIcon(const QImage& image);

// Strip is one row that scrolls sideways; Grid wraps to the width and shows three rows. The icon size is set
// in the form.
enum class ThumbLayout { Strip, Grid };
void arrangeThumbs(QListView* list, ThumbLayout layout);

class PresetPanel : public BoundPanel {
protected:
    // Binds "effect" to the current row, or 0 if there is none.
    void bindPresets(QListView* list, ThumbLayout layout, QAbstractItemModel* presets);
};
