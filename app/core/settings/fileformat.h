// Classifies files by their extension alone.
#pragma once

#include <QHash>
#include <QString>

class QSettings;

enum FileKind : unsigned {
    KindPostScript = 0x1,  // and PDF
    KindHtml = 0x2,
    KindMng = 0x4,
    KindText = 0x8,
    KindMpeg = 0x20,
    KindQuickTime = 0x80,
    KindAvi = 0x100,
    KindVideo = 0x200,
    KindAudio = 0x400,
    KindFlash = 0x800,
    KindArchive = 0x1000,
    KindSvg = 0x2000,
    KindPicture = 0x8000,  // one that the library reads
    KindSlide = 0x10000,
    KindOpenDocument = 0x100000,
    KindOfficeXml = 0x200000,
    KindCorelDraw = 0x400000,
    KindCraft = 0x800000,
    KindKrita = 0x1000000,
    KindProgram = 0x2000000,
    KindShortcut = 0x4000000,

    KindMovies = 0x1E0,  // the picture loader skips these
};

class FileFormat {
public:
    FileFormat();  // needs the library's format table

    // The user's lists, group "Format".
    void load(QSettings& store);
    void save(QSettings& store) const;

    void add(const QString& extensions, unsigned kind);  // separated by spaces
    QString extension(const QString& path) const;        // in lower case
    unsigned format(const QString& path) const;          // 0 when unknown
    bool isFormat(const QString& path, unsigned kinds) const;
    QString extensionList(unsigned kinds) const;  // each followed by a space

private:
    QHash<QString, unsigned> m_kinds;
};
