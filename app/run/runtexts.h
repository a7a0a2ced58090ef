// What a run says of itself.
#pragma once

#include "app/convert/convertthread.h"

QString runErrorText(int code);  // of a load or a save
QString changeText(qint64 sizeBefore, qint64 sizeAfter);
QString remainingText(int seconds);
QString runSummary(const ConvertThread::Counts& counts, int files, int seconds);
QString currentTimeText();
