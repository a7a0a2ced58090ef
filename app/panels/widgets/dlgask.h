// A question with a box "Remember my answer and don't ask again".
#pragma once

#include <QDialog>
#include <memory>

class QAbstractButton;

namespace Ui {
class DlgAskClass;
}

// Results are QDialogButtonBox::StandardButton values; closing the window is Cancel. `flag` identifies the
// question: if its answer has been remembered, it is returned without showing the dialog.
class DlgAsk : public QDialog {
    Q_OBJECT

public:
    enum Type { Ok, OkCancel, YesNoCancel, OkNoCancel };
    enum Question : unsigned {
        DeleteOriginal = 0x4000,
        MissingGhostscript = 0x8000
    };  // bit flags, stored in the settings

    // show4 has OK and Cancel; show3 has OK, No and Cancel. Neither remembers Cancel.
    static int show4(QWidget* parent, const QString& text, unsigned flag);
    static int show3(QWidget* parent, const QString& text, unsigned flag);
    // Remembers any answer. The text may hold links.
    static int show(QWidget* parent, const QString& text, unsigned flag, Type type);

    // These remember nothing, and return whether the box was ticked.
    static bool show(QWidget* parent, const QString& text, bool& isAccepted, Type type);
    static bool show(QWidget* parent, const QString& text);

private:
    DlgAsk(QWidget* parent, const QString& text);
    ~DlgAsk() override;

    static int askUnlessRemembered(QWidget* parent, const QString& text, unsigned flag, Type type);
    int showDialog(Type type);
    void onButtonClicked(QAbstractButton* button);

    const std::unique_ptr<Ui::DlgAskClass> m_ui;
    QAbstractButton* m_clickedButton = nullptr;
};
