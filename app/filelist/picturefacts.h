// What the library told of a picture, in as little memory as a list of a hundred thousand files needs. Of the
// metadata those parts stay that columns, searches and templates ask for; thumbnails, maker notes and colour
// profiles, which are most of it, go.
#pragma once

#include <QByteArray>

#include "../../libtvk/tvk.h"

class PictureFacts {
public:
    explicit PictureFacts(const TVK_FILEINFO& info);

    bool hasXmp() const { return !m_packedXmp.isEmpty(); }
    QByteArray xmp() const { return qUncompress(m_packedXmp); }

    int width, height;
    int16_t format, xdpi, ydpi;
    int16_t bitsPerComponent, componentsPerPixel;
    unsigned flags;  // tvkPictureFlags
    QByteArray description, comment;
    QByteArray exif, iptc;  // data of metadata entries, empty for none

private:
    QByteArray m_packedXmp;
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
