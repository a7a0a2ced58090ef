// The update check, against a web server on this machine.
#include "app/main/updater.h"

#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QtTest>

#include "tests/app/support/application.h"

namespace {

// Answers requests from m_answers, which maps a path to everything that follows "HTTP/1.0 ". Tests
// fill the map first, then let outcome run one complete check.
class UpdateCheck : public testing::Test {
protected:
    void SetUp() override
    {
        // A proxy configured on the machine could otherwise catch the requests.
        QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy);
        // Without a given port the system picks a free one, so the address can be composed only
        // after this call.
        ASSERT_TRUE(m_server.listen(QHostAddress::LocalHost));
        m_host = QString("http://127.0.0.1:%1").arg(m_server.serverPort());
        QObject::connect(&m_server, &QTcpServer::newConnection, [this] {
            QTcpSocket* const client = m_server.nextPendingConnection();
            QObject::connect(client, &QTcpSocket::readyRead, [this, client] {
                // A request may arrive in pieces. Peeking leaves the bytes in place until the
                // blank line that ends the header is there.
                if (!client->peek(4096).contains("\r\n\r\n"))
                    return;
                // The second word of a request line such as "GET /update.txt HTTP/1.1" is the
                // path.
                const QByteArray file = client->readAll().split(' ').value(1);
                client->write("HTTP/1.0 " + m_answers.value(file, "404 Not Found\r\n\r\n"));
                // No length is announced, so closing the connection marks the end of the answer.
                // Pending data is still sent first.
                client->disconnectFromHost();
            });
        });
    }

    void serve(const char* file, const QByteArray& content) { m_answers[file] = "200 OK\r\n\r\n" + content; }

    // The version and the notes, once the updater is gone.
    QString outcome(const char* version = "1.85.1")
    {
        // The updater has no parent and deletes itself when done, so the pointer must not be used
        // after the wait below. Both spies are attached before the event loop runs and thus miss
        // nothing.
        Updater* const updater = Updater::create({}, Updater::Daily, "Ravinex", version, nullptr, m_host);
        const QSignalSpy checked(updater, &Updater::checked);
        EXPECT_TRUE(QSignalSpy(updater, &QObject::destroyed).wait(60000));
        if (checked.size() != 1)
            return QString("%1 signals").arg(checked.size());
        return (QStringList(checked[0][0].toString()) + checked[0][1].toStringList()).join('|');
    }

    QTcpServer m_server;
    QString m_host;
    QMap<QByteArray, QByteArray> m_answers;
};

const char indexFile[] = "/update.txt", notesFile[] = "/quandril_update.txt";

// An interval must be exceeded, not just reached: weekly checks wait at 7 days and start at 8.
TEST_F(UpdateCheck, StartsOnlyWhenDue)
{
    const struct {
        int frequency, daysAgo;
        bool isDue;
    } cases[] = {{0, 400, false}, {1, 1, false},  {1, 2, true},  {2, 7, false},
                 {2, 8, true},    {3, 31, false}, {3, 32, true}, {9, 31, false}};
    QObject parent;
    for (const auto& [frequency, daysAgo, isDue] : cases) {
        const QDate last = QDate::currentDate().addDays(-daysAgo);
        EXPECT_EQ(bool(Updater::create(last, frequency, "Ravinex", "1.0", &parent, m_host)), isDue)
            << frequency << ", " << daysAgo;
    }
    EXPECT_FALSE(Updater::create({}, Updater::Never, "Ravinex", "1.0", &parent, m_host));
    EXPECT_FALSE(Updater::create({}, Updater::Daily, "Ravinex", "1.0", &parent, ""));
}

// Parts are compared as numbers, so 1.9.0 is older than 1.85.1. The first matching section counts,
// and an index padded with 3 MiB of line breaks is rejected. The "9" comes from the notes file,
// which supplies the version reported.
TEST_F(UpdateCheck, ComparesTheVersionsOfTheIndex)
{
    serve(notesFile, "version=9");
    const QPair<QByteArray, bool> cases[] = {
        {"[Ravinex]\nversion=1.86.0", true},
        {"[Ravinex]\r\nversion=1.85.2\r\n", true},
        {"[Other]\nversion=0\n[Ravinex]\nversion=2\n[Ravinex]\nversion=1\n", true},
        {"[Ravinex]\nversion=1.85.1", false},
        {"[Ravinex]\nversion=1.9.0", false},
        {"[Ravinex]\nversion=x.99", false},
        {"[Other]\nversion=9\n[Ravinex]", false},
        {"[Ravinex]\nversion=2\n" + QByteArray(3 << 20, '\n'), false},
    };
    for (const auto& [index, isNewer] : cases) {
        serve(indexFile, index);
        EXPECT_EQ(outcome(), isNewer ? "9" : "") << index.left(60).constData();
    }
    serve(indexFile, "[Ravinex]\nversion=1.85.1");
    EXPECT_EQ(outcome("1.85.1 beta"), "");
}

TEST_F(UpdateCheck, ReadsTheNotes)
{
    // The redirect is followed and stays in place for the cases below. This first outcome is empty
    // because the notes file is still missing.
    m_answers[indexFile] = "302 Found\r\nLocation: /moved.txt\r\n\r\n";
    serve("/moved.txt", "[Ravinex]\nversion=2");
    EXPECT_EQ(outcome(), "");
    // Notes are Latin-1 and begin after the first line of dashes; later dashes are text. A version
    // that isn't newer is left blank but keeps its notes, while markup in the version voids
    // everything.
    const QPair<const char*, const char*> cases[] = {
        {"version=2.0\r\ndate=today\n---\nGr\xf6\xdf"
         "er\n--\nversion=3",
         "2.0|Größer|--|version=3"},
        {"version=1.85\n--\nold", "|old"},
        {"version=2.<a href='elsewhere'>0</a>", ""},
    };
    for (const auto& [notes, expected] : cases) {
        serve(notesFile, notes);
        EXPECT_EQ(outcome(), expected);
    }
}

TEST_F(UpdateCheck, EndsQuietlyWithoutAnAnswer)
{
    // First the server answers 404, then nobody listens. Either way the updater must signal once,
    // with nothing to report, and go away.
    EXPECT_EQ(outcome(), "");
    m_server.close();
    EXPECT_EQ(outcome(), "");
}

}  // namespace
