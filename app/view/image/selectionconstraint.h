// Constrains a selection to an aspect ratio or a print size.
#pragma once

#include <QRect>

// A rectangle being dragged. Both corners are inclusive.
struct SelectionDrag {
    QRect rect() const;

    QPoint fixed, moving;
};

struct SelectionConstraint {
    enum Kind { Free, PictureRatio, Ratio, Millimetres, ModelRatio };
    enum Orientation { Automatic, Landscape, Portrait };  // Portrait transposes the ratio
    // The values are stored in the settings. The common ratios are numbered from FirstRatioPreset on, the
    // paper sizes from FirstPaperPreset on.
    enum Preset : int {
        PresetFree,
        PresetPicture,
        FirstRatioPreset,
        FirstPaperPreset = 17,
        PresetModel = 32,
    };

    void setPreset(Preset preset);
    QSize ratio(const QSize& picture) const;  // empty if unconstrained

    // Applies the ratio to the drag and keeps it inside the picture. The leading side keeps its length if
    // possible.
    void checkSelection(SelectionDrag& drag, const QSize& picture, bool widthLeads) const;
    // The same for a rectangle set by code, which may also be moved, or resized to the print size.
    QRect fit(const QRect& rect, const QSize& picture, const QSize& dpi) const;

    Kind kind = Free;
    QSize size{0, 0};  // the ratio, or millimetres
    Orientation orientation = Automatic;
    QSize ratioRect;  // gives the proportions for ModelRatio
};
