// Text templates: "{Filename}_###" and the like, for output names, drawn texts and tooltips.
//
// {Name}           inserts a value; unknown names stay as they are, known ones without a value vanish
// {Name [Y-m-d]}   a date in a custom format, using strftime letters
// ###              the counter, zero-padded to one digit per "#"
// ((text {Name}))  vanishes when none of its tokens has a value
#pragma once

#include <QDateTime>
#include <QFileInfo>
#include <QMap>
#include <QVector>

#include "libtvk/api/bitmap.h"
#include "libtvk/api/fileinfo.h"

class QPoint;
class QWidget;
struct IPTC_DATA;

enum TemplateFlags : unsigned {
    templateHasAnnotation = 0x4,  // otherwise it is read from the folder's comment file on demand
    templateHasFileInfo = 0x10,
    templateIsPicture = 0x400,
    templateIsFolder = 0x800,
    templateIsTagged = 0x1000,
    templateEscapeTags = 0x4000,  // "<" and ">" of inserted values become "&lt;" and "&gt;"
};

enum TemplateDateStyle {
    // For file names: slashes in values are replaced, except in folders and date formats.
    templateOutputName = 0,
    templateDisplay = 1,
};

// File information that is read when a template first needs it, and kept for the next one.
class TemplateCache {
public:
    TemplateCache() = default;
    ~TemplateCache();
    TemplateCache(const TemplateCache&) = delete;
    TemplateCache& operator=(const TemplateCache&) = delete;

    const TVK_FILEINFO* get(const QString& path);  // null when the file cannot be read

private:
    QString m_path;
    TVK_FILEINFO m_info = {};
    bool m_isRead = false;
};

// A file's size and dates, for callers that know them.
struct TemplateFile {
    qint64 size = 0;
    QDateTime accessed, created, modified;
};

// The data of the file that a template is evaluated for. Pointers are not owned.
struct TemplateData {
    TemplateData() = default;
    TemplateData(const QString& path, const TVK_BITMAP* bitmap);
    void setFileInfo(const QFileInfo& info);

    unsigned flags = 0;  // TemplateFlags
    int counter = 1;     // below 0 the "#" stay as they are
    QFileInfo fileInfo;
    const TemplateFile* file = nullptr;  // if null, read from the disk
    QString path;
    const TVK_BITMAP* bitmap = nullptr;
    const TVK_FILEINFO* source = nullptr;
    const TVK_FILEINFO* destination = nullptr;
    const _tvk_metadatentry* metadata = nullptr;
    const IPTC_DATA* iptc = nullptr;  // takes precedence over the IPTC in metadata
    QString comment;                  // embedded in the picture
    QString annotation;               // from the folder's comment file
    int fileIndex = -1, fileCount = 0;
    unsigned ratingAndLabel = 0;  // the rating in bits 0 to 7, the colour label in bits 8 to 15
    int catalogueId = -1;
    QString outputName;
    float zoom = 0;  // percent
    int dateStyle = templateDisplay;
    int longestValue = 0;  // in bytes of a file name: longer ones are shortened; 0 for no limit
    TemplateCache* cache = nullptr;
};

// The file's path is folder + name; either may hold the whole path.
void TemplateGetString(const QString& tmpl, QString& result, const QString& folder, const QString& name,
                       const TemplateData& data);
bool TemplateNeedReadInfo(const QString& tmpl);  // whether it uses the picture's info or metadata

QString TemplateGetToken(int id);
QMap<int, QString> TemplateGetIPTCList();  // dataset to token

enum TemplateMenuFlags : unsigned {
    menuWithoutFileIndex = 0x1,
    menuWithoutRating = 0x2,  // tag, rating, colour label and categories
    menuWithoutZoom = 0x4,
    menuWithoutCounter = 0x8,
    menuWithSavedImage = 0x10,
    menuWithOutputName = 0x8000,
    menuWithXmp = 0x10000,
};

// Lets the user choose a token and inserts it at the cursor of a QLineEdit or QTextEdit.
void TemplateMenu(const QPoint& screenPosition, QWidget* edit, unsigned flags);

// The labels under thumbnails are identified by number: 0 and 1 are the file name without and with extension,
// 2 is the creation date, 39 the EXIF modification date, 54 to 58 the templates in `custom`.
void TemplateGetStringFromIndex(int label, QString& result, const TemplateData& data,
                                const QVector<QString>& custom);
bool TemplateNeedInfo(unsigned label);
bool TemplateIsFilename(unsigned label);
QString TemplateGetFilename(unsigned label, const QString& name);
