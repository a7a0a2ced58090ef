// For pages that are higher than a small screen.
#pragma once

class QWidget;

// Puts the page's contents into a scroll area. One in the .ui file would measure them before their texts are
// set.
void makeScrollable(QWidget* page);
