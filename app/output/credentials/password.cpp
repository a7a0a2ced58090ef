#include "app/output/credentials/password.h"

#include <unistd.h>

#include <QFileInfo>
#include <QRandomGenerator>
#include <QSettings>
#include <QTemporaryFile>

#include "app/core/settings/generalsettings.h"
#include "app/core/singleton.h"
#include "app/output/credentials/base32.h"

namespace {

const int keySize = 16, blockSize = 16;

QByteArray randomKey()
{
    quint32 words[keySize / 4];
    QRandomGenerator::system()->fillRange(words);
    return QByteArray(reinterpret_cast<const char*>(words), keySize);
}

// The file is private from the start and is renamed into place only when complete. If two instances start at
// once, the first wins.
void createKeyFile(const QString& path, const QByteArray& key)
{
    QTemporaryFile file(path);
    if (file.open() && file.write(key) == key.size() && file.flush() && fsync(file.handle()) == 0 &&
        file.rename(path))
        file.setAutoRemove(false);
}

QByteArray credentialKey()
{
    static const QByteArray newKey = randomKey();
    const QString settings = MySingleton<GeneralSettings>::instance().store().fileName();
    if (settings.isEmpty())
        return newKey;

    QFile file(QFileInfo(settings).path() + "/ravinex.key");
    if (file.exists() && file.size() != keySize)
        file.remove();
    if (!file.exists())
        createKeyFile(file.fileName(), newKey);
    const QByteArray key = file.open(QIODevice::ReadOnly) ? file.read(keySize) : QByteArray();
    return key.size() == keySize ? key : newKey;
}

}  // namespace

CRijndael credentialCipher()
{
    CRijndael cipher;
    cipher.MakeKey(credentialKey().constData(), CRijndael::sm_chain0, keySize, blockSize);
    return cipher;
}

// The last block is padded with spaces. If the text itself ends in a space or a zero byte, a zero byte
// separates it from the padding.
QString encodePassword(CRijndael& cipher, const QString& plain)
{
    QByteArray bytes = plain.toUtf8();
    if (bytes.endsWith(' ') || bytes.endsWith('\0'))
        bytes += '\0';
    bytes.append((blockSize - bytes.size() % blockSize) % blockSize, ' ');
    char* const data = bytes.data();
    cipher.Encrypt(data, data, size_t(bytes.size()));

    QByteArray text(bytes.size() * 2 + 8, '\0');
    const int64_t length =
        base32_encode(text.data(), size_t(text.size()), reinterpret_cast<uchar*>(data), size_t(bytes.size()));
    return QString::fromLatin1(text.constData(), int(length));
}

QString decodePassword(CRijndael& cipher, const QString& stored)
{
    const QByteArray text = stored.toLatin1();
    QByteArray bytes(text.size() + 5, '\0');
    char* const data = bytes.data();
    const int64_t length =
        base32_decode(reinterpret_cast<uchar*>(data), size_t(bytes.size()), text.data(), size_t(text.size()));
    if (length < blockSize)
        return {};
    cipher.Decrypt(data, data, size_t(length));
    bytes.truncate(int(length - length % blockSize));

    while (bytes.endsWith(' '))
        bytes.chop(1);
    if (bytes.endsWith('\0'))
        bytes.chop(1);
    const QString plain = QString::fromUtf8(bytes.constData(), bytes.size());
    return plain.toUtf8() == bytes ? plain : QString();
}
