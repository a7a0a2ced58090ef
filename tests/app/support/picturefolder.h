// A temporary folder of pictures. Each has a unique width that identifies it after conversion: "out/a.jpg=3".
#pragma once

#include <gtest/gtest.h>

#include <QDirIterator>
#include <QMap>
#include <QTemporaryDir>

#include "app/core/bridge/fileinfo.h"
#include "libtvk/api/formats.h"
#include "libtvk/formats/png/chunks.h"
#include "tests/app/support/contents.h"
#include "tests/formats/tifffile.h"
#include "tests/support/bytes.h"
#include "tests/support/picture.h"

// Writes an animated PNG with three frames; with isLastDamaged the last one has no data.
inline void addAnimation(const QString& path, int width, bool isLastDamaged)
{
    const int count = 3;
    PngBytes file = pngNewFile();
    const auto add = [&](const char(&type)[5], const std::string& data) {
        pngAddChunk(&file, be32Of(type), data.data(), data.size());
    };
    const std::string size = be32(uint32_t(width)) + be32(1);
    add("IHDR", size + bytes({8, 0, 0, 0, 0}));
    add("acTL", be32(uint32_t(count)) + be32(0));
    uint32_t sequence = 0;
    for (int i = 0; i < count; ++i) {
        const std::string row =
            qCompress(QByteArray(1, '\0') + QByteArray(width, char(50 * i))).mid(4).toStdString();
        add("fcTL", be32(sequence++) + size + be32(0) + be32(0) + std::string(6, '\0'));
        const std::string data = i == count - 1 && isLastDamaged ? std::string() : row;
        if (i == 0)
            add("IDAT", data);
        else
            add("fdAT", be32(sequence++) + data);
    }
    add("IEND", {});
    writeFile(path, std::string(file.begin(), file.end()));
}

inline void addRawFile(const QString& path, uint32_t width)
{
    writeFile(path, file({width, 1}, Bytes(width, 'x'),
                         {{TiffNewSubfileType, Long, {1}}, {TiffSubDirectories, Long, {8}}}));
}

class PictureFolder {
public:
    PictureFolder() = default;
    // A folder on another disk, which is not removed.
    explicit PictureFolder(const QString& path) : m_path(path) { QDir().mkpath(path); }

    QString path(const QString& name = {}) const { return name.isEmpty() ? m_path : m_path + '/' + name; }

    // "a.png=3" adds a picture 3 pixels wide, in the format of its extension. The suffix "(3)" makes a file
    // of three frames, "(!)" one whose last frame is damaged, "(raw)" a camera raw file with a preview.
    void add(const QString& picture) const
    {
        const QString name = picture.section('=', 0, 0);
        const int width = picture.section('=', 1).section('(', 0, 0).toInt();
        QDir().mkpath(QFileInfo(path(name)).path());
        if (picture.endsWith("(raw)"))
            return addRawFile(path(name), uint32_t(width));
        if (picture.endsWith(')'))
            return addAnimation(path(name), width, picture.endsWith("(!)"));
        Picture bitmap;
        paint(&bitmap, tvkTypeRgb, width, 2);
        TVK_SAVE_PARAMS params;
        tvkDefaultSaveParams(&params);
        const QByteArray suffix = QFileInfo(name).suffix().toLower().toLatin1();
        params.Format = int16_t(tvkFormatGetIndex(suffix == "png" || suffix == "avif" ? suffix : "jpeg"));
        ASSERT_EQ(tvkSave(QFile::encodeName(path(name)), &bitmap, &params), tvkOk);
    }

    // All files by their names, hidden ones too.
    QMap<QString, QByteArray> contents() const
    {
        QMap<QString, QByteArray> files;
        QDirIterator file(path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (file.hasNext()) {
            QFile content(file.next());
            content.open(QIODevice::ReadOnly);
            files[QDir(path()).relativeFilePath(file.filePath())] = content.readAll();
        }
        return files;
    }

    // Lists the files as "name=width". A file with several frames also shows their count: "a.png=3*2".
    std::string pictures() const
    {
        QStringList found;
        for (const QString& name : contents().keys()) {
            TvkFileInfo info;
            tvkFileInformation(QFile::encodeName(path(name)), -1, 0, &info);
            found += name + '=' + QString::number(info.Width);
            if (info.NumberOfImages > 1)
                found.last() += '*' + QString::number(info.NumberOfImages);
        }
        return found.join(' ').toStdString();
    }

private:
    QTemporaryDir m_folder;
    QString m_path = m_folder.path();
};
