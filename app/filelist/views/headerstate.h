// Which columns a header shows, in which order, and the one it sorts by.
#pragma once

class QByteArray;
class QHeaderView;

// Reads what QHeaderView::saveState wrote, also with another number of columns. The header's own restoreState
// crashes over damaged data. False, and nothing changes, when the data cannot be read.
bool restoreHeaderState(QHeaderView* header, const QByteArray& state);
