#include "app/output/archive/zip/zipcipher.h"

#include <QRandomGenerator>

#include "app/output/archive/zip/zipentry.h"

namespace trovask {

namespace {

quint32 crcStep(quint32 crc, Bytef byte)
{
    static const z_crc_t* const table = get_crc_table();
    return table[(crc ^ byte) & 0xff] ^ crc >> 8;
}

}  // namespace

EncryptedEntry::EncryptedEntry(const QByteArray& password)
{
    for (const char byte : password)
        updateKeys(Bytef(byte));
}

void EncryptedEntry::updateKeys(Bytef plain)
{
    m_keys[0] = crcStep(m_keys[0], plain);
    m_keys[1] = (m_keys[1] + (m_keys[0] & 0xff)) * 134775813 + 1;
    m_keys[2] = crcStep(m_keys[2], Bytef(m_keys[1] >> 24));
}

Bytef EncryptedEntry::keyByte() const
{
    const quint32 key = (m_keys[2] & 0xffff) | 2;
    return Bytef(key * (key ^ 1) >> 8);
}

void EncryptedEntry::encipher(Bytef* data, size_t size)
{
    for (size_t i = 0; i < size; ++i)
        updateKeys(std::exchange(data[i], data[i] ^ keyByte()));
}

void EncryptedEntry::decipher(Bytef* data, size_t size)
{
    for (size_t i = 0; i < size; ++i)
        updateKeys(data[i] ^= keyByte());
}

void EncryptedEntry::count(const char* plain, unsigned size)
{
    m_crc = quint32(crc32(m_crc, reinterpret_cast<const Bytef*>(plain), size));
    m_length += size;
}

EncryptedWriter::EncryptedWriter(zipFile zip, const QByteArray& password)
    : EncryptedEntry(password), m_zip(zip)
{
}

EncryptedWriter::~EncryptedWriter()
{
    deflateEnd(&m_stream);
}

bool EncryptedWriter::begin(quint32 crc)
{
    m_announcedCrc = crc;
    std::generate_n(m_piece, headerSize, [] { return Bytef(QRandomGenerator::system()->generate()); });
    m_piece[headerSize - 1] = Bytef(crc >> 24);
    return writePiece(headerSize) && deflateInit2(&m_stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, -MAX_WBITS,
                                                  zipMemoryLevel, Z_DEFAULT_STRATEGY) == Z_OK;
}

bool EncryptedWriter::writePiece(size_t size)
{
    encipher(m_piece, size);
    return zipWriteInFileInZip(m_zip, m_piece, unsigned(size)) == ZIP_OK;
}

bool EncryptedWriter::deflateInput(int flush)
{
    do {
        m_stream.next_out = m_piece;
        m_stream.avail_out = sizeof m_piece;
        if (deflate(&m_stream, flush) == Z_STREAM_ERROR || !writePiece(sizeof m_piece - m_stream.avail_out))
            return false;
    } while (m_stream.avail_out == 0);
    return true;
}

bool EncryptedWriter::write(const char* data, unsigned size)
{
    count(data, size);
    m_stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data));
    m_stream.avail_in = size;
    return deflateInput(Z_NO_FLUSH);
}

bool EncryptedWriter::finish()
{
    return deflateInput(Z_FINISH) && zipCloseFileInZipRaw64(m_zip, ZPOS64_T(length()), crc()) == ZIP_OK &&
           crc() == m_announcedCrc;
}

EncryptedReader::EncryptedReader(unzFile zip, const QByteArray& password)
    : EncryptedEntry(password), m_zip(zip)
{
}

EncryptedReader::~EncryptedReader()
{
    inflateEnd(&m_stream);
}

bool EncryptedReader::begin(const unz_file_info64& info)
{
    const int raw = 1;
    // The check byte comes from the time if the writer did not know the checksum in advance.
    const Bytef check = Bytef(info.flag & zipDescriptorFlag ? info.dosDate >> 8 : info.crc >> 24);
    return unzOpenCurrentFile2(m_zip, &m_method, nullptr, raw) == UNZ_OK &&
           readStored(m_piece, headerSize) == headerSize && m_piece[headerSize - 1] == check &&
           inflateInit2(&m_stream, -MAX_WBITS) == Z_OK;
}

int EncryptedReader::readStored(Bytef* data, unsigned maxSize)
{
    const int size = qMax(-1, unzReadCurrentFile(m_zip, data, maxSize));
    decipher(data, size_t(qMax(0, size)));
    return size;
}

int EncryptedReader::inflateInto(char* data, unsigned maxSize)
{
    m_stream.next_out = reinterpret_cast<Bytef*>(data);
    m_stream.avail_out = maxSize;
    for (int result = Z_OK; m_stream.avail_out > 0 && result != Z_STREAM_END;) {
        if (m_stream.avail_in == 0) {
            m_stream.next_in = m_piece;
            m_stream.avail_in = uInt(qMax(0, readStored(m_piece, sizeof m_piece)));
        }
        result = inflate(&m_stream, Z_NO_FLUSH);
        if (result != Z_OK && result != Z_STREAM_END)
            return -1;
    }
    return int(maxSize - m_stream.avail_out);
}

int EncryptedReader::read(char* data, unsigned maxSize)
{
    const int size = m_method == Z_DEFLATED ? inflateInto(data, maxSize)
                                            : readStored(reinterpret_cast<Bytef*>(data), maxSize);
    count(data, unsigned(qMax(0, size)));
    return size;
}

}  // namespace trovask
