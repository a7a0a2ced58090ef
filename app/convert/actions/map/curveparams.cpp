/*
 * Converts tone curves to and from the text in which the parameters keep them; writeCurves()
 * produces what readCurves() expects.
 */
#include "app/convert/actions/map/curveparams.h"

namespace {

QByteArray keyOf(int number)
{
    return "curve_" + QByteArray::number(number);
}

// Anything that is not a finite number gives 0.
double coordinate(const QString& text)
{
    const double value = text.toDouble();
    return qIsFinite(value) ? value : 0;
}

}  // namespace

QVector<ToneCurve> readCurves(const ParamList& params)
{
    const int count = params["count"].toInt();
    // Any other count gives an empty list, which callers can test for.
    QVector<ToneCurve> curves(count == 1 || count == 3 ? count : 0);
    for (int number = 0; number < curves.size(); ++number) {
        const QStringList parts = params[keyOf(number).constData()].toString().split(',', Qt::SkipEmptyParts);
        // A number without a partner is dropped: "0,0,128" gives one point.
        for (int i = 0; i + 1 < parts.size(); i += 2)
            curves[number].append({coordinate(parts[i]), coordinate(parts[i + 1])});
    }
    return curves;
}

void writeCurves(const QVector<ToneCurve>& curves, ParamList& params)
{
    // Reading stops at this count, so keys left over from three curves are ignored once there is
    // one.
    params["count"] = curves.size();
    for (int number = 0; number < curves.size(); ++number) {
        QString text;
        for (const MyPoint& point : curves[number])
            text += QString("%1,%2,").arg(point.x).arg(point.y);
        params[keyOf(number).constData()] = text;
    }
}
