// Traditional zip encryption. Encrypted entries pass through minizip as raw data. minizip's own encryption is
// not used: Debian's build cannot decrypt, and writes entries that no password opens.
#pragma once

#include <QByteArray>

#include "app/output/archive/zip/zipio.h"

namespace trovask {

// Shared by reader and writer: the three keys, and the checksum and length of the plain data.
class EncryptedEntry {
public:
    EncryptedEntry(const EncryptedEntry&) = delete;
    EncryptedEntry& operator=(const EncryptedEntry&) = delete;

    quint32 crc() const { return m_crc; }
    qint64 length() const { return m_length; }

protected:
    static constexpr int headerSize = 12;  // random bytes, then the top byte of the checksum

    explicit EncryptedEntry(const QByteArray& password);

    void encipher(Bytef* data, size_t size);
    void decipher(Bytef* data, size_t size);
    void count(const char* plain, unsigned size);

    z_stream m_stream = {};
    Bytef m_piece[1 << 14];

private:
    Bytef keyByte() const;
    void updateKeys(Bytef plain);

    quint32 m_keys[3] = {0x12345678, 0x23456789, 0x34567890};
    quint32 m_crc = 0;
    qint64 m_length = 0;
};

class EncryptedWriter : public EncryptedEntry {
public:
    EncryptedWriter(zipFile zip, const QByteArray& password);
    ~EncryptedWriter();

    bool begin(quint32 crc);  // the checksum of all the data to be written
    bool write(const char* data, unsigned size);
    bool finish();  // closes the entry

private:
    bool deflateInput(int flush);
    bool writePiece(size_t size);

    const zipFile m_zip;
    quint32 m_announcedCrc = 0;
};

class EncryptedReader : public EncryptedEntry {
public:
    EncryptedReader(unzFile zip, const QByteArray& password);
    ~EncryptedReader();

    bool begin(const unz_file_info64& info);  // opens the entry; false for most wrong passwords
    int read(char* data, unsigned maxSize);   // 0 at the end, -1 for damaged data

private:
    int readStored(Bytef* data, unsigned maxSize);
    int inflateInto(char* data, unsigned maxSize);

    const unzFile m_zip;
    int m_method = 0;
};

}  // namespace trovask
