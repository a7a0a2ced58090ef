// Byte arrays as gzip streams. Failures give an empty array, and so does a result above 1 GB.
#pragma once

#include <QByteArray>

namespace trovask::gzip {

QByteArray compress(const QByteArray& data);
QByteArray uncompress(const QByteArray& data);  // only the first member

}  // namespace trovask::gzip
