// The bytes that an open archive works on. The real file or device is written only by flushBuffer.
#pragma once

#include <QBuffer>
#include <functional>
#include <memory>

class SafeWrite;

namespace trovask {

class ArchiveImage {
public:
    // Gets a closed, empty device and leaves it closed. The old image can still be read meanwhile.
    typedef std::function<bool(QIODevice* newImage)> Writer;

    virtual ~ArchiveImage() = default;

    virtual QIODevice* device() = 0;  // another one after makeWritable or rewrite
    virtual bool makeWritable() = 0;
    virtual bool rewrite(const Writer& write) = 0;  // after a failure the image is as it was
    virtual bool truncate(qint64 size) = 0;
    virtual bool flushBuffer(bool toDisk) = 0;
};

// Of a caller's device: all of it is held in memory.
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

// Of a file: it is read where it lies, and changed in a copy beside it. A new archive does not replace
// a file that has taken its name meanwhile.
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
