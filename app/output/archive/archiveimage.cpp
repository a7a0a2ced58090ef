#include "app/output/archive/archiveimage.h"

#include <QFile>

#include "app/core/files/safewrite.h"
#include "app/output/archive/archivesupport.h"
#include "app/output/trace.h"
#include "libtvk/api/result.h"

namespace trovask {

IOCompressorImpl::IOCompressorImpl(QIODevice* device) : m_device(device)
{
    if (device->open(QIODevice::ReadOnly))
        m_buffer.setData(device->readAll());
    device->close();
}

bool IOCompressorImpl::rewrite(const Writer& write)
{
    QBuffer newImage;
    if (!write(&newImage))
        return false;
    m_buffer.setData(newImage.data());
    return true;
}

bool IOCompressorImpl::truncate(qint64 size)
{
    m_buffer.buffer().truncate(int(size));
    return true;
}

bool IOCompressorImpl::flushBuffer(bool)
{
    const QByteArray& data = m_buffer.data();
    qCDebug(outputTrace, "Size of data: %d", data.size());
    const bool isWritten =
        m_device->open(QIODevice::WriteOnly | QIODevice::Truncate) && m_device->write(data) == data.size();
    return closeDevice(m_device) && isWritten;
}

// Records failed writes: minizip does not report all of them, e.g. one in the last chunk of an entry.
class FileImage::CheckedFile : public QFile {
public:
    using QFile::QFile;

    bool hasFailed() const { return m_hasFailed; }

    void close() override
    {
        m_hasFailed |= isWritable() && !flush();
        QFile::close();
    }

protected:
    qint64 writeData(const char* data, qint64 size) override
    {
        const qint64 written = QFile::writeData(data, size);
        m_hasFailed |= written != size;
        return written;
    }

private:
    bool m_hasFailed = false;
};

FileImage::FileImage(const QString& path)
    : m_path(path), m_isNew(!QFile::exists(path)), m_file(std::make_unique<CheckedFile>(path))
{
}

FileImage::~FileImage() = default;

QIODevice* FileImage::device()
{
    return m_file.get();
}

bool FileImage::makeWritable()
{
    return m_copy || rewrite([this](QIODevice* copy) {
               if (!m_file->exists())
                   return true;
               QByteArray buffer(1 << 20, Qt::Uninitialized);
               const bool isCopied = m_file->open(QIODevice::ReadOnly) && copy->open(QIODevice::WriteOnly) &&
                                     copyData(m_file.get(), copy, buffer) == m_file->size();
               m_file->close();
               copy->close();
               return isCopied;
           });
}

bool FileImage::rewrite(const Writer& write)
{
    auto copy = std::make_unique<SafeWrite>();
    if (m_file->hasFailed() || !copy->begin(m_path))
        return false;
    auto file = std::make_unique<CheckedFile>(copy->path());
    if (!file->open(QIODevice::WriteOnly))
        return false;
    file->close();
    if (!write(file.get()) || file->hasFailed())
        return false;
    m_file = std::move(file);
    m_copy = std::move(copy);
    return true;
}

bool FileImage::truncate(qint64 size)
{
    return m_file->resize(size);
}

bool FileImage::flushBuffer(bool toDisk)
{
    const SafeWrite::IfExists ifExists = m_isNew ? SafeWrite::Keep : SafeWrite::Replace;
    return m_copy && !m_file->hasFailed() && m_copy->commit(ifExists, toDisk) == tvkOk;
}

}  // namespace trovask
