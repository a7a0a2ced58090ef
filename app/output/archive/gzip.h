// gzip compression of byte arrays. Returns an empty array on failure or if the result exceeds 1 GB.
#pragma once

#include <QByteArray>

namespace trovask::gzip {

QByteArray compress(const QByteArray& data);
QByteArray uncompress(const QByteArray& data);  // only the first member

}  // namespace trovask::gzip
