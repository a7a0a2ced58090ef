/*
 * Keeps a label sized to its text, within the width of its parent. The colours go into both the
 * palette and a style sheet, and setText() then measures the text with the format, font and style
 * in force at that moment. A change made later by setRichText() or setStyle() does not call
 * resize(), so those two belong before setText().
 */
#include "app/view/overlays/infolabel.h"

namespace {

QString inStyleSheet(const QColor& colour)
{
    return QString("rgba(%1, %2, %3, %4)")
        .arg(colour.red())
        .arg(colour.green())
        .arg(colour.blue())
        .arg(colour.alpha());
}

}  // namespace

InfoLabel::InfoLabel(QWidget* parent) : QLabel(parent)
{
    setMargin(1);
    setFrameStyle(QFrame::Plain | QFrame::Box);
    setAlignment(Qt::AlignLeft);
    setIndent(1);
    setAutoFillBackground(true);
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setRichText(false);
    hide();
}

void InfoLabel::setRichText(bool isRich)
{
    setTextFormat(isRich ? Qt::RichText : Qt::PlainText);
}

// Uses sizeHint() rather than font metrics, to account for rich text and style sheets.
void InfoLabel::setText(const QString& text)
{
    // Rich text treats a newline as a space. "\r\n" is replaced first so that no '\r' is left
    // behind.
    QLabel::setText(isRichText() ? QString(text).replace("\r\n", "<br>").replace('\n', "<br>") : text);
    // Applies a pending style sheet now, since it affects sizeHint().
    ensurePolished();
    setWordWrap(false);
    const int room = parentWidget()->width();
    if (sizeHint().width() <= room)
        return resize(sizeHint());
    // Wrapping must be on before heightForWidth(), so that the height counts the wrapped lines.
    setWordWrap(true);
    resize(room, heightForWidth(room));
}

void InfoLabel::setStyle(const QColor& textColour, const QColor& backColour, int opacity, const QFont& font)
{
    QColor background = backColour;
    // Percent to alpha, rounded down: 50 gives 127, and 120 is cut to 100 and gives 255.
    background.setAlpha(std::clamp(opacity, 0, 100) * 255 / 100);
    QPalette colours = palette();
    colours.setColor(QPalette::Window, background);
    colours.setColor(QPalette::WindowText, textColour);
    setPalette(colours);
    setStyleSheet(QString("border: 0px; background-color:%1; color:%2;")
                      .arg(inStyleSheet(background), inStyleSheet(textColour)));
    setFont(font);
}
