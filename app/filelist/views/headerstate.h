// Restores a header's visible columns, their order and the sort column.
#pragma once

class QByteArray;
class QHeaderView;

// Reads QHeaderView::saveState() data, even with a different number of columns. QHeaderView::restoreState()
// is avoided because it crashes on corrupt data. Returns false and changes nothing if the data is unreadable.
bool restoreHeaderState(QHeaderView* header, const QByteArray& state);
