// The requests to the two photo services, byte by byte.
#include <QCryptographicHash>
#include <QSslConfiguration>

#include "app/output/photoservices/dlgflickr.h"
#include "app/output/photoservices/dlgflickrsettings.h"
#include "app/output/photoservices/dlgpicasa.h"
#include "tests/app/output/output.h"
#include "tests/app/support/certificate.h"
#include "tests/app/support/photoserver.h"
#include "tests/app/support/widgets.h"

namespace {

QByteArray md5(const QByteArray& text)
{
    return QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex();
}

class PhotoServices : public Output {
protected:
    Delivery uploadToAlbum(const QString& album) const
    {
        return DlgPicasa({"ann@example.org", "a+b &ü"}, &window).upload(files, album);
    }

    PhotoServer server;
    const QStringList files = add({"é \"\n.png=3", "b.jpg=5"});
};

TEST_F(PhotoServices, AnAlbumIsMadeOnlyWhenItIsMissing)
{
    EXPECT_EQ(uploadToAlbum("rome").state, Delivery::Delivered);
    const auto& requests = server.requests;
    ASSERT_EQ(requests.size(), 5);
    EXPECT_STREQ(requests[0].body,
                 "accountType=HOSTED_OR_GOOGLE&service=lh2&Email=ann%40example.org&Passwd=a%2Bb%20%26%C3%BC&"
                 "source=Pexolt-Ravinex-1.10");
    EXPECT_STREQ(requests[1].headers["Authorization"], "GoogleLogin auth=to=ken");
    EXPECT_STREQ(
        requests[2].body,
        "<entry xmlns=\"http://www.w3.org/2005/Atom\" xmlns:media=\"http://search.yahoo.com/mrss/\" "
        "xmlns:gphoto=\"http://schemas.google.com/photos/2007\">\n <category "
        "scheme=\"http://schemas.google.com/g/2005#kind\" "
        "term=\"http://schemas.google.com/photos/2007#album\"/>\n <title type=\"text\">rome</title>\n"
        "</entry>\n");
    EXPECT_STREQ(requests[3].line, "POST /album/rome");
    EXPECT_STREQ(requests[3].headers["Content-Type"], "image/png");
    EXPECT_TRUE(server.folder.contents() == folder.contents());

    for (const auto& [album, path] : {std::pair("Rome", "/album/Rome"), {"", "/default/albumid/default"}}) {
        PhotoServer other;
        uploadToAlbum(album);
        ASSERT_EQ(other.requests.size(), 4);
        EXPECT_TRUE(other.requests[2].line.endsWith(path));
        EXPECT_EQ(DlgPicasa({"ann", ""}, &window).albumList().join(' '), "Rome Oslo");
    }
}

TEST_F(PhotoServices, OnlyTheExpectedReplyOfTheAlbumServiceIsASuccess)
{
    const QByteArray elsewhere = server.host();
    const struct {
        int request;
        QByteArray reply;
    } cases[] = {
        {0, PhotoServer::reply("SID=1\n")},
        {0, PhotoServer::reply("Auth=a\rX-Added: b\n")},
        {1, PhotoServer::reply("<html/>")},
        {1, PhotoServer::reply("<feed><entry><title>Rome</title><link href='" + elsewhere +
                               "'/></entry></feed>")},
        {1, PhotoServer::reply("<feed>" + QByteArray("<a>").repeated(300000) +
                               QByteArray("</a>").repeated(300000) + "</feed>")},
        {1, PhotoServer::reply("<!DOCTYPE feed [<!ENTITY a '" + QByteArray("<a>").repeated(300000) +
                               QByteArray("</a>").repeated(300000) + "'>]><feed>&a;</feed>")},
        {1, PhotoServer::reply("<feed>" + QByteArray(17 << 20, ' ') + "</feed>")},
        {2, PhotoServer::reply("<entry/>", "307 Moved\r\nLocation: " + elsewhere)},
        {3, PhotoServer::reply("Please sign in")},
    };
    QStringList reasons;
    for (const auto& c : cases) {
        PhotoServer failing;
        failing.otherReplies[c.request] = c.reply;
        reasons += uploadToAlbum("Rome").reason;
        EXPECT_FALSE(reasons.last().isEmpty()) << c.reply.left(200).constData();
        EXPECT_EQ(failing.requests.size(), c.request + 1);
    }
    EXPECT_EQ(reasons.first(), "An error occurred, please check your login data!");
    EXPECT_EQ(reasons.last(), "An error occurred in uploading process!");
    EXPECT_TRUE(server.requests.isEmpty());
}

TEST_F(PhotoServices, AreNotReachedInTheClear)
{
    SettingsHelper("Picasa").setValue("albumHost", "http://example.org");
    EXPECT_FALSE(PicasaService::load().isSet());
    SettingsHelper("Picasa").setValue("albumHost", "example.org:8443");
    EXPECT_EQ(PicasaService::load().albums.toString(), "https://example.org:8443/data/feed/api/user/default");
}

TEST_F(PhotoServices, UseHttpsOnlyWithAGoodCertificate)
{
    const CertificateFolder trusted, unknown;
    const QSslConfiguration usual = QSslConfiguration::defaultConfiguration();
    QSslConfiguration trusting = usual;
    trusting.setCaCertificates(QSslCertificate::fromPath(trusted.path("cert.pem")));
    QSslConfiguration::setDefaultConfiguration(trusting);
    const struct {
        QString certificates;
        const char* name;
        bool isGood;
    } cases[] = {
        {trusted.path(), "127.0.0.1", true},
        {trusted.path(), "localhost", false},
        {unknown.path(), "127.0.0.1", false},
    };
    for (const auto& c : cases) {
        for (const bool isAlbum : {true, false}) {
            PhotoServer secure(c.certificates, c.name);
            const Delivery delivery =
                isAlbum ? uploadToAlbum("Rome") : DlgFlickr("t1", &window).upload(files);
            EXPECT_EQ(delivery.state, c.isGood ? Delivery::Delivered : Delivery::Failed);
            EXPECT_TRUE(c.isGood ? secure.folder.contents() == folder.contents() : secure.requests.isEmpty());
        }
    }
    QSslConfiguration::setDefaultConfiguration(usual);
}

TEST_F(PhotoServices, SharedPicturesGoInASignedForm)
{
    EXPECT_EQ(DlgFlickr("t1", &window).upload(files).state, Delivery::Delivered);
    ASSERT_EQ(server.requests.size(), 2);
    const QByteArray type = server.requests[0].headers["Content-Type"];
    EXPECT_TRUE(type.startsWith("multipart/form-data; boundary=-----="));
    const QByteArray part = "--" + type.right(40) + "\r\nContent-Disposition: form-data; name=";
    EXPECT_EQ(server.requests[0].body.toStdString(),
              (part + "\"api_key\"\r\n\r\nkey\r\n" + part + "\"auth_token\"\r\n\r\nt1\r\n" + part +
               "\"api_sig\"\r\n\r\n" + md5("secretapi_keykeyauth_tokent1") + "\r\n" + part +
               "\"photo\"; filename=\"%C3%A9 %22%0A.png\"\r\nContent-Type: image/png\r\n\r\n" +
               folder.contents()["é \"\n.png"] + "\r\n--" + type.right(40) + "--\r\n")
                  .toStdString());
}

TEST_F(PhotoServices, OnlyTheExpectedReplyOfTheSharingServiceIsASuccess)
{
    const QPair<QByteArray, QString> cases[] = {
        {"<rsp stat='fail'><err code='98' msg='Bad token'/></rsp>", "Bad token"},
        {"<rsp stat='fail'><photoid>1</photoid></rsp>", "An error has occured!!"},
        {"<rsp stat='ok'/>", "An error has occured!!"},
        {"<html/>", "Sent data are not RSP!"},
    };
    for (const auto& [body, message] : cases) {
        server.otherReplies[server.requests.size()] = PhotoServer::reply(body);
        EXPECT_EQ(DlgFlickr("t1", &window).upload(files).reason, message);
    }
    EXPECT_EQ(DlgFlickr("t1", &window).upload({"missing"}).state, Delivery::Failed);
    EXPECT_EQ(server.requests.size(), int(std::size(cases)));
}

TEST_F(PhotoServices, SigningInAgainReplacesTheToken)
{
    FlickrAccounts accounts = {{"ann", "old"}, {"bob", "t2"}};
    onDialog([](QWidget* dialog) {
        auto* const newUser = dialog->findChild<QAbstractButton*>("tbNewUser");
        newUser->click();
        EXPECT_TRUE(QTest::qWaitFor([&] { return newUser->isEnabled(); }, 60000));
        press(dialog, QDialogButtonBox::Ok);
    });
    EXPECT_EQ(DlgFlickrSettings(nullptr).chooseAccount(accounts, "bob"), "ann");
    EXPECT_TRUE(accounts == (FlickrAccounts{{"ann", "t1"}, {"bob", "t2"}}));
    ASSERT_EQ(server.requests.size(), 2);
    EXPECT_EQ(QString(server.requests[1].line),
              "GET /services/rest/?api_key=key&frob=f%201&method=flickr.auth.getToken&api_sig=" +
                  QString(md5("secretapi_keykeyfrobf 1methodflickr.auth.getToken")));
}

}  // namespace
