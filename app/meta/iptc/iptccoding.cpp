/*
 * Finds the code page of IPTC texts and tells how sure that is. A record flagged as UTF-8 settles
 * it at once. Otherwise decodingOf() judges the bytes, and if they leave doubt, pageLikeXmp()
 * looks for the page in which the greatest number of texts agree with the XMP. Such a page counts
 * as Known and takes the place of the one from the options. The record must still hold its stored
 * bytes, since a decoded one carries the UTF-8 flag and ends the search at the first test.
 */
#include "app/meta/iptc/iptccoding.h"

#include <QCoreApplication>
#include <QTextCodec>
#include <algorithm>
#include <vector>

#include "app/meta/codepages.h"
#include "app/meta/iptc/iptcfields.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/options.h"
#include "app/meta/westernletters.h"
#include "app/meta/xmp/xmpmeta.h"

namespace {

// The state also catches a text that ends in the middle of a multi-byte character: that shows as
// remainingChars, not as invalidChars.
bool isValid(const QByteArray& text, int page)
{
    QTextCodec::ConverterState state;
    codecForPage(page)->toUnicode(text.constData(), text.size(), &state);
    return !state.invalidChars && !state.remainingChars;
}

QByteArrayList textsOf(const IPTC_DATA& record, int dataset)
{
    QByteArrayList texts;
    if (const IPTC_LIST* const list = IPTCGetList(&record, dataset))
        for (int i = 0; i < list->Count; ++i)
            texts += list->Texts[i];
    else if (record.Texts[dataset])
        texts += record.Texts[dataset];
    return texts;
}

// 0 if no code page makes any text the same as in the XMP.
int pageLikeXmp(const XmpMeta& packet, const IPTC_DATA& record)
{
    if (!packet.isReadable())
        return 0;
    IptcRecord xmp;
    packet.toIPTC(&xmp);
    // The first ones tell enough, and each is compared in all code pages.
    const size_t mostCompared = 100;
    const int longestCompared = 1 << 16;
    std::vector<std::pair<QByteArray, QString>> texts;  // and what the XMP has in their field
    for (const IptcField& field : iptcFields()) {
        // All entries of a list come joined with ";", so each stored keyword is later looked for
        // inside the whole value, and the order of the entries does not matter.
        const QString value = IptcHelper::getValue(xmp, field.dataset).left(longestCompared);
        for (const QByteArray& text : textsOf(record, field.dataset))
            if (!value.isEmpty() && !isAscii(text) && texts.size() < mostCompared)
                texts.emplace_back(text.left(longestCompared), value);
    }
    int best = 0;
    std::ptrdiff_t most = 0;
    // The common ones first: many have some letters in the same places.
    for (const int page : {19, 17, 18, 27, 20, 21, 22, 23, 24, 25, 1, 2, 3, 4, 5, 7, 9, 13, 15}) {
        const auto same = std::count_if(texts.begin(), texts.end(), [&](const auto& text) {
            return text.second.contains(fromCodePage(text.first, page).trimmed());
        });
        // Only a higher count replaces the best page, so on a tie the earlier one in the list
        // stays: with 3 matches each, 19 wins over 17.
        if (same > most) {
            most = same;
            best = page;
        }
    }
    return best;
}

// readXmp() is called only when the texts alone do not tell.
template <class ReadXmp>
IptcCoding codingOf(const IPTC_DATA& record, const ReadXmp& readXmp)
{
    if (record.Utf8)
        return {utf8CodePage, Decoding::Known};
    QByteArrayList texts;
    for (int dataset = 0; dataset < 256; ++dataset)
        texts += textsOf(record, dataset);
    const int page = metaOptions.iptcCodePage;
    const Decoding decoding = decodingOf(texts, page);
    const int found = decoding == Decoding::Known ? 0 : pageLikeXmp(readXmp(), record);
    return found ? IptcCoding{found, Decoding::Known} : IptcCoding{page, decoding};
}

}  // namespace

Decoding decodingOf(const QByteArrayList& texts, int page)
{
    const bool isChosen = page > 0;
    // No texts at all count as Known. Without a chosen page, bytes that are valid UTF-8 are taken
    // as proof enough.
    if (std::all_of(texts.begin(), texts.end(), [&](const QByteArray& text) {
            return isAscii(text) || isValid(text, isChosen ? page : utf8CodePage);
        }))
        return Decoding::Known;
    const QLocale::Language system = QLocale::system().language();
    const bool isWestern = std::all_of(texts.begin(), texts.end(),
                                       [&](const QByteArray& text) { return readsWestern(text, system); });
    return isWestern ? Decoding::Likely : Decoding::Guessed;
}

IptcCoding iptcCoding(const _tvk_metadatentry* list, const IPTC_DATA& record)
{
    return codingOf(record, [&] { return XmpMeta(list); });
}

IptcCoding iptcCoding(const XmpMeta& xmp, const IPTC_DATA& record)
{
    // The return type is spelled out because the lambda would otherwise return a copy of the
    // XmpMeta.
    return codingOf(record, [&]() -> const XmpMeta& { return xmp; });
}

Decoding iptcDecoding(const _tvk_metadatentry* list)
{
    IptcRecord stored;
    IPTCRead(list, &stored);
    return iptcCoding(list, stored).decoding;
}

QString guessedLettersText()
{
    return QCoreApplication::translate(
        "Convert", "The texts do not tell their code page, and letters may be wrong in the output");
}
