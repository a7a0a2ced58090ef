// What holds a selection to a ratio or to a printed size.
#pragma once

#include <QRect>

// A rectangle as the mouse has it. Both corners belong to it.
struct SelectionDrag {
    QRect rect() const;

    QPoint fixed, moving;
};

struct SelectionConstraint {
    enum Kind { Free, PictureRatio, Ratio, Millimetres, ModelRatio };
    enum Orientation { Automatic, Landscape, Portrait };  // in portrait the ratio is turned
    // The numbers are stored. Between the first and the last of a kind lie the usual ratios and papers.
    enum Preset : int {
        PresetFree,
        PresetPicture,
        FirstRatioPreset,
        FirstPaperPreset = 17,
        PresetModel = 32,
    };

    void setPreset(Preset preset);
    QSize ratio(const QSize& picture) const;  // empty when any will do

    // Gives the drag the ratio, and keeps it inside the picture. The side that leads stays, if it can.
    void checkSelection(SelectionDrag& drag, const QSize& picture, bool widthLeads) const;
    // The same for a rectangle that was set, which may also be moved or get its printed size.
    QRect fit(const QRect& rect, const QSize& picture, const QSize& dpi) const;

    Kind kind = Free;
    QSize size{0, 0};  // the ratio, or millimetres
    Orientation orientation = Automatic;
    QSize ratioRect;  // whose proportions ModelRatio follows
};
