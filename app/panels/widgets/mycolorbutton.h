// A button that shows a colour and lets the user choose another one.
#pragma once

#include <QColor>
#include <QPushButton>

class MyColorButton : public QPushButton {
    Q_OBJECT
    Q_PROPERTY(QColor currentColor READ currentColor WRITE setCurrentColor NOTIFY colorChanged USER true)

public:
    explicit MyColorButton(QWidget* parent = nullptr);

    QColor currentColor() const { return m_color; }  // invalid until one is set

    bool hasAlpha = false;  // whether the user may choose a transparent colour

public slots:
    void setCurrentColor(const QColor& color);  // an invalid one changes nothing
    // These make the colour opaque.
    void setCurrentRed(int red);
    void setCurrentGreen(int green);
    void setCurrentBlue(int blue);

signals:
    void colorChanged(const QColor& color);

private:
    void changeEvent(QEvent* event) override;
    void onButtonPressed(bool isOn);
    void apply(const QColor& color);
    void buildIcon();

    QColor m_color;
};
