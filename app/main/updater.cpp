/*
 * Fetches up to two text files from the host and compares the versions in them with the program's
 * own. The first is an index that tells whether the product has a newer version; only then is the
 * second read, for the version and the notes to announce. Both go through fetch(), which hands the
 * lines to the method for the next step. Failures arrive there as an empty list, so they too end
 * in finish().
 */
#include "app/main/updater.h"

#include <QNetworkReply>
#include <array>

namespace {

const QLatin1String versionKey("version=");
const qint64 largestFile = 1 << 20;

// Major, minor and patch. A missing or non-numeric part counts as 0.
std::array<int, 3> numbersOf(const QByteArray& version)
{
    // Arrays are compared from the first element on, so 1.10 is newer than 1.9: {1, 10, 0} > {1,
    // 9, 0}.
    const QList<QByteArray> parts = version.split('.');
    return {parts.value(0).toInt(), parts.value(1).toInt(), parts.value(2).toInt()};
}

}  // namespace

Updater* Updater::create(const QDate& lastCheck, int frequency, const QByteArray& product,
                         const QByteArray& version, QObject* parent, const QString& host)
{
    const int days = frequency == Daily ? 1 : frequency == Weekly ? 7 : 31;
    const bool isDue = !lastCheck.isValid() || lastCheck.daysTo(QDate::currentDate()) > days;
    if (frequency == Never || !isDue || host.isEmpty())
        return nullptr;
    auto* const updater = new Updater(host, parent);
    updater->check(product, version);
    return updater;
}

Updater::Updater(const QString& host, QObject* parent)
    : QObject(parent), m_manager(new QNetworkAccessManager(this)), m_host(host)
{
    m_manager->setRedirectPolicy(QNetworkRequest::NoLessSafeRedirectPolicy);
    m_manager->setTransferTimeout();
}

void Updater::check(const QByteArray& product, const QByteArray& version)
{
    m_product = product;
    // "1.98 beta" is 1.98.
    const int blank = version.indexOf(' ');
    m_version = blank > 0 ? version.left(blank) : version;
    fetch("/update.txt", &Updater::onFinished);
}

void Updater::fetch(const char* path, void (Updater::*read)(const Lines&))
{
    QNetworkReply* const reply = m_manager->get(QNetworkRequest(QUrl(m_host + path)));
    // abort() makes the reply finish with an error, so an oversized file is treated like a failed
    // download.
    connect(reply, &QNetworkReply::readyRead, this, [reply] {
        if (reply->bytesAvailable() > largestFile)
            reply->abort();
    });
    connect(reply, &QNetworkReply::finished, this,
            [this, reply, read] { (this->*read)(reply->error() ? Lines() : reply->readAll().split('\n')); });
}

void Updater::onFinished(const Lines& index)
{
    const QByteArray section = '[' + m_product + ']';
    for (int i = 0; i + 1 < index.size(); ++i) {
        // The version must be in the line right after the section's. "version=2.1" without its
        // first 8 characters gives {2, 1, 0}.
        if (index[i].startsWith(section) &&
            numbersOf(index[i + 1].mid(versionKey.size())) > numbersOf(m_version)) {
            fetch("/quandril_update.txt", &Updater::onFinished2);
            return;
        }
    }
    finish({}, {});
}

void Updater::onFinished2(const Lines& lines)
{
    QString version;
    QStringList notes;
    bool isInNotes = false;
    for (const QByteArray& line : lines) {
        // Tested first, so that a note beginning with "version=" stays a note. The "--" line
        // itself is not one.
        if (isInNotes) {
            notes += QString::fromLatin1(line);
        } else if (line.startsWith(versionKey.data())) {
            // A message box would render HTML tags, including arbitrary links.
            const QByteArray announced = line.mid(versionKey.size()).trimmed();
            if (numbersOf(announced) > numbersOf(m_version) && !announced.contains('<'))
                version = QString::fromUtf8(announced);
        } else {
            isInNotes = line.startsWith("--");
        }
    }
    finish(version, notes);
}

void Updater::finish(const QString& version, const QStringList& notes)
{
    emit checked(version, notes);
    // Deleted later, because this runs inside a signal of a reply that goes down with m_manager, a
    // child of this object.
    deleteLater();
}
