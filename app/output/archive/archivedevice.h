// One entry of an archive as a Qt device: the current entry for reading, a new one for writing.
#pragma once

#include <QIODevice>

#include "app/output/archive/archiveimpl.h"

namespace trovask {

class ArchiveDevice : public QIODevice {
public:
    // Describe the entry that the next open() for writing creates. The time defaults to now. An encrypted
    // entry needs its whole source in advance, as an open device.
    void setAddFileName(const QString& name) { m_addFileName = name; }
    void setAddFileTime(const QDateTime& time) { m_addFileTime = time; }
    void setAddFileIODevice(QIODevice* source) { m_addFileIODevice = source; }

    bool open(OpenMode flags) override;  // Text and Unbuffered are rejected
    void close() override;
    bool atEnd() const override { return true; }
    bool wasIntact() const { return m_wasIntact; }  // the last entry that was closed passed its checks
    virtual QString fileName() const = 0;

    // A line ends after a line feed or at a 0xFF byte. It is zero-terminated if there is room.
    qint64 readLine(char* data, qint64 maxSize);
    int getChar();  // the byte as a signed value, so -1 means 0xFF or the end
    int putChar(int character);

protected:
    virtual bool openEntry(ArchiveImpl::Mode mode) = 0;
    virtual bool closeEntry() = 0;

    QString m_addFileName;
    QDateTime m_addFileTime;
    QIODevice* m_addFileIODevice = nullptr;

private:
    bool m_wasIntact = true;
};

}  // namespace trovask
