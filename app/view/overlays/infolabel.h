// A label over a picture. It sizes itself to its text and is transparent to the mouse.
#pragma once

#include <QLabel>

class InfoLabel : public QLabel {
public:
    explicit InfoLabel(QWidget* parent);  // initially hidden

    void setRichText(bool isRich);  // newlines still break lines
    bool isRichText() const { return textFormat() == Qt::RichText; }
    void setText(const QString& text);
    // The opacity is the background's, in percent.
    void setStyle(const QColor& textColour, const QColor& backColour, int opacity, const QFont& font);
};
