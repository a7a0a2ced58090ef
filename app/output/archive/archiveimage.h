// The working copy ("image") of an open archive. The real file or device is written only by flushBuffer.
#pragma once

#include <QBuffer>
#include <functional>
#include <memory>

class SafeWrite;

namespace trovask {

class ArchiveImage {
public:
    // Receives a closed, empty device and must leave it closed. The old image stays readable meanwhile.
    typedef std::function<bool(QIODevice* newImage)> Writer;

    virtual ~ArchiveImage() = default;

    virtual QIODevice* device() = 0;  // may change after makeWritable or rewrite
    virtual bool makeWritable() = 0;
    virtual bool rewrite(const Writer& write) = 0;  // a failure leaves the image unchanged
    virtual bool truncate(qint64 size) = 0;
    virtual bool flushBuffer(bool toDisk) = 0;
};

// The image of a caller's device, held entirely in memory.
class IOCompressorImpl : public ArchiveImage {
public:
    explicit IOCompressorImpl(QIODevice* device);

    QIODevice* device() override { return &m_buffer; }
    bool makeWritable() override { return true; }
    bool rewrite(const Writer& write) override;
    bool truncate(qint64 size) override;
    bool flushBuffer(bool toDisk) override;

private:
    QIODevice* const m_device;
    QBuffer m_buffer;
};

// The image of a file: read in place, modified in a temporary copy next to it. A new archive does not
// overwrite a file that has appeared under its name in the meantime.
class FileImage : public ArchiveImage {
public:
    explicit FileImage(const QString& path);
    ~FileImage() override;

    QIODevice* device() override;
    bool makeWritable() override;
    bool rewrite(const Writer& write) override;
    bool truncate(qint64 size) override;
    bool flushBuffer(bool toDisk) override;

private:
    class CheckedFile;

    const QString m_path;
    const bool m_isNew;
    std::unique_ptr<SafeWrite> m_copy;  // null until the first change
    std::unique_ptr<CheckedFile> m_file;
};

}  // namespace trovask
