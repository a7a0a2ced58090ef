// A label over a picture. It is as large as its text, and lets the mouse through.
#pragma once

#include <QLabel>

class InfoLabel : public QLabel {
public:
    explicit InfoLabel(QWidget* parent);  // hidden

    void setRichText(bool isRich);  // line ends still break lines
    bool isRichText() const { return textFormat() == Qt::RichText; }
    void setText(const QString& text);
    // The opacity is the background's, in percent.
    void setStyle(const QColor& textColour, const QColor& backColour, int opacity, const QFont& font);
};
