/*
 * Connects a text edit with the parameter "text" and with a button that opens the token menu at
 * its top right corner. Edits are announced through settingsChanged.
 */
#include "app/panels/actions/image/overlay/templatepanel.h"

#include <QTextEdit>
#include <QToolButton>

#include "app/meta/template/template.h"

void TemplatePanel::bindText(QTextEdit* edit, QToolButton* button)
{
    const int lines = 4;
    edit->setFixedHeight(lines * edit->fontMetrics().lineSpacing() + 2 * edit->frameWidth());
    button->setIcon(QIcon(":/pexolt/Resources/a_right.svg"));
    connect(button, &QToolButton::clicked, edit, [=] {
        TemplateMenu(button->mapToGlobal(button->rect().topRight()), edit,
                     menuWithoutFileIndex | menuWithoutRating | menuWithoutZoom | menuWithoutCounter |
                         menuWithOutputName | menuWithXmp);
    });

    const auto write = [=](const ParamList& params) {
        // Starts empty, so a text left by earlier parameters doesn't survive when get() finds
        // nothing to fill in.
        QString text;
        params.get("text", text);
        edit->setPlainText(text);
    };
    bind([=](ParamList& params) { params["text"] = edit->toPlainText(); }, write);
    connect(edit, &QTextEdit::textChanged, this, &DlgConvertPanel::settingsChanged);
}
