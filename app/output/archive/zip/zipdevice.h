// The entry device of zip archives.
#pragma once

#include "app/output/archive/archivedevice.h"
#include "app/output/archive/zip/zipcipher.h"

namespace trovask {

class ZipImpl;

class ZipDevice : public ArchiveDevice {
public:
    explicit ZipDevice(ZipImpl* archive) : m_archive(archive) {}

    qint64 size() const override;  // the uncompressed size of the entry being read
    qint64 pos() const override;
    QString fileName() const override;

protected:
    bool openEntry(ArchiveImpl::Mode mode) override;
    bool closeEntry() override;
    qint64 readData(char* data, qint64 maxSize) override;
    qint64 writeData(const char* data, qint64 size) override;

private:
    bool openCurrentEntry(const QByteArray& password);
    bool beginNewEntry(const QByteArray& password);

    ZipImpl* const m_archive;
    qint64 m_total = 0;  // bytes written into the entry
    bool m_isZip64 = false;
    std::unique_ptr<EncryptedReader> m_reader;  // both are null unless the entry is encrypted
    std::unique_ptr<EncryptedWriter> m_writer;
};

}  // namespace trovask
