// Edits tone curves with the mouse: one for all channels, or one each for red, green and blue.
#pragma once

#include <QWidget>

#include "app/panels/widgets/tones/tonecurve.h"

class CurvesView : public QWidget {
    Q_OBJECT

public:
    explicit CurvesView(QWidget* parent = nullptr);

    QSize sizeHint() const override { return {256, 256}; }
    QSize minimumSizeHint() const override { return {128, 200}; }

    // If rgb is false, one curve applies to all channels. Otherwise the flags select the curves to edit.
    void setRGBMode(bool rgb, bool red, bool green, bool blue);
    // The curves in use, numbered from 0.
    int getNumberOfCurves() const { return m_isRgb ? 3 : 1; }
    ToneCurve getCtrlPoints(int number) const { return m_curves[firstCurve() + number]; }
    void setCtrlPoints(int number, const ToneCurve& points);  // an empty list changes nothing

    // These two need no editor and can be called from any thread. `tables` is left unchanged unless there are
    // one or three curves.
    static void getLut(const ToneCurve& curve, uint8_t table[256]);
    static void getLut(uint8_t tables[768], const QVector<ToneCurve>& curves);
    void getLut(uint8_t tables[768]) const;

public slots:
    void reset();
    void onUpdate();

signals:
    void updated();

private:
    enum Curve { None = -1, Master, Red, Green, Blue };

    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

    int firstCurve() const { return m_isRgb ? Red : Master; }
    MyPoint pointAt(const QPoint& position) const;
    QPointF positionOf(const MyPoint& point) const;
    bool hasSelection() const;
    bool checkCtrlPt(ToneCurve& curve, const MyPoint& point, Qt::MouseButtons buttons);
    void insertCtrlPt(ToneCurve& curve, const MyPoint& point);
    void sortAndSelect(ToneCurve& curve, const MyPoint& point);
    void drawGrid(QPainter& painter) const;
    void drawCurve(QPainter& painter, const ToneCurve& curve, const QColor& colour) const;

    QVector<ToneCurve> m_curves;         // by Curve
    QVector<Curve> m_edited = {Master};  // those that the mouse works on
    bool m_isRgb = false;
    Curve m_active = None;  // the curve being dragged
    int m_selected = -1;    // the index of the point being dragged
};
