// What a run says of itself.
#pragma once

#include "app/convert/convertthread.h"

// Of a load or a save. largestSide: what ConvertThread::saved tells of it.
QString runErrorText(int code, int largestSide = 0);
QString changeText(qint64 sizeBefore, qint64 sizeAfter);
QString remainingText(int seconds);
QString runSummary(const ConvertThread::Counts& counts, int files, int seconds);
QString currentTimeText();
