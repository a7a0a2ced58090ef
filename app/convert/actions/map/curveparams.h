// The values of "Curves": "count", and from "curve_0" on the x and y of each point, each followed by a comma.
#pragma once

#include "app/core/paramlist.h"
#include "app/panels/widgets/tones/tonecurve.h"

// One curve for all channels, or red, green and blue. None for any other count.
QVector<ToneCurve> readCurves(const ParamList& params);
void writeCurves(const QVector<ToneCurve>& curves, ParamList& params);
