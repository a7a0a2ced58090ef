// Fields report their last edit when they lose the focus, which can be as late as their parent's destruction.
// The slots would then run on an object whose own part is gone.
#pragma once

class QWidget;

// Call this while the widget is whole: before deleting it, or first in its destructor. It takes the focus away
// from the widget's fields, so that their last edits count, and then no longer hears from them.
void releaseChildren(QWidget* widget);
