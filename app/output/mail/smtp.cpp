#include "app/output/mail/smtp.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <QUrl>
#include <QUuid>

#include "app/output/trace.h"
#include "app/output/transfer/curlsession.h"

namespace {

// The prefix of the user's error message, and the text for the debug log.
struct FailureKind {
    const char *text, *trace;
};

const FailureKind authenticationFailed = {QT_TRANSLATE_NOOP("Email", "Authentication failed: "),
                                          "Authenticated failed"};
const FailureKind connectionFailed = {QT_TRANSLATE_NOOP("Email", "Connection failed: "), "Connection failed"};
const FailureKind sendingFailed = {QT_TRANSLATE_NOOP("Email", "Sending of email failed: "), "Mail failed"};
const FailureKind recipientRejected = {QT_TRANSLATE_NOOP("Email", "Recipient rejected: "),
                                       "Recipient rejected"};
const FailureKind senderRejected = {QT_TRANSLATE_NOOP("Email", "Sender rejected: "), "Sender rejected"};

Delivery failure(const FailureKind& kind, const QString& reason)
{
    qCDebug(outputTrace, "## %s : %s", kind.trace, qPrintable(reason));
    return Delivery::failed(QCoreApplication::translate("Email", kind.text) + reason);
}

bool isPrintableAscii(const QString& text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c >= ' ' && c <= '~'; });
}

// RFC 2047 encoded words, each short enough for a line and split only between characters.
QByteArray encodedWords(const QString& text)
{
    const int charactersPerWord = 10;
    const QVector<uint> characters = text.toUcs4();
    QByteArrayList words;
    for (int at = 0; at < characters.size(); at += charactersPerWord) {
        const QString part =
            QString::fromUcs4(&characters[at], qMin(charactersPerWord, characters.size() - at));
        words += "=?UTF-8?B?" + part.toUtf8().toBase64() + "?=";
    }
    return words.join("\r\n ");
}

QByteArray subjectField(const QString& subject)
{
    const int longestPlain = 900;
    const bool isPlain =
        isPrintableAscii(subject) && !subject.contains("=?") && subject.size() < longestPlain;
    return isPlain ? subject.toLatin1() : encodedWords(subject);
}

struct Mailbox {
    explicit Mailbox(const QString& text) : address(text.trimmed())
    {
        if (const int open = address.indexOf('<'); open >= 0 && address.endsWith('>')) {
            name = address.left(open).remove('"').trimmed();
            address = address.mid(open + 1).chopped(1);
        }
    }

    // Exactly one address, with nothing that could inject more into an SMTP command or a header.
    bool isValid() const
    {
        const QString separators = " ,;:<>()\"\\";
        return !address.isEmpty() && !hasControlCharacter(name + address) && address.count('@') <= 1 &&
               std::none_of(address.begin(), address.end(), [&](QChar c) { return separators.contains(c); });
    }

    QByteArray path() const { return '<' + address.toUtf8() + '>'; }
    QByteArray field() const { return name.isEmpty() ? address.toUtf8() : encodedWords(name) + ' ' + path(); }

    QString name, address;
};

// Uses RFC 2231 encoding if the name needs it.
QByteArray dispositionField(const QString& name)
{
    if (isPrintableAscii(name) && !name.contains('"') && !name.contains('\\') && !name.contains("=?"))
        return "attachment; filename=\"" + name.toLatin1() + '"';
    return "attachment; filename*=UTF-8''" + QUrl::toPercentEncoding(name);
}

const char* contentType(const QString& name)
{
    if (name.endsWith(".jpg"))
        return "image/jpeg";
    if (name.endsWith(".png"))
        return "image/png";
    return name.endsWith(".gif") ? "image/gif" : "application/octet-stream";
}

void addBody(curl_mime* mime, const QString& body)
{
    const QByteArray text = body.toUtf8().replace("\r\n", "\n").replace('\n', "\r\n");
    curl_mimepart* const part = curl_mime_addpart(mime);
    curl_mime_data(part, text.constData(), size_t(text.size()));
    curl_mime_type(part, "text/plain; charset=UTF-8");
    curl_mime_encoder(part, "base64");  // the only encoding whose length is known in advance, for progress
}

bool addAttachment(curl_mime* mime, const NamedFile& file)
{
    curl_mimepart* const part = curl_mime_addpart(mime);
    const int takesOwnership = 1;
    CurlList headers = curlList({"Content-Disposition: " + dispositionField(file.name)});
    return !curl_mime_headers(part, headers.release(), takesOwnership) &&
           !curl_mime_filedata(part, QFile::encodeName(file.path)) && !curl_mime_filename(part, nullptr) &&
           !curl_mime_type(part, contentType(file.name)) && !curl_mime_encoder(part, "base64");
}

bool setAccount(CurlSession& session, const SmtpSettings& account)
{
    // On the submission port a connection begins in the clear and turns to TLS by STARTTLS. Whoever controls
    // the network can suppress the server's offer, so it must be there where the standard (RFC 8314) wants
    // it.
    const bool isSubmission = account.port == 587;
    const char* const scheme = account.secure && !isSubmission ? "smtps" : "smtp";
    const QByteArray url = serverUrl(scheme, account.server, account.port);
    session.set(CURLOPT_URL, url.constData());
    if (account.secure ||
        account.auth == SmtpSettings::Login)  // to protect the password, where the server can
        session.set(CURLOPT_USE_SSL, long(isSubmission ? CURLUSESSL_ALL : CURLUSESSL_TRY));
    if (account.auth == SmtpSettings::Login) {
        session.setText(CURLOPT_USERNAME, account.user);
        session.setText(CURLOPT_PASSWORD, account.password);
    }
    if (account.proxy == SmtpSettings::NoProxy)
        return !url.isEmpty();

    const QByteArray proxy = serverUrl(account.proxy == SmtpSettings::Socks5Proxy ? "socks5h" : "http",
                                       account.proxyServer, account.proxyPort);
    session.set(CURLOPT_PROXY, proxy.constData());
    session.set(CURLOPT_HTTPPROXYTUNNEL, 1L);
    if (!account.proxyUser.isEmpty()) {
        // Every version of libcurl percent-decodes this option, but not those for one of the two.
        const QByteArray login =
            QUrl::toPercentEncoding(account.proxyUser) + ':' + QUrl::toPercentEncoding(account.proxyPassword);
        session.set(CURLOPT_PROXYUSERPWD, login.constData());
    }
    return !url.isEmpty() && !proxy.isEmpty();
}

// Notices when the password can be read on the network. Must outlive the session.
struct PasswordWatch {
    void start(CurlSession& session)
    {
        session.set(CURLOPT_VERBOSE, 1L);
        session.set(CURLOPT_DEBUGFUNCTION, onTraffic);
        session.set(CURLOPT_DEBUGDATA, this);
    }

    static int onTraffic(CURL* handle, curl_infotype type, char* text, size_t size, void* watch)
    {
        PasswordWatch& self = *static_cast<PasswordWatch*>(watch);
        if (type != CURLINFO_HEADER_OUT || self.password.isEmpty())
            return 0;
        // "AUTH PLAIN" and "AUTH LOGIN" send it as it is, in base64 at the end of a line.
        const QByteArray lastWord = QByteArray(text, int(size)).trimmed().split(' ').last();
        const curl_tlssessioninfo* encryption = nullptr;
        if (QByteArray::fromBase64(lastWord).endsWith(self.password) &&
            !curl_easy_getinfo(handle, CURLINFO_TLS_SSL_PTR, &encryption))
            self.isExposed |= !encryption || !encryption->internals;
        return 0;
    }

    const QByteArray password;
    bool isExposed = false;
};

FailureKind kindOfFailure(CURLcode result, const QString& curlError)
{
    switch (result) {
        case CURLE_LOGIN_DENIED:
            return authenticationFailed;
        case CURLE_SEND_ERROR:
            if (curlError == "MAIL failed: 552" || curlError == "MAIL failed: 452")  // the mail is too large
                return sendingFailed;
            if (curlError.startsWith("MAIL failed"))
                return senderRejected;
            return curlError.startsWith("RCPT failed") ? recipientRejected : sendingFailed;
        case CURLE_COULDNT_RESOLVE_PROXY:
        case CURLE_COULDNT_RESOLVE_HOST:
        case CURLE_COULDNT_CONNECT:
        case CURLE_OPERATION_TIMEDOUT:
        case CURLE_SSL_CONNECT_ERROR:
        case CURLE_RECV_ERROR:
        case CURLE_PEER_FAILED_VERIFICATION:
        case CURLE_PROXY:
        case CURLE_USE_SSL_FAILED:
            return connectionFailed;
        default:
            return sendingFailed;
    }
}

}  // namespace

QString smtpObstacle(const QString& recipient, const SmtpSettings& account)
{
    const auto translate = [](const char* text) { return QCoreApplication::translate("Email", text); };
    const QString noAddress = translate("\"%1\" is not an e-mail address.");
    if (recipient.trimmed().isEmpty())
        return translate("The recipient is missing.");
    if (!Mailbox(recipient).isValid())
        return translate(recipientRejected.text) + noAddress.arg(recipient.simplified());
    if (account.address.trimmed().isEmpty() || account.server.trimmed().isEmpty())
        return translate(
            "Your address or your mail server is missing. Please enter them under \"SMTP settings...\", "
            "in the dialog that opens when files of the list are sent.");
    if (!Mailbox(account.address).isValid())
        return translate(senderRejected.text) + noAddress.arg(account.address.simplified());
    return {};
}

Delivery sendBySmtp(const MailMessage& message, const SmtpSettings& account, TaskContext& task)
{
    if (const QString obstacle = smtpObstacle(message.recipient, account); !obstacle.isEmpty())
        return Delivery::failed(obstacle);
    const Mailbox sender(account.address), recipient(message.recipient);
    if (hasControlCharacter(account.user + account.password + account.proxyUser + account.proxyPassword))
        return failure(authenticationFailed,
                       QCoreApplication::translate("Email", "The login holds a control character."));

    const QByteArray id = QUuid::createUuid().toByteArray(QUuid::Id128);
    const CurlList recipients = curlList({recipient.path()});
    const CurlList headers = curlList({
        "Date: " + QDateTime::currentDateTime().toString(Qt::RFC2822Date).toLatin1(),
        "From: " + sender.field(),
        "To: " + recipient.field(),
        "Message-ID: <" + id + '@' + sender.address.section('@', -1).toUtf8() + '>',
        "Subject: " + subjectField(message.subject),
    });
    std::unique_ptr<curl_mime, void (*)(curl_mime*)> mime(nullptr, curl_mime_free);
    PasswordWatch watch = {account.password.toUtf8()};
    CurlSession session(&task);
    if (!setAccount(session, account))
        return failure(connectionFailed,
                       QCoreApplication::translate("Email", "The server's name is missing or wrong."));

    mime.reset(curl_mime_init(session.handle()));
    addBody(mime.get(), message.body);
    for (const NamedFile& file : message.attachments) {
        if (!addAttachment(mime.get(), file))
            return Delivery::failed(
                QCoreApplication::translate("Email", "%1 could not be attached.").arg(file.path));
    }
    session.set(CURLOPT_MAIL_FROM, sender.path().constData());
    session.set(CURLOPT_MAIL_RCPT, recipients.get());
    session.set(CURLOPT_HTTPHEADER, headers.get());
    session.set(CURLOPT_MIMEPOST, mime.get());
    watch.start(session);
    const CURLcode result = session.perform();
    Delivery delivery = Delivery::delivered();
    if (result != CURLE_OK)
        delivery = failure(kindOfFailure(result, session.curlError()), session.reason());
    else
        qCDebug(outputTrace, "## Mail sent");
    if (watch.isExposed)
        delivery.warning = QCoreApplication::translate("Email", "The password went to %1 without encryption.")
                               .arg(account.server);
    return delivery;
}
