// One entry of a file list: a file, a folder, or ".." for the folder above. Entries belong to their model
// and, from then on, to the GUI thread. Nothing here waits for the disk but what writes or says so.
#pragma once

#include <QDateTime>
#include <QIcon>
#include <QImage>
#include <QStringList>
#include <QVector>
#include <memory>

#include "app/filelist/items/iteminfo.h"
#include "app/filelist/items/picturefacts.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "libtvk/api/bitmap.h"

class Description;
class TextPattern;
struct IPTC_DATA;
struct LoadedItem;
struct TvkFileInfo;

// What a catalogue of pictures knows of a file.
struct DBInfo {
    int id = -1;
    int rating = 0, label = 0;
    bool tagged = false;
};

class ItemData {
public:
    enum Flag : unsigned {
        FlagThumbnailLoaded = 0x1,
        FlagInfoLoaded = 0x2,
        FlagHasFacts = 0x4,  // size and dates of the file are known
        FlagParentEntry = 0x10,
        FlagIptc = 0x20,
        FlagExif = 0x40,
        FlagXmp = 0x80,
        FlagGps = 0x100,
        FlagIcc = 0x200,
        FlagEmbeddedThumbnail = 0x400,
        FlagRotated = 0x800,
        FlagNothingToLoad = 0x2000,  // ".." and what lies in archives
        FlagTagged = 0x4000,
        FlagFaceTag = 0x10000,
        FlagRequested = 0x40000,  // from the loader
        FlagSidecar = 0x80000,    // an XMP file beside the picture
        FlagSeen = 0x10000000,    // by the last look at the folder
        FlagHidden = 0x20000000,
    };

    // Which kinds of files pass the filter.
    enum Filter : unsigned {
        FilterImages = 0x1,
        FilterAudio = 0x2,
        FilterMovies = 0x4,
        FilterText = 0x10,
        FilterArchives = 0x20,
        FilterDocuments = 0x40,  // PostScript and PDF
        FilterFolders = 0x80,
        FilterParentEntry = 0x100,
        FilterOthers = 0x200,
        FilterHideCustom1 = 0x400,
        FilterShowCustom2 = 0x800,
        FilterTaggedOnly = 0x1000,  // alone
    };

    explicit ItemData(std::unique_ptr<ItemInfo> file);
    explicit ItemData(const FileFacts& facts);
    static ItemData* parentOf(const QString& folder);  // the entry ".."
    ItemData(const ItemData& other);
    ItemData& operator=(const ItemData&) = delete;
    ~ItemData();

    const ItemInfo& file() const { return *m_file; }
    const FileFacts* facts() const;  // null for what lies inside an archive
    bool hasFacts() const { return has(FlagHasFacts); }
    QString archivePath() const;  // empty unless the entry lies inside an archive
    QString fullFilename() const { return m_file->filePath(); }
    QString canonicalFullFilename() const { return m_file->canonicalFilePath(); }  // asks the disk
    QString filename() const;  // ".." for the parent entry
    QString extension() const { return m_file->suffix(); }
    QString filenameWithoutExtension() const { return m_file->completeBaseName(); }
    QString pathname() const;  // of the folder, with its "/"
    QDateTime fileDate() const { return m_file->lastModified(); }
    QDateTime fileDateCreated() const { return m_file->birthTime(); }
    bool isHTML() const { return QStringList({"htm", "html", "url"}).contains(extension()); }
    bool isIcon() const { return extension() == "ico"; }
    bool isFolder() const { return m_file->isDir(); }
    unsigned fileFormat() const;            // FileKind bits
    void setFilename(const QString& name);  // after the file got it

    void update(LoadedItem& result);  // takes the result over
    void update(const DBInfo& record);
    void reset();                                // forgets it, and what the user tagged
    void reset(std::unique_ptr<ItemInfo> file);  // the same, for a file that changed
    void setRebuildThumbnail() { set(FlagThumbnailLoaded, false); }
    void setReloadMetadata();
    void dropThumbnail();  // until it is needed again

    const PictureFacts* picture() const { return m_picture.get(); }  // null when none is known
    bool hasLoadedInfo(bool thumbnail) const { return has(thumbnail ? FlagThumbnailLoaded : FlagInfoLoaded); }
    bool isOk() const { return has(FlagThumbnailLoaded); }
    bool isPicture() const { return m_picture && m_picture->width > 0; }
    bool isPicture(bool asksDisk) const;  // when none is known
    bool isViewable() const;              // as far as one can tell
    // Whether a larger thumbnail than the present one would look better at this size.
    bool needsThumbnail(const QSize& size) const;
    QString getType() const;  // of the file, for people to read
    bool pictureInfo(int& width, int& height, int& bitsPerPixel) const;
    QString embeddedComment() const;
    const QImage* getImage() const { return m_thumbnail.get(); }
    void setImage(const QImage& image) { setBitmap(image.isNull() ? nullptr : new QImage(image)); }
    void setBitmap(QImage* image) { m_thumbnail.reset(image); }  // the entry owns it from then on
    QIcon icon() const;
    // For those who cannot wait for the loader; it reads from the disk. The bitmap is the caller's to
    // release.
    bool createThumbnailForFolder(int width, int height, TVK_BITMAP* bitmap) const;
    // Turns a thumbnail upright and keeps it within the size. False when it stays as it is.
    bool checkBitmap(TVK_BITMAP* bitmap, TVK_FILEINFO* info, int width, int height);

    // The lines under the thumbnail, as the program's appearance settings say.
    QVector<QString> getLabels() const;
    QString getTooltipsText(int row, int count, const QString& tmpl) const;

    bool has(unsigned flag) const { return m_flags & flag; }
    void setRequested(bool requested) { set(FlagRequested, requested); }
    void setFlag(bool seen) { set(FlagSeen, seen); }
    bool flag() const { return has(FlagSeen); }
    void setVisible(bool visible) { set(FlagHidden, !visible); }
    bool isVisible() const { return !has(FlagHidden); }
    void setTagged(bool tagged) { set(FlagTagged, tagged); }
    bool isTagged() const { return has(FlagTagged); }
    bool isDotDot() const { return has(FlagParentEntry); }
    bool isEditable() const { return !isDotDot(); }
    bool hasEXIF() const { return has(FlagExif); }
    bool hasEXIFDate() const { return has(FlagExif); }
    bool hasIPTC() const { return has(FlagIptc); }
    bool hasXMP() const { return has(FlagXmp); }
    bool hasGPS() const { return has(FlagGps); }
    bool hasICC() const { return has(FlagIcc); }
    bool hasFaceTag() const { return has(FlagFaceTag); }
    bool hasSidecar() const { return has(FlagSidecar); }
    bool isEmbeddedThumbnail() const { return has(FlagEmbeddedThumbnail); }
    bool isRotated() const { return has(FlagRotated); }
    bool canEditEXIF() const;
    bool canEditIPTC() const;

    int rating() const { return qMin(int(m_ratingAndLabel & 0xff), 5); }
    bool hasRating() const { return m_ratingAndLabel & 0xff; }
    int colourLabel() const { return qMin(int(m_ratingAndLabel >> 8 & 0xff), 9); }
    bool hasColourLabel() const { return m_ratingAndLabel >> 8 & 0xff; }
    static QString labelForColourLabel(int label);  // the text that stands for it in XMP
    QString labelForColourLabel() const { return labelForColourLabel(colourLabel()); }

    // Whether the filter lets the entry pass. Pictures are told by their names, or else by what was loaded.
    bool check(unsigned filter, bool recognizeByExt) const;

    // Metadata: all of it is empty without a loaded picture.
    QDateTime getEXIFDateTaken() const { return m_exifTaken; }
    QDateTime getEXIFDateModified() const { return m_exifModified; }
    QDate exifDateTaken() const { return m_exifTaken.date(); }
    QDate exifDateModified() const { return m_exifModified.date(); }
    int exifISO() const;
    QString exifMaker() const;
    QString exifModel() const;
    QString exifShutterSpeed() const;
    QString exifExposureTime() const;
    QString exifFocalLength() const;
    QString exifAperture() const;
    bool exifPosition(double* latitude, double* longitude) const;  // in degrees, south and west negative
    double exifLatitude() const;                                   // 0 without a position
    double exifLongitude() const;
    QString iptcField(int dataset) const;
    QStringList iptcKeywords() const;                                // sorted
    static QStringList iptcKeywords(const _tvk_metadatentry* list);  // as they are stored
    QStringList iptcCategories() const;
    bool xmpKeywords(QStringList* flat, QStringList* hierarchical) const;
    QStringList keywords(bool fromXmp, bool withHierarchical) const;
    bool searchInIPTC(const TextPattern& pattern) const;
    bool searchInXMP(const TextPattern& pattern) const;

    // Writing into the file; stop the loader first. The entry shows only what got there, and false means that
    // not all of it did. Camera raw files are never written into.
    typedef MyThumbSettings::MetadataSettings MetadataSettings;
    enum IptcUpdateMode : int {
        UpdateIptc,        // and the list's packet as it is
        UpdateIptcAndXmp,  // from here on the list's packet is made from the record
        UpdateXmp,
        UpdateXmpAndIptc,  // lists are always replaced
    };
    // These two leave the entry alone.
    bool setRatingIntoMetadata(int rating, const MetadataSettings& settings);
    bool setLabelIntoMetadata(int label, const MetadataSettings& settings);
    bool setKeywords(const QStringList& paths);  // levels are separated by "|"
    bool setKeywords(const QStringList& flat, const QStringList& hierarchical,
                     const MetadataSettings& settings);
    bool updateKeywords(const QStringList& added, const QStringList& removed,
                        const MetadataSettings& settings);
    // The first text is for the folder's comment file. Null texts change nothing.
    bool setComment(const QString& description, const QString& fileComment, int codePage,
                    Description& descriptions, bool intoXmp);
    bool saveIPTC(const IPTC_DATA& record, _tvk_metadatentry*& list, IptcUpdateMode mode, bool replaceLists);
    bool setIPTC(const IPTC_DATA& record, _tvk_metadatentry*& list, IptcUpdateMode mode, bool keepDates,
                 bool replaceLists);
    bool cleanMetadata(unsigned flags);  // tvkRemoveFlags
    bool rotateExifThumbnail(int degrees);
    bool rename(const QString& name, bool isWhole);  // otherwise the extension stays

    int row = -1;     // in the model that shows the entry, which keeps it
    int dbId = -1;    // in a catalogue
    QString comment;  // from the folder's comment file

private:
    void set(unsigned flag, bool on) { m_flags = on ? m_flags | flag : m_flags & ~flag; }
    QString exifText(int tag) const;
    bool refresh(bool hasChanged);  // reads a changed file again, and returns the argument
    void takeInfo(TvkFileInfo& info);

    std::unique_ptr<ItemInfo> m_file;
    unsigned m_flags = 0;
    unsigned m_ratingAndLabel = 0;  // the rating in bits 0 to 7, the colour label in bits 8 to 15
    std::unique_ptr<PictureFacts> m_picture;
    std::unique_ptr<QImage> m_thumbnail;
    QDateTime m_exifTaken, m_exifModified;
};
