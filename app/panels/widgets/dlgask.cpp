/*
 * Asks a question in a modal dialog and returns the button that was clicked, or returns a stored
 * answer without asking. The functions that take a flag look for the answer in the settings first,
 * and store it there if the box was ticked. Those without a flag leave the storing to the caller.
 * All of them get their answer from showDialog.
 */
#include "app/panels/widgets/dlgask.h"

#include <QScopeGuard>
#include <optional>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "ui_dlgask.h"

namespace {

typedef QDialogButtonBox Box;

Box::StandardButtons buttonsOf(DlgAsk::Type type)
{
    switch (type) {
        case DlgAsk::OkCancel:
            return Box::Ok | Box::Cancel;
        case DlgAsk::YesNoCancel:
            return Box::Yes | Box::No | Box::Cancel;
        case DlgAsk::OkNoCancel:
            return Box::Ok | Box::No | Box::Cancel;
        default:
            return Box::Ok;
    }
}

// Older settings have the flag without a stored answer, which means OK.
std::optional<int> rememberedAnswer(unsigned flag)
{
    const GeneralSettings& general = MySingleton<GeneralSettings>::instance();
    // A set bit means that the question is not asked any more, despite the name.
    if (!(general.showAgain & flag))
        return {};
    const QVariantMap& answers = general.showAgainResults;
    for (auto stored = answers.begin(); stored != answers.end(); ++stored) {
        const int answer = stored->toInt();
        // A key that is not a number gives 0 and matches nothing. A stored OK is not returned
        // here, but leads to the same result below, as does a value that is no known answer.
        if (stored.key().toUInt() & general.showAgain & flag &&
            (answer == Box::Yes || answer == Box::No || answer == Box::Cancel))
            return answer;
    }
    return Box::Ok;
}

void remember(unsigned flag, int answer)
{
    GeneralSettings& general = MySingleton<GeneralSettings>::instance();
    general.showAgain |= flag;
    // The key is the decimal number: the answer for 0x4000 is kept under "16384".
    general.showAgainResults[QString::number(flag)] = answer;
}

}  // namespace

DlgAsk::DlgAsk(QWidget* parent, const QString& text) : QDialog(parent), m_ui(new Ui::DlgAskClass)
{
    m_ui->setupUi(this);
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    m_ui->label->setText(text);
    setAccessibleDescription(text);
    connect(m_ui->buttonBox, &Box::clicked, this, &DlgAsk::onButtonClicked);
}

DlgAsk::~DlgAsk() = default;

void DlgAsk::onButtonClicked(QAbstractButton* button)
{
    m_clickedButton = button;
    // Only Cancel has the reject role, so No ends as Accepted. showDialog ignores this code and
    // looks at m_clickedButton, which stays null if the window is closed without a click.
    done(m_ui->buttonBox->buttonRole(button) == Box::RejectRole ? Rejected : Accepted);
}

int DlgAsk::showDialog(Type type)
{
    m_ui->buttonBox->setStandardButtons(buttonsOf(type));
    // The height of a wrapped text depends on the width, so the width is settled first.
    const int wide = qMax(width(), sizeHint().width());
    resize(wide, qMax(height(), heightForWidth(wide)));
    exec();
    return m_clickedButton ? m_ui->buttonBox->standardButton(m_clickedButton) : Box::Cancel;
}

int DlgAsk::askUnlessRemembered(QWidget* parent, const QString& text, unsigned flag, Type type)
{
    if (const std::optional<int> answer = rememberedAnswer(flag))
        return *answer;
    DlgAsk dialog(parent, text);
    const int answer = dialog.showDialog(type);
    if (answer != Box::Cancel && dialog.m_ui->cbAgain->isChecked())
        remember(flag, answer);
    return answer;
}

int DlgAsk::show4(QWidget* parent, const QString& text, unsigned flag)
{
    return askUnlessRemembered(parent, text, flag, OkCancel);
}

int DlgAsk::show3(QWidget* parent, const QString& text, unsigned flag)
{
    return askUnlessRemembered(parent, text, flag, OkNoCancel);
}

int DlgAsk::show(QWidget* parent, const QString& text, unsigned flag, Type type)
{
    if (const std::optional<int> answer = rememberedAnswer(flag))
        return *answer;
    // The caller may have set a busy cursor. The guard takes the arrow away again on return.
    QGuiApplication::setOverrideCursor(Qt::ArrowCursor);
    const auto restoreCursor = qScopeGuard(QGuiApplication::restoreOverrideCursor);

    DlgAsk dialog(parent, text);
    if (text.contains("a href")) {
        QLabel* const label = dialog.m_ui->label;
        label->setTextFormat(Qt::RichText);
        label->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
        label->setOpenExternalLinks(true);
    }
    const int answer = dialog.showDialog(type);
    if (dialog.m_ui->cbAgain->isChecked())
        remember(flag, answer);
    return answer;
}

bool DlgAsk::show(QWidget* parent, const QString& text, bool& isAccepted, Type type)
{
    DlgAsk dialog(parent, text);
    // The tick is returned even after Cancel, so the caller has to look at both results.
    isAccepted = dialog.showDialog(type) != Box::Cancel;
    return dialog.m_ui->cbAgain->isChecked();
}

bool DlgAsk::show(QWidget* parent, const QString& text)
{
    bool isAccepted;
    return show(parent, text, isAccepted, Ok);
}
