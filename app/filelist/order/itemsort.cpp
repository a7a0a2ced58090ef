/*
 * Sorts the items of a list by one column. Sorter first turns what it needs into numbers: texts
 * become ranks, dates and picture data become doubles, and an item becomes an Entry that refers to
 * it by position. comesFirst then compares plain numbers, with the name as second criterion, and
 * ItemSort::sort arranges the items like the entries. A descending sort negates numbers instead of
 * reversing the list, so folders in a group of their own stay before the files.
 */
#include "app/filelist/order/itemsort.h"

#include <QCollator>
#include <QHash>
#include <algorithm>
#include <cmath>
#include <numeric>

#include "app/filelist/items/itemdata.h"
#include "app/filelist/model/itemcolumns.h"
#include "app/filelist/order/namekeys.h"

namespace {

typedef ItemViewSettings View;
typedef std::vector<int> Ranks;  // equal texts have equal ranks

// The values are the order in the list, because comesFirst compares the group before anything
// else.
enum Group { ParentEntry, Folders, Files, FilesWithout };  // FilesWithout lack the sort value

struct Entry {
    int group;
    // Negated for a descending sort. It must not be NaN, which would leave comesFirst without a
    // consistent order.
    double value;
    int name;
    // The index in the unsorted list. It is not negated, so full ties keep their old order in both
    // directions.
    int position;
};

bool comesFirst(const Entry& a, const Entry& b)
{
    if (a.group != b.group)
        return a.group < b.group;
    if (a.value != b.value)
        return a.value < b.value;
    return a.name != b.name ? a.name < b.name : a.position < b.position;
}

// A stable sort that is fast in the usual case: an already sorted list with new files appended.
template <class Value, class Less>
void sortTail(std::vector<Value>& values, const Less& isLess)
{
    // For 1, 2, 5, 3, 4 the tail starts at 3; it is sorted and merged into 1, 2, 5. In a sorted
    // list the tail is empty and the other steps have nothing to do. The merge takes equal
    // elements from the front part first, which keeps the sort stable.
    const auto tail = std::is_sorted_until(values.begin(), values.end(), isLess);
    std::stable_sort(tail, values.end(), isLess);
    std::inplace_merge(values.begin(), tail, values.end(), isLess);
}

// Returns each element's rank in sorted order. compare is a three-way comparison of two indices.
template <class Compare>
Ranks ranksOf(size_t count, const Compare& compare)
{
    std::vector<int> order(count);
    std::iota(order.begin(), order.end(), 0);
    sortTail(order, [&](int a, int b) { return compare(a, b) < 0; });
    Ranks ranks(count);
    int rank = 0;
    // The first element keeps rank 0, and the rank grows where neighbours differ: for the texts b,
    // a, b the order is 1, 0, 2 and the ranks are 1, 0, 1.
    for (size_t i = 1; i < count; ++i) {
        rank += compare(order[i - 1], order[i]) != 0;
        ranks[size_t(order[i])] = rank;
    }
    return ranks;
}

Ranks naturalRanks(const std::vector<QString>& texts)
{
    const NameKeys keys(texts);
    return ranksOf(texts.size(), [&](int a, int b) { return keys.compare(a, b); });
}

Ranks localeRanks(const std::vector<QString>& texts)
{
    const QCollator collator;
    std::vector<QCollatorSortKey> keys;
    keys.reserve(texts.size());
    // A sort key is computed once per text, while the sort compares it many times.
    for (const QString& text : texts)
        keys.push_back(collator.sortKey(text));
    return ranksOf(texts.size(), [&](int a, int b) { return keys[size_t(a)].compare(keys[size_t(b)]); });
}

// Compares by character code, so Z comes before a.
Ranks plainRanks(const std::vector<QString>& texts)
{
    return ranksOf(texts.size(), [&](size_t a, size_t b) { return texts[a].compare(texts[b]); });
}

Ranks nameRanks(const std::vector<QString>& names, int method)
{
    if (method == ItemSort::ByNumbers)
        return naturalRanks(names);
    const Ranks byLocale = localeRanks(names);
    if (method != ItemSort::WithoutCase)
        return byLocale;
    // Names that differ only in case are equal in the first comparison and get their order from
    // the locale's ranks.
    return ranksOf(names.size(), [&](size_t a, size_t b) {
        const int order = names[a].compare(names[b], Qt::CaseInsensitive);
        return order ? order : byLocale[a] - byLocale[b];
    });
}

template <class Text>
std::vector<QString> textsOf(const QVector<ItemData*>& items, const Text& text)
{
    std::vector<QString> texts;
    texts.reserve(size_t(items.size()));
    for (const ItemData* const item : items)
        texts.push_back(text(*item));
    return texts;
}

// In local time, like the dates in pictures.
double numberOf(const QDateTime& date)
{
    const double millisecondsPerDay = 86400000;
    // Whole days plus the time of day, without regard to the time zone. A Julian day near 2.46
    // million gives about 2.1e14, which a double still holds to the millisecond. An invalid date
    // counts as 0.
    return date.isValid()
               ? double(date.date().toJulianDay()) * millisecondsPerDay + date.time().msecsSinceStartOfDay()
               : 0;
}

double numberOfExifDate(const ItemData& item, const QDateTime& date, const View& settings)
{
    return numberOf(date.isValid() || !settings.useFileDateWhenNoExif ? date : item.fileDate());
}

// Uses the UTC timestamp, because local time repeats an hour when daylight saving time ends.
double numberOfFileDate(const ItemData& item, qint64 FileFacts::*date)
{
    return item.facts() ? double(item.facts()->*date) : numberOf(item.fileDate());
}

// Parses values such as "1/250", "F4.0" and "50".
double numberIn(const QString& text)
{
    const QString digits = text.startsWith('F') ? text.mid(1) : text;
    // For 1/250 top is 1 and bottom 250, which gives 0.004. F4.0 has no slash, so bottom is 0 and
    // the result is 4.
    const double top = digits.section('/', 0, 0).toDouble(), bottom = digits.section('/', 1).toDouble();
    return bottom > 0 ? top / bottom : top;
}

struct Fact {
    bool isKnown;
    double number;
};

Fact pictureFact(const ItemData& item, int role)
{
    if (!item.isPicture())
        return {false, 0};
    const PictureFacts& picture = *item.picture();
    // As doubles, so that 50000 x 50000 = 2.5 billion does not overflow a 32-bit integer.
    const double width = picture.width, height = picture.height;
    const bool hasResolution = picture.xdpi > 0 && picture.ydpi > 0;
    switch (role) {
        case View::Orientation:
            // 1 for landscape, 0 for square and -1 for portrait.
            return {true, double((width > height) - (width < height))};
        case View::Properties:
            return {true, width * height};
        case View::PrintSize:  // the largest first
            // The area in square inches: 3000 x 2000 at 300 dpi is 6000000 / 90000, about 66.7.
            // Without a resolution 72 dpi are assumed.
            return {true, -width * height / (hasResolution ? double(picture.xdpi) * picture.ydpi : 72 * 72)};
        case View::Ratio:
            return {true, height > 0 ? width / height : 0};
        case View::Width:
            return {true, width};
        case View::Height:
            return {true, height};
        default:
            return {true, double(picture.xdpi)};
    }
}

Fact cameraFact(const ItemData& item, int role)
{
    const QString text = columnText(item, role);
    const double number = numberIn(text);
    return {!text.isEmpty() && std::isfinite(number), number};
}

Fact positionFact(const ItemData& item, int role)
{
    double latitude = 0, longitude = 0;
    const bool isKnown = item.exifPosition(&latitude, &longitude);
    return {isKnown, role == View::ExifLatitude ? latitude : longitude};
}

// Returns false if the sort column is textual.
bool numberFact(const ItemData& item, const View& settings, Fact* fact)
{
    // The case depends on the settings alone, so Sorter can ask about the first item to learn
    // whether the column is textual.
    switch (settings.sort) {
        case View::Size:
            *fact = {true, double(item.file().size())};
            return true;
        case View::ModifiedDate:
            *fact = {true, numberOfFileDate(item, &FileFacts::modified)};
            return true;
        case View::CreatedDate:
            *fact = {true, numberOfFileDate(item, &FileFacts::created)};
            return true;
        case View::ExifDateTaken:
            *fact = {true, numberOfExifDate(item, item.getEXIFDateTaken(), settings)};
            return true;
        case View::ExifDateModified:
            *fact = {true, numberOfExifDate(item, item.getEXIFDateModified(), settings)};
            return true;
        case View::Rating:
            *fact = {true, double(item.rating())};
            return true;
        case View::ColourLabel:
            *fact = {true, double(item.colourLabel())};
            return true;
        case View::Tag:
            *fact = {true, double(item.isTagged())};
            return true;
        case View::Orientation:
        case View::Properties:
        case View::PrintSize:
        case View::Ratio:
        case View::Width:
        case View::Height:
        case View::Dpi:
            *fact = pictureFact(item, settings.sort);
            return true;
        case View::ExifIso:
            *fact = {true, double(item.exifISO())};
            return true;
        case View::ExifShutterSpeed:
        case View::ExifExposureTime:
        case View::ExifFocalLength:
        case View::ExifAperture:
            *fact = cameraFact(item, settings.sort);
            return true;
        case View::ExifLatitude:
        case View::ExifLongitude:
            *fact = positionFact(item, settings.sort);
            return true;
        default:
            return false;
    }
}

// Many files have the same folder, maker or city: each text is ranked once.
Ranks textRanks(const std::vector<QString>& texts, int role)
{
    QHash<QString, int> places;
    std::vector<QString> different;
    Ranks ranks;
    for (const QString& text : texts) {
        // For Rome, Oslo, Rome this gives 0, 1, 0, as indices into different. plainRanks ranks
        // these two texts 1 and 0, so the result is 1, 0, 1. An index equal to places.size() marks
        // a new text, which is why it is inserted afterwards.
        ranks.push_back(places.value(text, places.size()));
        if (ranks.back() < places.size())
            continue;
        places.insert(text, ranks.back());
        different.push_back(text);
    }
    const Ranks ofDifferent = role == View::Folder || role == View::Extension    ? naturalRanks(different)
                              : role == View::WholeName || role == View::Comment ? localeRanks(different)
                                                                                 : plainRanks(different);
    for (int& rank : ranks)
        rank = ofDifferent[size_t(rank)];
    return ranks;
}

QString textOf(const ItemData& item, int role)
{
    if (role == View::WholeName)
        return item.filename();
    // The sort key of a comment does not depend on what the column shows.
    if (role == View::Comment && !item.embeddedComment().isEmpty())
        return item.embeddedComment();
    return role == View::Comment ? item.comment : columnText(item, role);
}

bool mixesFolders(const View& settings)
{
    const int role = settings.sort;
    // Other columns keep folders in their own group whatever the setting says.
    return settings.mixFileFolder && (role == View::Name || role == View::WholeName ||
                                      role == View::ModifiedDate || role == View::CreatedDate);
}

// Whether the sort direction also applies to folders.
bool turnsFolders(const View& settings)
{
    const int role = settings.sort;
    const bool isDate = role == View::ModifiedDate || role == View::CreatedDate;
    // Where this is false, entry puts unmixed folders in ascending order of their names.
    return role == View::Name || role == View::WholeName || (isDate && !settings.folderAlphabeticalSorting);
}

// Whether the sort direction also applies to files that lack the sort value.
bool turnsFilesWithout(int role)
{
    // Files without a value come last in either direction; for these columns their names stay
    // ascending as well.
    const int never[] = {View::Orientation, View::Properties, View::PrintSize, View::Comment,
                         View::Ratio,       View::Width,      View::Height};
    return std::find(std::begin(never), std::end(never), role) == std::end(never);
}

// Holds references to the items and settings, so both must outlive it. The name ranks are made in
// the constructor and the text ranks at the start of sorted, because entry reads both.
class Sorter {
public:
    Sorter(const QVector<ItemData*>& items, const View& settings)
        : m_items(items),
          m_settings(settings),
          m_isDescending(settings.sortOrder == Qt::DescendingOrder),
          m_names(nameRanks(textsOf(items, [](const ItemData& item) { return item.filename(); }),
                            settings.sortNameMethod))
    {
    }

    std::vector<Entry> sorted()
    {
        std::vector<Entry> entries;
        entries.reserve(size_t(m_items.size()));
        Fact fact;
        // Name is excluded beforehand, because numberFact returns false for it too, although the
        // name ranks suffice.
        const bool hasTexts = !m_items.isEmpty() && m_settings.sort != View::Name &&
                              !numberFact(*m_items.first(), m_settings, &fact);
        if (hasTexts) {
            m_texts =
                textsOf(m_items, [this](const ItemData& item) { return textOf(item, m_settings.sort); });
            m_textRanks = textRanks(m_texts, m_settings.sort);
        }
        for (int i = 0; i < m_items.size(); ++i)
            entries.push_back(entry(i));
        sortTail(entries, [](const Entry& a, const Entry& b) { return comesFirst(a, b); });
        return entries;
    }

private:
    Fact factOf(int i) const
    {
        // Equal values leave the decision to the name ranks.
        if (m_settings.sort == View::Name)
            return {true, 0};
        // Texts are present for a textual column only. An empty one counts as missing, except for
        // Extension, where it is a value of its own.
        if (!m_texts.empty())
            return {m_settings.sort == View::Extension || !m_texts[size_t(i)].isEmpty(),
                    double(m_textRanks[size_t(i)])};
        Fact fact = {};
        numberFact(*m_items[i], m_settings, &fact);
        return fact;
    }

    Entry entry(int i) const
    {
        const ItemData& item = *m_items[i];
        const int name = m_names[size_t(i)];
        // The direction is not applied here, and the group puts ".." on top.
        if (item.isDotDot())
            return {ParentEntry, 0, name, i};
        const bool isFolder = item.isFolder() && !mixesFolders(m_settings);
        if (isFolder && !turnsFolders(m_settings))
            return {Folders, 0, name, i};
        const Fact fact = isFolder && m_settings.sort == View::WholeName ? Fact{true, 0} : factOf(i);
        if (!fact.isKnown)
            return {FilesWithout, 0, m_isDescending && turnsFilesWithout(m_settings.sort) ? -name : name, i};
        // Descending by size, the files a, b and c with 10, 10 and 30 bytes get the values -10,
        // -10, -30 and the names 0, -1, -2, so the order is c, b, a.
        return {isFolder ? Folders : Files, m_isDescending ? -fact.number : fact.number,
                m_isDescending ? -name : name, i};
    }

    const QVector<ItemData*>& m_items;
    const View& m_settings;
    const bool m_isDescending;
    const Ranks m_names;
    std::vector<QString> m_texts;
    Ranks m_textRanks;
};

}  // namespace

int ItemSort::compareFilename(const QString& a, const QString& b)
{
    // Two names have the ranks 0 and 1 or are both 0, so the result is -1, 0 or 1.
    const Ranks ranks = naturalRanks({a, b});
    return ranks[0] - ranks[1];
}

void ItemSort::sort(QVector<ItemData*>& items, const ItemViewSettings& settings)
{
    // Positions refer to the order before sorting, so items are read from this copy while the list
    // is overwritten.
    const QVector<ItemData*> old = items;
    const std::vector<Entry> entries = Sorter(old, settings).sorted();
    for (size_t i = 0; i < entries.size(); ++i)
        items[int(i)] = old[entries[i].position];
}
