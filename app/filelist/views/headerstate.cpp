/*
 * Reads a header's saved bytes in the order Qt wrote them and applies what fits to a header that
 * may have other columns by now. Everything is parsed before the header is touched, so a failure
 * halfway leaves it as it was. Order, hidden columns and sort column are then applied, while the
 * saved widths are passed over.
 */
#include "app/filelist/views/headerstate.h"

#include <QDataStream>
#include <QHeaderView>

namespace {

// Caps how many numbers one list may yield, whatever size the data claims.
const int mostSections = 1000;

QVector<int> readNumbers(QDataStream& stream, int countOfEach)
{
    quint32 size = 0;
    stream >> size;
    QVector<int> numbers;
    for (quint32 i = 0; i < size * countOfEach && i < mostSections && stream.status() == QDataStream::Ok;
         ++i) {
        int number = 0;
        stream >> number;
        numbers.append(number);
    }
    return numbers;
}

// Bits are packed eight to a byte, so 10 of them take (10 + 7) / 8 = 2 bytes.
void skipBits(QDataStream& stream)
{
    quint32 size = 0;
    stream >> size;
    stream.skipRawData(int((size + 7) / 8));
}

}  // namespace

bool restoreHeaderState(QHeaderView* header, const QByteArray& state)
{
    QDataStream stream(state);
    int marker, version, orientation, sortOrder, sortSection, length, count = 0;
    bool isSortShown;
    stream >> marker >> version >> orientation >> sortOrder >> sortSection >> isSortShown;
    readNumbers(stream, 1);  // skip the visual indices
    const QVector<int> order = readNumbers(stream, 1);
    skipBits(stream);
    const QVector<int> hiddenWithSizes = readNumbers(stream, 2);
    stream >> length >> count;
    if (stream.status() != QDataStream::Ok || count < 1)
        return false;

    for (int place = 0; place < order.size(); ++place)
        if (const int from = header->visualIndex(order[place]); from >= 0 && place < header->count())
            header->moveSection(from, place);
    // Columns past the saved count are hidden: with 5 saved and 8 present, 5 to 7. Column 0 is
    // never hidden here or below.
    for (int section = 1; section < header->count(); ++section)
        header->setSectionHidden(section, section >= count);
    for (int i = 0; i < hiddenWithSizes.size(); i += 2)
        if (hiddenWithSizes[i] > 0 && hiddenWithSizes[i] < header->count())
            header->hideSection(hiddenWithSizes[i]);
    const bool isSorted = sortSection >= 0 && sortSection < header->count();
    header->setSortIndicator(isSorted ? sortSection : -1,
                             sortOrder ? Qt::DescendingOrder : Qt::AscendingOrder);
    return true;
}
