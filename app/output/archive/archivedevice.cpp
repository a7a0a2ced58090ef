/*
 * Maps Qt's open modes to those of an archive entry, and adds reading and writing by character.
 * Subclasses open and close the entry itself. A device works in one direction at a time.
 */
#include "app/output/archive/archivedevice.h"

namespace trovask {

bool ArchiveDevice::open(OpenMode flags)
{
    if (flags & (Text | Unbuffered) || !(flags & (ReadWrite | Append)))
        return false;
    // Reading takes precedence, so ReadWrite opens the entry for reading only.
    const bool reads = flags & ReadOnly;
    // Opening again in the same direction keeps the entry and its position.
    if (isOpen() && isReadable() == reads)
        return true;
    close();
    const ArchiveImpl::Mode writeMode = flags & Truncate ? ArchiveImpl::CREATE : ArchiveImpl::ADD;
    // Qt must not read ahead: pos() and readLine() go to the entry itself.
    return openEntry(reads ? ArchiveImpl::DECOMPRESS : writeMode) &&
           QIODevice::open((reads ? ReadOnly : WriteOnly) | Unbuffered);
}

void ArchiveDevice::close()
{
    if (!isOpen())
        return;
    m_wasIntact = closeEntry();
    QIODevice::close();
}

qint64 ArchiveDevice::readLine(char* data, qint64 maxSize)
{
    qint64 size = 0;
    for (int character; size < maxSize && (character = getChar()) != -1;) {
        data[size++] = char(character);
        if (character == '\n')
            break;
    }
    // With a maxSize of 4, "abc" gets its zero but "abcd" does not.
    if (size < maxSize)
        data[size] = '\0';
    return size;
}

int ArchiveDevice::getChar()
{
    char character;
    // The sign is kept: 0x80 becomes -128, and 0xFF becomes -1 like the end.
    return read(&character, 1) == 1 ? static_cast<signed char>(character) : -1;
}

int ArchiveDevice::putChar(int character)
{
    return QIODevice::putChar(char(character)) ? character : -1;
}

}  // namespace trovask
