// A compact copy of a picture's TVK_FILEINFO, small enough for lists of 100,000 files. Keeps the metadata
// that columns, searches and templates need, and drops the bulk: thumbnails, maker notes and colour profiles.
#pragma once

#include <QByteArray>
#include <QString>

#include "libtvk/api/fileinfo.h"

class PictureFacts {
public:
    explicit PictureFacts(const TVK_FILEINFO& info);

    bool hasXmp() const { return !m_packedXmp.isEmpty(); }
    QByteArray xmp() const { return qUncompress(m_packedXmp); }

    // Calls isWanted(dataset, text) for each IPTC text until it returns true.
    template <class Function>
    bool anyIptcText(const Function& isWanted) const
    {
        for (const QChar* at = m_iptcTexts.begin(); at < m_iptcTexts.end(); at += 2 + at[1].unicode())
            if (isWanted(int(at[0].unicode()), QStringView(at + 2, at[1].unicode())))
                return true;
        return false;
    }

    int width, height;
    int16_t format, xdpi, ydpi;
    int16_t bitsPerComponent, componentsPerPixel;
    unsigned flags;  // tvkPictureFlags
    QByteArray description, comment;
    QByteArray exif, iptc;  // data of metadata entries, empty for none

private:
    QByteArray m_packedXmp;
    // The IPTC texts as a sequence of (dataset, length, text). Decoded once, because every keystroke in the
    // filter box searches all of them.
    QString m_iptcTexts;
};

// Presents PictureFacts as a TVK_FILEINFO. The data is not copied, so the facts must outlive this object.
class PictureRecord {
public:
    explicit PictureRecord(const PictureFacts& facts);
    PictureRecord(const PictureRecord&) = delete;
    PictureRecord& operator=(const PictureRecord&) = delete;

    const TVK_FILEINFO& info() const { return m_info; }
    const _tvk_metadatentry* metadata() const { return m_info.Metadata; }

private:
    void add(int type, const QByteArray& data);

    QByteArray m_xmp;
    _tvk_metadatentry m_entries[3] = {};
    int m_count = 0;
    TVK_FILEINFO m_info = {};
};
