// ItemData: writing metadata to the file, and renaming it.
#include <QFileInfo>

#include "app/core/bridge/fileinfo.h"
#include "app/core/bridge/loadpicture.h"
#include "app/core/files/rawfiles.h"
#include "app/core/helper.h"
#include "app/core/settings/generalsettings.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/items/loadeditem.h"
#include "app/meta/description.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/path.h"
#include "app/meta/savemetadata.h"
#include "app/meta/xmp/xmpmeta.h"
#include "app/platform/fileattribute.h"
#include "libtvk/api/formats.h"
#include "libtvk/edit/edit.h"

namespace {

// Bits that can be combined: 3 asks for both blocks.
enum ExportFlag { ExportXmp = 1, ExportIptc = 2 };

// Makes loadInfo read the picture alone, with all sidecar options off.
const XmpSidecars noSidecars = {false, false, false, false, false};

const MyThumbSettings& thumbSettings()
{
    return MySingleton<MyThumbSettings>::instance();
}

const TVKLoadSettings& loadSettings()
{
    return MySingleton<TVKSettings>::instance().load;
}

bool keepsDates()
{
    return MySingleton<GeneralSettings>::instance().metaKeepDate;
}

QString leafOf(const QString& keyword)
{
    // Levels are separated by "|", so "Places|France|Paris" gives "Paris". A keyword without a bar
    // is returned whole.
    return keyword.section('|', -1);
}

bool isOnDisk(const ItemData& item)
{
    // Asks the disk instead of the cached facts, so a file deleted in the meantime is not taken
    // for writable.
    return item.facts() && !item.isFolder() && QFileInfo(item.fullFilename()).isFile();
}

// Also checks a symlink's target.
bool isRaw(const ItemData& item)
{
    return TVK::isRawFile(item.filename()) || TVK::isRawFile(item.canonicalFullFilename());
}

// Calls write(path) and returns its result. Returns false for raw files and for anything but a file on disk.
template <class Write>
bool rewrite(const ItemData& item, const Write& write)
{
    // The checks run before the callback, which can therefore rely on an existing file. The
    // callback must return true on success, whereas most of the library calls used here return 0,
    // hence the negations in the callers. The encoded path is a temporary and must not be kept
    // after the call.
    return isOnDisk(item) && !isRaw(item) && write(QFile::encodeName(item.fullFilename()).constData());
}

// Scope guard for modifying a file: restores the file's times if asked to, then refreshes the entry's size
// and times.
class Rewriting {
public:
    Rewriting(ItemData& item, bool keepsTimes) : m_item(item), m_isOnDisk(isOnDisk(item))
    {
        // The times have to be captured before the first write, so the guard must be created ahead
        // of any change to the file.
        if (keepsTimes && m_isOnDisk && !isRaw(item))
            m_before = MyFileAttribute(item.fullFilename());
    }
    ~Rewriting()
    {
        // The order matters: the times are restored first, so that the entry then picks up the
        // restored ones. As this is a destructor, it runs after the return expression of the
        // method, including a call to refresh there.
        m_before.applyChanges(MyFileAttribute::Times);
        if (m_isOnDisk)
            m_item.setFilename(m_item.filename());
    }

private:
    ItemData& m_item;
    // Decided once at the start, so the end of the guard acts on the same answer as its beginning.
    const bool m_isOnDisk;
    MyFileAttribute m_before;
};

short saveXmp(const char* path, const _tvk_metadatentry* list)
{
    const _tvk_metadatentry* const xmp = tvkMetadataGetConst(list, tvkMetaXmp);
    // With no packet in the list there is nothing to write, which counts as success and leaves the
    // file alone.
    return xmp ? SaveXmp(path, xmp->Data, xmp->Size) : short(tvkOk);
}

short saveIptc(const char* path, const IPTC_DATA& record, const _tvk_metadatentry* list)
{
    const _tvk_metadatentry* const xmp = tvkMetadataGetConst(list, tvkMetaXmp);
    // The XMP packet is handed over along with the IPTC record, so one call writes both. Without a
    // packet it gets null and 0.
    return SaveIPTC(path, &record, xmp ? xmp->Data : nullptr, xmp ? xmp->Size : 0);
}

// The file's current info, loaded without the sidecar, whose XMP packet must not be written into the picture.
struct OwnInfo : TvkFileInfo {
    explicit OwnInfo(const ItemData& item)
    {
        const QString path = item.fullFilename();
        // On failure isWritable stays false, so the writers below refuse the file.
        if (!isOnDisk(item) || !TVK::loadInfo(path, this, true, 0, loadSettings(), noSidecars))
            return;
        _tvk_metadatentry* whole = nullptr;
        // A raw file is not even tried. For other files, being able to read the blocks decides
        // whether writing is allowed.
        isWritable = !isRaw(item) && !LoadIPTC_XMP(QFile::encodeName(path), &whole);
        // The complete blocks go in front of those from the format's reader, so that they take precedence.
        _tvk_metadatentry** end = &whole;
        // Walks to the last Next pointer and hangs the reader's list there. If nothing was loaded,
        // end still points at whole, which then simply becomes the reader's list. The nodes are
        // relinked, not copied.
        while (*end)
            end = &(*end)->Next;
        *end = Metadata;
        Metadata = whole;
    }

    // Tells a file that has no XMP from one whose metadata could not be read or must not be
    // changed.
    bool isWritable = false;
};

// Skips the sidecar's XMP packet, which loading puts at the head of the list, before the picture's own.
_tvk_metadatentry*& withoutSidecar(const ItemData& item, _tvk_metadatentry*& list)
{
    _tvk_metadatentry* sidecar = nullptr;
    // Being first is not enough, as the picture's own packet may lead the list. Only a match with
    // the sidecar's current content proves where it came from.
    const bool leads = list && list->Type == tvkMetaXmp &&
                       TVK::addXmpSidecar(item.fullFilename(), {}, &sidecar) &&
                       isFirstPacket(list, sidecar->Data, sidecar->Size);
    // This copy was loaded just for the comparison and is freed whether it matched or not.
    tvkFreeMetadata(&sidecar);
    // Returns a reference to the Next pointer itself, so a packet added through it lands in the
    // caller's list behind the sidecar's.
    return leads ? list->Next : list;
}

// Copies the file's XMP packet into a list that has none. A packet built from scratch would overwrite the
// file's existing XMP.
bool lendOwnPacket(const ItemData& item, _tvk_metadatentry*& list)
{
    if (tvkMetadataGetConst(list, tvkMetaXmp))
        return true;
    const OwnInfo info(item);
    const _tvk_metadatentry* const own = tvkMetadataGetConst(info.Metadata, tvkMetaXmp);
    _tvk_metadatentry* const copy = own ? tvkMetadataGet(&list, tvkMetaXmp, true) : nullptr;
    // If the file has no packet, going on is fine only when its metadata could be read. Otherwise
    // an existing packet may have gone unnoticed and would be lost.
    return own ? copy && tvkMetadataSet(copy, own->Data, own->Size) : info.isWritable;
}

bool writeXmp(const ItemData& item, OwnInfo& info, const std::function<void(XmpMeta&)>& change)
{
    XmpMeta xmp(info.Metadata);
    change(xmp);
    // toData puts the new packet into info.Metadata, from which saveXmp then takes it. The
    // caller's info therefore holds the change afterwards, even if the write to the file fails.
    return info.isWritable && xmp.toData(info.Metadata) &&
           rewrite(item, [&](const char* path) { return !saveXmp(path, info.Metadata); });
}

// A sidecar hides the picture's own packet, so a new one starts with its keywords, rating and label.
bool writeSidecar(const ItemData& item, const OwnInfo& info, const ItemData::MetadataSettings& settings,
                  const std::function<void(XmpMeta&)>& change)
{
    return isOnDisk(item) &&
           TVK::writeXmpSidecar(item.fullFilename(), settings.useFilenameXmp, [&](XmpMeta& xmp, bool isNew) {
               // An existing sidecar keeps its own values; only the requested change is applied to
               // it.
               if (isNew) {
                   const XmpMeta own(info.Metadata);
                   QStringList flat, hierarchical;
                   own.getKeywords(&flat, &hierarchical);
                   xmp.setKeywords(flat, hierarchical);
                   // Prefer the file's values: writing a rating or label does not update the entry.
                   const std::string label = own.getTag("xmp.Label");
                   // An absent rating tag is told from a rating of 0 by its empty text. Without
                   // the tag the entry's rating is used, and a larger value in the file, such as
                   // 99, is cut to 5.
                   xmp.setRating(own.getTag("xmp.Rating").empty() ? item.rating() : qMin(own.getRating(), 5));
                   xmp.setColourLabel(label.empty() ? item.labelForColourLabel() : label.c_str());
               }
               // Comes last so that the requested value wins over the ones just copied.
               change(xmp);
           });
}

// If the file cannot hold metadata, writing the sidecar alone counts as success.
bool writeProperty(const ItemData& item, const ItemData::MetadataSettings& settings,
                   const std::function<void(XmpMeta&)>& change)
{
    OwnInfo info(item);
    // The file is tried first and its result kept, so the sidecar is still written if this fails.
    const bool isInFile = writeXmp(item, info, change);
    if (!settings.updateSidecar)
        return isInFile;
    // A writable file whose write failed makes the whole call fail, even though the sidecar was
    // saved.
    return writeSidecar(item, info, settings, change) && (isInFile || !info.isWritable);
}

// The same keywords in two forms: flat holds the last levels, hierarchical the full paths.
struct Keywords {
    QStringList flat, hierarchical;

    void add(const QStringList& keywords)
    {
        // Duplicates are dropped in each list separately. Adding "Animals|Cat" and "Pets|Cat"
        // gives one flat "Cat" but two paths. A keyword without a bar goes into both lists.
        for (const QString& keyword : keywords) {
            if (!flat.contains(leafOf(keyword)))
                flat += leafOf(keyword);
            if (!hierarchical.contains(keyword))
                hierarchical += keyword;
        }
    }
};

// Stores the keywords in info.Metadata and, if intoFile is set, in the file as well.
bool storeKeywords(const ItemData& item, OwnInfo& info, const Keywords& keywords, const QStringList& forIptc,
                   unsigned exportFlags, bool intoFile)
{
    // A block is updated if it was asked for or already exists, because an old block left alone
    // would contradict the new keywords.
    const bool withXmp = exportFlags & ExportXmp || tvkMetadataGetConst(info.Metadata, tvkMetaXmp);
    const bool withIptc = exportFlags & ExportIptc || IPTCExist(info.Metadata);
    XmpMeta xmp(info.Metadata);
    xmp.setKeywords(keywords.flat, keywords.hierarchical);
    if (!info.isFilled() || (withXmp && !xmp.toData(info.Metadata)))
        return false;
    IPTC_DATA record = {};
    // UTF-8 is used if the settings ask for it, and also when these keywords need it.
    const bool inUtf8 = thumbSettings().utf8Save || IptcHelper::needsUtf8(forIptc.join(QString()));
    IptcHelper::get(info.Metadata, &record, inUtf8 ? 1 : -1);
    // Starts from the record already in the list, so the other IPTC fields are kept.
    IptcHelper::setValues(record, iptcKeywords, forIptc);
    const auto write = [&](const char* path) {
        // When IPTC is written, the XMP packet goes along in the same call.
        return !(withIptc ? saveIptc(path, record, info.Metadata) : saveXmp(path, info.Metadata));
    };
    // The new IPTC block must be in the list before the file is written, and a failure there
    // prevents the write. With intoFile off, success means only that info.Metadata is up to date.
    const bool isDone = (!withIptc || !IPTCCreate(&info.Metadata, &record)) &&
                        (!intoFile || (info.isWritable && rewrite(item, write)));
    // Reached on success and failure alike, as nothing returns once the record has been filled.
    IPTCFree(&record);
    return isDone;
}

}  // namespace

bool ItemData::setRatingIntoMetadata(int rating, const MetadataSettings& settings)
{
    return writeProperty(*this, settings, [=](XmpMeta& xmp) { xmp.setRating(rating); });
}

bool ItemData::setLabelIntoMetadata(int label, const MetadataSettings& settings)
{
    return writeProperty(*this, settings,
                         [=](XmpMeta& xmp) { xmp.setColourLabel(labelForColourLabel(label)); });
}

bool ItemData::setKeywords(const QStringList& paths)
{
    Keywords keywords;
    // Splits the paths, so XMP receives both forms while IPTC gets only the last levels.
    keywords.add(paths);
    const Rewriting rewriting(*this, keepsDates());
    OwnInfo info(*this);
    return refresh(storeKeywords(*this, info, keywords, keywords.flat, ExportXmp, true));
}

bool ItemData::setKeywords(const QStringList& flat, const QStringList& hierarchical,
                           const MetadataSettings& settings)
{
    // The file's times matter only if the file itself is to be written.
    const Rewriting rewriting(*this, settings.exportKeywords && keepsDates());
    OwnInfo info(*this);
    // IPTC has a single keyword list, so the settings choose between full paths and last levels
    // for it.
    const bool isStored =
        storeKeywords(*this, info, {flat, hierarchical}, settings.writeHierarchical ? hierarchical : flat,
                      settings.exportFlags, settings.exportKeywords);
    const bool isInSidecar = settings.updateSidecar && writeSidecar(*this, info, settings, [&](XmpMeta& xmp) {
                                 xmp.setKeywords(flat, hierarchical);
                             });
    // With a sidecar, a file that cannot be written does not spoil the result. A raw file succeeds
    // if its sidecar was saved, while a writable file must have been handled too.
    const bool isDone = settings.updateSidecar ? isInSidecar && (isStored || !info.isWritable) : isStored;
    // Without export the keywords are not in the file, so the entry has to be updated from info.
    // Loading the file again would bring back the old ones.
    if (isDone && !settings.exportKeywords)
        takeInfo(info);
    else
        refresh(isInSidecar || (isStored && settings.exportKeywords));
    return isDone;
}

bool ItemData::updateKeywords(const QStringList& added, const QStringList& removed,
                              const MetadataSettings& settings)
{
    const Rewriting rewriting(*this, settings.exportKeywords && keepsDates());
    OwnInfo info(*this);
    Keywords keywords;
    // Starts from what the file holds now rather than from the entry, whose values may be older.
    XmpMeta::getKeywords(info.Metadata, &keywords.flat, &keywords.hierarchical);
    // The IPTC keywords are used only if XMP has neither form.
    if (keywords.flat.isEmpty() && keywords.hierarchical.isEmpty())
        keywords.flat = iptcKeywords(info.Metadata);
    // Removal comes before adding, so a keyword named in both lists is present at the end. Paths
    // must match exactly.
    for (const QString& keyword : removed) {
        keywords.flat.removeOne(leafOf(keyword));
        keywords.hierarchical.removeOne(keyword);
    }
    keywords.add(added);

    if (!storeKeywords(*this, info, keywords, keywords.flat, settings.exportFlags, settings.exportKeywords))
        return false;
    // Exported keywords are read back from the file; otherwise they exist only in info, which is
    // handed to the entry directly.
    if (settings.exportKeywords)
        return refresh(true);
    takeInfo(info);
    return true;
}

bool ItemData::setComment(const QString& description, const QString& fileComment, int codePage,
                          Description& descriptions, bool intoXmp)
{
    // A null string means "leave unchanged", while an empty one that is not null is still passed
    // on. This holds for both texts.
    const bool isDescribed = description.isNull() ||
                             (facts() && !isDotDot() && descriptions.set(fullFilename(), description, false));
    // The entry shows the new text only after it has been stored.
    if (isDescribed && !description.isNull())
        comment = description;
    if (fileComment.isNull())
        return isDescribed;

    const Rewriting rewriting(*this, keepsDates());
    // Kept apart from isWritten: if just the XMP copy fails, the comment is already in the file
    // and the entry must still be refreshed.
    bool isMirrored = true;
    const bool isWritten = rewrite(*this, [&](const char* path) {
        // Loaded inside the callback, so only after rewrite has accepted the file.
        OwnInfo info(*this);
        const QByteArray text = Helper::convert(fileComment, codePage);
        const bool isJpeg = info.Format == tvkFormatGetIndex("jpeg"),
                   isPng = info.Format == tvkFormatGetIndex("png");
        // Both setters return non-zero on failure. A file that is neither JPEG nor PNG makes
        // !isPng true and is refused without a write.
        if (isJpeg ? tvkJPEGSetComment(path, text) : !isPng || tvkPNGSetComment(path, text))
            return false;
        isMirrored = !intoXmp || writeXmp(*this, info, [&](XmpMeta& xmp) {
            xmp.setTag("exif.UserComment", fileComment.toUtf8());
            xmp.setTag("dc.description", fileComment.toUtf8());
        });
        return true;
    });
    // refresh stands first because && would skip it after an earlier failure, leaving the entry
    // out of date.
    return refresh(isWritten) && isMirrored && isDescribed;
}

bool ItemData::saveIPTC(const IPTC_DATA& record, _tvk_metadatentry*& list, IptcUpdateMode mode,
                        bool replaceLists)
{
    // Passes false for keepDates, so the file gets a new modification time.
    return setIPTC(record, list, mode, false, replaceLists);
}

bool ItemData::setIPTC(const IPTC_DATA& record, _tvk_metadatentry*& list, IptcUpdateMode mode, bool keepDates,
                       bool replaceLists)
{
    const Rewriting rewriting(*this, keepDates);
    // Nothing is written to a raw file; the entry is merely loaded again and the call reports
    // true.
    if (isRaw(*this))
        return refresh(true);
    const bool replaces = mode == UpdateXmp || mode == UpdateXmpAndIptc;
    // Working on this part of the list keeps the sidecar's packet out of the picture. It is a
    // reference, so the caller's list sees the changes.
    _tvk_metadatentry*& own = withoutSidecar(*this, list);
    // The file's own packet must be in the list before the record is merged into it. If either
    // step fails, the method returns before anything is written.
    if ((replaces || mode == UpdateIptcAndXmp) &&
        !(lendOwnPacket(*this, own) && XmpMeta::fromIPTC(own, record, replaces || replaceLists)))
        return false;

    // The conversion changes the text in place, so it works on a copy. It comes after the XMP
    // step, which needs the record as the caller passed it.
    IPTC_DATA stored = {};
    IPTCCopy(&stored, &record);
    if (!thumbSettings().utf8Save)
        IptcHelper::convert(stored, 0);
    const bool isWritten = rewrite(*this, [&](const char* path) {
        // UpdateXmp leaves the IPTC block alone; the other modes write the record together with
        // the packet from the list.
        return !(mode == UpdateXmp ? saveXmp(path, own) : saveIptc(path, stored, own));
    });
    IPTCFree(&stored);
    return refresh(isWritten);
}

bool ItemData::cleanMetadata(unsigned flags)
{
    // Removing metadata restores the file's times whatever the settings say.
    const Rewriting rewriting(*this, true);
    const bool isDone = rewrite(*this, [=](const char* path) { return tvkMetadataRemove(path, int(flags)); });
    if (isDone && flags & (tvkRemoveExif | tvkRemoveIcc))  // both affect how the picture looks
        setRebuildThumbnail();
    return refresh(isDone);
}

bool ItemData::rotateExifThumbnail(int degrees)
{
    const Rewriting rewriting(*this, false);
    const bool isDone =
        rewrite(*this, [=](const char* path) { return !tvkJPEGRotateThumbnail(path, degrees); });
    // Only the embedded thumbnail has changed, so the displayed one is rebuilt and the metadata is
    // not loaded again.
    if (isDone)
        setRebuildThumbnail();
    return isDone;
}

bool ItemData::rename(const QString& name, bool isWhole)
{
    // Unless the name is whole, the old extension is kept: "trip" for a "jpg" file becomes
    // "trip.jpg".
    const QString whole = isWhole || extension().isEmpty() ? name : name + '.' + extension();
    // The checks guard the rename, which is the last operand. QFile::rename does not overwrite, so
    // an existing target makes the call return false with the entry unchanged.
    if (!facts() || isDotDot() || name.isEmpty() || !isFileName(whole) ||
        !QFile::rename(fullFilename(), pathname() + whole))
        return false;
    setFilename(whole);
    return true;
}

// Returns its argument, so a caller can update the entry and pass on its result in one statement.
bool ItemData::refresh(bool hasChanged)
{
    if (hasChanged) {
        OwnInfo info(*this);
        takeInfo(info);
    }
    return hasChanged;
}

// Updates the entry as the loader would, with the sidecar's packet first. Keeps the values that came from the
// thumbnail or a catalogue.
void ItemData::takeInfo(TvkFileInfo& info)
{
    set(FlagInfoLoaded, true);
    // The loaded flag is already set at this point, but the entry's other values stay as they
    // were.
    if (!info.isFilled())
        return;
    TVK::turnInfoUpright(&info, loadSettings());
    if (m_picture)
        info.PictureFlags = m_picture->flags;

    LoadedItem result;
    result.infoDone = true;
    // The packet must be in the list before setInfo reads it, or the sidecar's values would not
    // take part.
    const bool hasSidecar =
        TVK::addXmpSidecar(fullFilename(), thumbSettings().metadata.sidecars(), &info.Metadata);
    result.setInfo(info);
    result.hasSidecar = hasSidecar;
    result.rotated = isRotated();
    // The entry belongs to a catalogue, so its rating and label replace those just read from the
    // file.
    if (dbId >= 0) {
        result.rating = rating();
        result.colorLabel = colourLabel();
    }
    update(result);
}
