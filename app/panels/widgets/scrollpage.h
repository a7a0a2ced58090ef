// For pages that are higher than a small screen.
#pragma once

class QDialog;
class QGridLayout;
class QScrollArea;
class QWidget;

// Puts the page's contents into a scroll area. One in the .ui file would measure them before their texts are
// set.
QScrollArea* makeScrollable(QWidget* page);

// Puts boxes that lie in two columns below each other while the area is too narrow for both columns.
void foldWhenNarrow(QGridLayout* boxes, QScrollArea* area);

// For a dialog that is about to open: on a screen that is too low for it, all above its buttons scrolls.
void scrollOnLowScreen(QDialog* dialog);
