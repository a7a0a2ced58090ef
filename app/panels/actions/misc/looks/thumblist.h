// Panels in which a look is chosen by a small picture with its name below.
#pragma once

#include "app/panels/actions/boundpanel.h"

class QAbstractItemModel;
class QIcon;
class QImage;
class QListView;

// It keeps its colours when it is selected.
QIcon thumbIcon(const QImage& image);

// One row that scrolls sideways, or as many as the width asks for. The form gives the size of the icons.
enum class ThumbLayout { Strip, Grid };
void arrangeThumbs(QListView* list, ThumbLayout layout);

class PresetPanel : public BoundPanel {
protected:
    // "effect" is the current row, and 0 when there is none.
    void bindPresets(QListView* list, ThumbLayout layout, QAbstractItemModel* presets);
};
