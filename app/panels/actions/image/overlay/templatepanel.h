// A panel whose key "text" is a template, to be evaluated for each picture.
#pragma once

#include "app/panels/actions/boundpanel.h"

class QTextEdit;

class TemplatePanel : public BoundPanel {
protected:
    // The button opens a menu of template tokens.
    void bindText(QTextEdit* edit, QToolButton* button);
};
