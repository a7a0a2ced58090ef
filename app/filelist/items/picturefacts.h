// What the library told of a picture, in as little memory as a list of a hundred thousand files needs. Of the
// metadata those parts stay that columns, searches and templates ask for; thumbnails, maker notes and colour
// profiles, which are most of it, go.
#pragma once

#include <QByteArray>
#include <QString>

#include "libtvk/api/fileinfo.h"

class PictureFacts {
public:
    explicit PictureFacts(const TVK_FILEINFO& info);

    bool hasXmp() const { return !m_packedXmp.isEmpty(); }
    QByteArray xmp() const { return qUncompress(m_packedXmp); }

    // Hands each IPTC text to the function with its dataset, until that returns true.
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
    // Decoded once, for every key in the filter box searches all of them: dataset, length and text of each.
    QString m_iptcTexts;
};

// The facts as a record of the library, for functions that take one. It borrows: the facts must outlive it.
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
