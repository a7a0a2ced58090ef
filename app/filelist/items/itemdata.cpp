/*
 * Holds what is known about one entry and answers questions about it. The ItemInfo says where it
 * lies, on disk or in an archive; update() adds what the loader or a catalogue found, and the
 * reset methods clear flags to mark data as not loaded. Flags tell which data is present, and a
 * PictureFacts exists only once a picture was described. Before FlagInfoLoaded is set, several
 * methods judge by the file name or give the file the benefit of the doubt, so their answers can
 * change after update().
 */
#include "app/filelist/items/itemdata.h"

#include <QFileInfo>

#include "app/core/bridge/fileinfo.h"
#include "app/core/files/rawfiles.h"
#include "app/core/settings/fileformat.h"
#include "app/core/singleton.h"
#include "app/filelist/items/loadeditem.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "app/meta/codepages.h"
#include "app/meta/options.h"
#include "app/meta/path.h"
#include "app/platform/filetype.h"
#include "libtvk/api/formats.h"

namespace {

const unsigned movies = KindMpeg | KindQuickTime | KindAvi | KindVideo;
// Must contain every flag that flagsOf() can return: update() clears these first, and one left out
// would stay set after the file lost that property.
const unsigned loadedFlags = ItemData::FlagIptc | ItemData::FlagExif | ItemData::FlagXmp | ItemData::FlagGps |
                             ItemData::FlagIcc | ItemData::FlagEmbeddedThumbnail | ItemData::FlagRotated |
                             ItemData::FlagFaceTag | ItemData::FlagSidecar;

unsigned flagsOf(const LoadedItem& result)
{
    const struct {
        bool is;
        unsigned flag;
    } facts[] = {
        {bool(result.metadataFlags & LoadedItem::HasExif), ItemData::FlagExif},
        {bool(result.metadataFlags & LoadedItem::HasIptc), ItemData::FlagIptc},
        {bool(result.metadataFlags & LoadedItem::HasXmp), ItemData::FlagXmp},
        {bool(result.metadataFlags & LoadedItem::HasIcc), ItemData::FlagIcc},
        {bool(result.metadataFlags & LoadedItem::HasFaceTag), ItemData::FlagFaceTag},
        {result.hasGps, ItemData::FlagGps},
        {result.hasSidecar, ItemData::FlagSidecar},
        {result.rotated, ItemData::FlagRotated},
    };
    unsigned flags = 0;
    for (const auto& fact : facts)
        flags |= fact.is ? fact.flag : 0;
    const unsigned pictureFlags = result.picture ? result.picture->flags : 0;
    if (pictureFlags & tvkPicturePreview)
        flags |= ItemData::FlagEmbeddedThumbnail;
    if (pictureFlags & (tvkPictureTurnedRight | tvkPictureTurnedLeft))
        flags |= ItemData::FlagRotated;
    return flags;
}

bool isOneOf(const QString& extension, const QStringList& list)
{
    return list.contains(extension, Qt::CaseInsensitive);
}

bool isFormat(const PictureFacts& picture, std::initializer_list<const char*> names)
{
    // A negative format is unknown and matches no name, whatever index is returned for that name.
    for (const char* const name : names)
        if (picture.format >= 0 && picture.format == tvkFormatGetIndex(name))
            return true;
    return false;
}

}  // namespace

// Without facts(), as inside an archive, an entry counts as complete and has nothing to load. A
// file on disk has its facts only if they were read already.
ItemData::ItemData(std::unique_ptr<ItemInfo> file) : m_file(std::move(file))
{
    set(FlagHasFacts, !facts() || facts()->isRead);
    set(FlagNothingToLoad, !facts());
}

ItemData::ItemData(const FileFacts& facts) : ItemData(std::make_unique<ItemFileInfo>(facts)) {}

ItemData* ItemData::parentOf(const QString& folder)
{
    // The inner call finds the folder above, the outer one splits that into folder and name:
    // "/a/b/c/" gives "/a/b/", then "/a/" and "b".
    FileFacts facts = factsOfName(factsOfName(folder).folder);
    facts.isFolder = facts.isRead = true;
    auto* const item = new ItemData(facts);
    item->set(FlagParentEntry | FlagNothingToLoad, true);
    return item;
}

// A deep copy, except that a pending request belongs to the original and is not taken over. Nor is
// row, which stays -1 because the copy is in no model yet.
ItemData::ItemData(const ItemData& other)
    : dbId(other.dbId),
      comment(other.comment),
      m_file(other.m_file->clone()),
      m_flags(other.m_flags & ~FlagRequested),
      m_ratingAndLabel(other.m_ratingAndLabel),
      m_picture(other.m_picture ? new PictureFacts(*other.m_picture) : nullptr),
      m_thumbnail(other.m_thumbnail ? new QImage(*other.m_thumbnail) : nullptr),
      m_exifTaken(other.m_exifTaken),
      m_exifModified(other.m_exifModified)
{
}

ItemData::~ItemData() = default;

const FileFacts* ItemData::facts() const
{
    const auto* const onDisk = dynamic_cast<const ItemFileInfo*>(m_file.get());
    return onDisk ? &onDisk->facts() : nullptr;
}

QString ItemData::archivePath() const
{
    const auto* const inArchive = dynamic_cast<const ItemArchiveInfo*>(m_file.get());
    return inArchive ? inArchive->archivePath() : QString();
}

QString ItemData::filename() const
{
    return isDotDot() ? QString("..") : m_file->fileName();
}

QString ItemData::pathname() const
{
    return withSlash(m_file->path());
}

unsigned ItemData::fileFormat() const
{
    const FileFormat& formats = MySingleton<FileFormat>::instance();
    // A symlink is classified by its target's name.
    const bool isLink = facts() && !facts()->target.isEmpty();
    return formats.format(isLink ? facts()->target : m_file->fileName());
}

void ItemData::setFilename(const QString& name)
{
    m_file->setFile(name);
    set(FlagHasFacts, true);
}

void ItemData::update(LoadedItem& result)
{
    if (auto* const onDisk = dynamic_cast<ItemFileInfo*>(m_file.get()); onDisk && result.file.isRead) {
        FileFacts facts = result.file;
        // Folder and name stay the entry's own, so a folder string shared through SharedFolder
        // remains shared.
        facts.folder = onDisk->facts().folder;
        facts.name = onDisk->facts().name;
        onDisk->setFacts(facts);
        set(FlagHasFacts, true);
        comment = result.comment;
    }
    // A null thumbnail removes the old one, and the flag is set all the same.
    if (result.thumbnailDone) {
        setImage(result.thumbnail);
        set(FlagThumbnailLoaded, true);
    }
    if (!result.infoDone)
        return;
    // flagsOf() reads result.picture, so this has to happen before the picture is moved out below.
    m_flags = (m_flags & ~loadedFlags) | FlagInfoLoaded | flagsOf(result);
    // Label 3 and rating 4 are stored as 0x304.
    m_ratingAndLabel = unsigned(result.colorLabel << 8 | result.rating);
    m_exifTaken = result.exifDateTaken;
    m_exifModified = result.exifDateModified;
    m_picture = std::move(result.picture);
}

void ItemData::update(const DBInfo& record)
{
    dbId = record.id;
    m_ratingAndLabel = unsigned(record.label & 0xff) << 8 | unsigned(record.rating & 0xff);
    // A record without a tag does not remove one that the entry already has.
    if (record.tagged)
        setTagged(true);
}

// The old thumbnail, rating and EXIF dates stay until update() brings new ones; only the flags say
// that they are outdated.
void ItemData::reset()
{
    set(FlagThumbnailLoaded | FlagInfoLoaded | FlagTagged, false);
    m_picture.reset();
}

void ItemData::reset(std::unique_ptr<ItemInfo> file)
{
    m_file = std::move(file);
    reset();
}

void ItemData::setReloadMetadata()
{
    set(FlagThumbnailLoaded | FlagInfoLoaded, false);
    m_picture.reset();
}

void ItemData::dropThumbnail()
{
    set(FlagThumbnailLoaded, false);
    m_thumbnail.reset();
}

bool ItemData::isPicture(bool asksDisk) const
{
    // The disk is read only while no picture facts exist; entries in archives have no file of
    // their own to read.
    if (m_picture || !asksDisk || !facts())
        return isPicture();
    TvkFileInfo info;
    return QFileInfo(fullFilename()).isFile() && TVK::loadInfo(fullFilename(), &info, false);
}

bool ItemData::isViewable() const
{
    return isPicture() || fileFormat() & movies || !has(FlagInfoLoaded);
}

// A thumbnail as large as the picture, upright or turned, has no more detail to gain. Otherwise
// both sides must be too small: 160x120 from a 4000x3000 picture is replaced at 320x320 but not at
// 160x160, where the width fits already.
bool ItemData::needsThumbnail(const QSize& size) const
{
    if (!m_thumbnail)
        return false;
    const QSize now = m_thumbnail->size();
    const QSize picture = isPicture() ? QSize(m_picture->width, m_picture->height) : QSize();
    const bool isWhole = now == picture || now == picture.transposed();
    return !isWhole && now.width() < size.width() && now.height() < size.height();
}

QString ItemData::getType() const
{
    if (isFolder())
        return "Directory";
    const bool isDescribed = m_picture && !m_picture->description.isEmpty();
    return isDescribed ? QString::fromUtf8(m_picture->description) : fileTypeText(m_file->fileName());
}

bool ItemData::pictureInfo(int& width, int& height, int& bitsPerPixel) const
{
    if (!isPicture())
        return false;
    // The three results are written only on success; 8 bits and 3 components give 24.
    width = m_picture->width;
    height = m_picture->height;
    bitsPerPixel = m_picture->bitsPerComponent * m_picture->componentsPerPixel;
    return true;
}

QString ItemData::embeddedComment() const
{
    if (!m_picture || m_picture->comment.isEmpty())
        return {};
    return fromCodePage(m_picture->comment, metaOptions.commentCodePage);
}

QString ItemData::labelForColourLabel(int label)
{
    return MySingleton<MyThumbSettings>::instance().colorLabels.value(label).write;
}

QIcon ItemData::icon() const
{
    return isDotDot() ? parentFolderIcon() : fileIcon(m_file->fileName(), isFolder());
}

bool ItemData::canEditEXIF() const
{
    // Once the info is loaded the real format decides, so a JPEG with a wrong extension can be
    // edited and another format named "jpg" cannot.
    return has(FlagInfoLoaded) ? m_picture && isFormat(*m_picture, {"jpeg"}) : extension() == "jpg";
}

bool ItemData::canEditIPTC() const
{
    if (!has(FlagInfoLoaded)) {
        const QString type = extension();
        return type == "jpg" || type == "tif" || type == "png";
    }
    return TVK::isRawFile(filename()) || (isPicture() && isFormat(*m_picture, {"jpeg", "tiff", "png"}));
}

// The order of the tests matters, since the first that applies decides.
bool ItemData::check(unsigned filter, bool recognizeByExt) const
{
    const ItemViewSettings& settings = MySingleton<MyThumbSettings>::instance().viewSettings;
    // Comes before the test for hidden files, because ".." carries the name of the real folder:
    // above "/a/.b/c/" that is ".b".
    if (isDotDot())
        return filter & FilterParentEntry;
    if (m_file->isHidden() && !settings.showHiddenFiles)
        return false;
    if (isFolder())
        return filter & FilterFolders;

    const unsigned kind = fileFormat();
    // Equality on purpose: audio or movies alone go by kind and ignore the custom extensions,
    // while a mix with folders continues below.
    if (filter == FilterAudio)
        return kind & KindAudio;
    if (filter == FilterMovies)
        return kind & movies;
    if (kind & movies && extension() == "pqd")
        return true;
    // Hiding goes first, so an extension in both custom lists is hidden if both bits are set.
    if (filter & FilterHideCustom1 && isOneOf(extension(), settings.custom1Ext))
        return false;
    if (filter & FilterShowCustom2 && isOneOf(extension(), settings.custom2Ext))
        return true;
    if (filter == FilterTaggedOnly)
        return isTagged();

    const struct {
        unsigned kinds, filter;
    } kindFilters[] = {{movies, FilterMovies},
                       {KindAudio, FilterAudio},
                       {KindArchive, FilterArchives},
                       {KindPostScript, FilterDocuments},
                       {KindText, FilterText}};
    // A file of several kinds is judged by the first row that fits, not by all of them.
    for (const auto& entry : kindFilters)
        if (kind & entry.kinds)
            return filter & entry.filter;

    if (recognizeByExt) {
        if (kind == KindPicture || kind & KindSvg)
            return filter & FilterImages;
        return !(filter & FilterImages) || filter & FilterOthers;
    }
    if (isPicture())
        return filter & FilterImages;
    // A file whose info is not loaded yet passes, since it may still prove to be a picture;
    // afterwards it needs FilterOthers.
    return filter & FilterOthers || !has(FlagInfoLoaded);
}
