// The cipher, and passwords in the settings.
#include "app/output/credentials/password.h"
#include "app/output/mail/smtpsettings.h"
#include "tests/app/output/output.h"

namespace {

TEST(Rijndael, AgreesWithThePublishedVectors)
{
    const char key[] = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f";
    const char plain[] = "00112233445566778899aabbccddeeff";
    const char modeKey[] = "2b7e151628aed2a6abf7158809cf4f3c";
    const char modePlain[] = "6bc1bee22e409f96e93d7e117393172aae2d8a571e03ac9c9eb76fac45af8e51";
    const char widePlain[] = "3243f6a8885a308d313198a2e03707344a4093822299f31d0082efa98ec4e6c8";
    const struct {
        const char *key, *plain, *cipher;
        int keyLength, blockLength = 16, mode = CRijndael::ECB;
    } cases[] = {
        {key, plain, "69c4e0d86a7b0430d8cdb78070b4c55a", 16},  // FIPS-197
        {key, plain, "dda97ca4864cdfe06eaf70a0ec0d7191", 24},
        {key, plain, "8ea2b7ca516745bfeafc49904b496089", 32},
        {modeKey, modePlain, "7649abac8119b246cee98e9b12e9197d5086cb9b507219ee95db113a917678b2", 16, 16,
         CRijndael::CBC},  // SP 800-38A
        {modeKey, modePlain, "3b3fd92eb72dad20333449f8e83cfb4ac8a64537a0b3a93fcde3cdad9f1ce58b", 16, 16,
         CRijndael::CFB},
        {modeKey, widePlain, "b24d275489e82bb8f7375e0d5fcdb1f481757c538b65148a", 16, 24},
        {modeKey, widePlain, "7d15479076b69a46ffb3b3beae97ad8313f622f67fedb487de9f06b9ed9c8f19", 16, 32},
    };
    for (const auto& c : cases) {
        const QByteArray expected = QByteArray::fromHex(c.cipher);
        const QByteArray original = QByteArray::fromHex(c.plain).left(expected.size());
        CRijndael forward;
        forward.MakeKey(QByteArray::fromHex(c.key), QByteArray::fromHex(key), c.keyLength, c.blockLength);
        CRijndael backward = forward;
        QByteArray data = original;
        char* const bytes = data.data();
        forward.Encrypt(bytes, bytes, size_t(data.size()), c.mode);
        EXPECT_STREQ(data.toHex(), c.cipher);
        backward.Decrypt(bytes, bytes, size_t(data.size()), c.mode);
        EXPECT_TRUE(data == original) << c.cipher;
    }
}

TEST(Passwords, ComeBackWhole)
{
    CRijndael cipher = credentialCipher();
    const QPair<QString, int> cases[] = {
        {"", 8},        {"sixteen-letters!", 26}, {" two words ", 26}, {"fifteen letters ", 52},
        {"пароль", 26}, {QString(400, 'x'), 640},
    };
    for (const auto& [password, storedLength] : cases) {
        const QString stored = encodePassword(cipher, password);
        EXPECT_EQ(stored.size(), storedLength);
        EXPECT_EQ(decodePassword(cipher, stored), password);
        EXPECT_EQ(decodePassword(cipher, stored.toLower()), password);
        EXPECT_EQ(decodePassword(cipher, stored + '!'), "");
    }
}

// Users' stored passwords depend on every step.
TEST(Passwords, KeepTheirStoredForm)
{
    CRijndael cipher, other;
    cipher.MakeKey("0123456789abcdef", CRijndael::sm_chain0, 16, 16);
    other.MakeKey("0123456789abcdeF", CRijndael::sm_chain0, 16, 16);
    const QString stored = "8JWEC39U7F3G6VHEEDHSXG4DWD";
    EXPECT_EQ(encodePassword(cipher, "secret"), stored);
    EXPECT_EQ(decodePassword(other, stored), "");
}

TEST_F(Output, PasswordsAreStoredUnderAPrivateKey)
{
    SmtpSettings account, loaded;
    account.password = "swordfish";
    account.proxyPassword = "swordfish 2";
    account.save("SMTP");
    loaded.load("SMTP");
    EXPECT_EQ(loaded.password + loaded.proxyPassword, "swordfishswordfish 2");

    QSettings& store = MySingleton<GeneralSettings>::instance().store();
    store.sync();
    QFile settings(store.fileName());
    ASSERT_TRUE(settings.open(QIODevice::ReadOnly));
    EXPECT_FALSE(settings.readAll().contains("swordfish"));
    const QFileInfo key(QFileInfo(settings).path() + "/ravinex.key");
    EXPECT_EQ(key.size(), 16);
    EXPECT_FALSE(key.permissions() & (QFile::ReadGroup | QFile::ReadOther));
}

}  // namespace
