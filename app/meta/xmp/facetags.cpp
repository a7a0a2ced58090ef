/*
 * Keeps the regions that XMP notes for faces in step with the pixels, or drops them.
 * turnFaceTags() brings two notations, one with centres and one with top left corners, to the same
 * Place, turns it and writes it back in its own notation. A region that cannot be read loses its
 * place but keeps its name. removeFacePlaces() searches the raw packet first, and parses it only
 * if a place may be there.
 */
#include "app/meta/xmp/facetags.h"

#include <QRegularExpression>
#include <cmath>
#include <utility>

#include "app/meta/xmp/xmpmeta.h"
#include "app/meta/xmp/xmppacket.h"
#include "libtvk/core/metadata/extendedxmp.h"

namespace {

struct Place {
    double x, y;  // of its centre
    double width, height;
};

bool areSidesSwapped(int orientation)
{
    // EXIF orientations 5 to 8 include a quarter turn, so width and height change places.
    return orientation >= 5;
}

// Mirrors along the stored axes first and swaps the axes last. Orientation 6 takes a centre at
// 0.2, 0.3 to 0.2, 0.7 and then to 0.7, 0.2. With corners, mirroring would need the size too.
Place turned(Place place, int orientation)
{
    const bool startsRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
    const bool startsBelow = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
    if (startsRight)
        place.x = 1 - place.x;
    if (startsBelow)
        place.y = 1 - place.y;
    return areSidesSwapped(orientation) ? Place{place.y, place.x, place.height, place.width} : place;
}

// Some programs note pixels, or write numbers as their user's language does.
bool isReadable(const Place& place)
{
    // NaN fails both comparisons, so a side that is no number makes the place unreadable.
    const auto isPart = [](double value) { return value >= 0 && value <= 1; };
    return isPart(place.x) && isPart(place.y) && isPart(place.width) && isPart(place.height);
}

double number(const std::string& text, double otherwise = 0)
{
    bool isNumber;
    const double number = QByteArray::fromStdString(text).toDouble(&isNumber);
    return isNumber ? number : otherwise;
}

QByteArray text(double number)
{
    const double precision = 1e6;  // without exponents, which not all programs read
    // Adding 0.0 turns a negative zero, which rounding makes of -0.0000001, into a plain one.
    return QByteArray::number(std::round(number * precision) / precision + 0.0, 'f', 6);
}

// Calls use(path) for each struct of a list.
template <class Use>
bool eachItem(const XmpMeta& xmp, const std::string& list, const Use& use)
{
    // XMP counts items from 1, and the first missing index ends the loop. use() must not remove
    // the item itself, or the next one would take its index and be left out.
    int i = 1;
    for (std::string path; xmp.has(path = list + '[' + std::to_string(i) + ']'); ++i)
        use(path);
    return i > 1;
}

bool mayHoldPlaces(const _tvk_metadatentry* list, int type)
{
    // Goes on behind the last find, as a long packet has several entries of one type.
    for (; (list = tvkMetadataGetConst(list, type)); list = list->Next)
        if (mentions(list, {":Area", ":DLYArea", ":ALGArea", ":Rectangle", ":RegionBoundary"}))
            return true;
    return false;
}

}  // namespace

void joinFaceTags(_tvk_metadatentry*& list)
{
    if (mayHoldPlaces(list, tvkMetaExtendedXmp))
        tvkJoinExtendedXmp(&list);
}

bool turnFaceTags(XmpMeta& xmp, int orientation, bool isWide)
{
    if (orientation <= 1)
        return false;
    const std::string size = "mwg-rs.Regions/mwg-rs:AppliedToDimensions/stDim:";
    const std::string width = xmp.getTag(size + 'w'), height = xmp.getTag(size + 'h');
    // Some programs place them in the upright picture, and say so by its size.
    const bool wasWide = number(width) > number(height);
    // A stored picture of 4000 x 3000 with orientation 6 is 3000 x 4000 upright. If the noted size
    // is high as well, the places are already right. Orientations 2 to 4 and equal or missing
    // sizes give no such hint, so there the places are turned.
    const bool isDone = areSidesSwapped(orientation) && width != height && wasWide == isWide;
    if (isDone)
        return false;  // who writes both kinds places them alike
    if (areSidesSwapped(orientation)) {
        xmp.setTag(size + 'w', height.c_str());
        xmp.setTag(size + 'h', width.c_str());
    }
    const bool hasAreas = eachItem(xmp, "mwg-rs.Regions/mwg-rs:RegionList", [&](const std::string& region) {
        const std::string area = region + "/mwg-rs:Area/stArea:";
        const auto side = [&](char name) {
            // Points have no w or h, which then count as 0. A missing x or y becomes NaN instead,
            // and the area is removed.
            const bool isPoint = name != 'x' && name != 'y' && !xmp.has(area + name);
            return isPoint ? 0 : number(xmp.getTag(area + name), NAN);
        };
        const Place old = {side('x'), side('y'), side('w'), side('h')};
        if (!isReadable(old))
            return xmp.remove(region + "/mwg-rs:Area");
        const Place place = turned(old, orientation);
        for (const auto& [name, value] :
             {std::pair('x', place.x), {'y', place.y}, {'w', place.width}, {'h', place.height}})
            if (xmp.has(area + name))  // points have no size
                xmp.setTag(area + name, text(value));
    });
    const bool hasRectangles = eachItem(xmp, "MP.RegionInfo/MPRI:Regions", [&](const std::string& region) {
        const std::string rectangle = region + "/MPReg:Rectangle";
        const QList<QByteArray> sides = QByteArray::fromStdString(xmp.getTag(rectangle)).split(',');
        const auto side = [&](int i) { return number(sides.value(i).toStdString(), NAN); };
        const double w = side(2), h = side(3);
        // The corner becomes a centre for turned(), and a corner again below. With orientation 6,
        // "0.1, 0.2, 0.2, 0.4" has its centre at 0.2, 0.4, which moves to 0.6, 0.2; the result is
        // 0.4, 0.1, 0.4, 0.2.
        const Place old = {side(0) + w / 2, side(1) + h / 2, w, h};
        if (sides.size() != 4 || !isReadable(old))
            return xmp.remove(rectangle);
        const Place place = turned(old, orientation);
        const QByteArray now = text(place.x - place.width / 2) + ", " + text(place.y - place.height / 2) +
                               ", " + text(place.width) + ", " + text(place.height);
        xmp.setTag(rectangle, now);
    });
    return hasAreas || hasRectangles;
}

void removeFacePlaces(_tvk_metadatentry*& list)
{
    // Matched with the last part of a path. A name added here also needs a word in
    // mayHoldPlaces(), or the packet may not be parsed for it.
    static const QRegularExpression places(
        "^(mwg-rs:Area|MPReg:Rectangle|acdsee-rs:(ALG|DLY)Area|Iptc4xmpExt:RegionBoundary)$");
    joinFaceTags(list);
    if (!mayHoldPlaces(list, tvkMetaXmp))
        return;
    XmpMeta xmp(list);
    if (xmp.removeTags(places))
        xmp.toData(list);
}
