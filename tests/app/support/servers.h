// Real FTP and mail servers on 127.0.0.1, which store what they receive in a folder.
#pragma once

#include <gtest/gtest.h>

#include <QProcess>
#include <QTemporaryDir>

#include "app/output/ftp/ftpsite.h"
#include "app/output/mail/smtpsettings.h"
#include "tests/app/support/picturefolder.h"

const char serverUser[] = "ann%41";
const char serverPassword[] = "pä ss+%41";

class PythonServer {
public:
    ~PythonServer()
    {
        m_process.kill();
        m_process.waitForFinished();
    }

    // Whether the server has stopped responding (the "silent" quirk).
    bool hasFallenSilent()
    {
        m_isSilent |= m_process.readAllStandardOutput().contains("silent");
        return m_isSilent;
    }

    PictureFolder folder;
    int port = 0;

protected:
    // The script prints its port.
    PythonServer(const char* script, const QStringList& arguments)
    {
        const QStringList first = {"-u", "-c", script, folder.path(), serverUser, serverPassword};
        m_process.start("/usr/bin/python3", first + arguments);
        while (!m_process.canReadLine() && m_process.waitForReadyRead(60000)) {
        }
        port = m_process.readLine().trimmed().toInt();
        EXPECT_GT(port, 0) << m_process.readAllStandardError().constData();
    }

private:
    QProcess m_process;
    bool m_isSilent = false;
};

// Quirks, "cut": the disk is full at the second file; there "silent" hangs, and "dies" vanishes. "nolist"
// refuses NLST, "nosize" SIZE, "dropbox" all but listings and new files, and "norename" renaming, as if it
// had failed. "final" lets nobody delete, and refuses a new name only in the end. "strict" does not rename
// onto existing names; "nocase" converts all names to lower case; "short" keeps only the beginning of each
// file, and "full" has no room for a large one.
class FtpServer : public PythonServer {
public:
    explicit FtpServer(const QString& quirks = {}) : PythonServer(script, quirks.split(' ')) {}

    FtpSite site() const { return {"home", "127.0.0.1", serverUser, serverPassword, port, {}}; }

private:
    static constexpr const char* script = R"(
import logging, os, resource, sys, time
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.filesystems import AbstractedFS
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import ThreadedFTPServer
folder, user, password, *quirks = sys.argv[1:]
puts = 0
class Files(AbstractedFS):
    def open(self, file, mode):
        return open(file, mode, buffering=0)  # what waits for a full disk would fail again when closed, unanswered
class Handler(FTPHandler):
    abstracted_fs = Files
    authorizer = DummyAuthorizer()
    auth_failed_timeout = 0.001
    def pre_process_command(self, line, command, argument):
        super().pre_process_command(line, command, argument.lower() if 'nocase' in quirks else argument)
    def ftp_STOR(self, file, mode='w'):
        global puts
        puts += 1
        if puts != 2 or not {'cut', 'silent', 'dies'} & set(quirks):
            return super().ftp_STOR(file, mode)
        with open(file, 'w') as piece:
            piece.write('piece')
        if 'dies' in quirks:
            os._exit(1)
        self.respond('150 Go on.')
        if 'cut' in quirks:
            return self.respond('452 <b>Disk</b> full.')
        print('silent')
        time.sleep(600)
    def on_file_received(self, file):
        if 'short' in quirks:
            os.truncate(file, os.path.getsize(file) // 4)
    def ftp_RNFR(self, path):
        return self.respond('550 Failure') if 'norename' in quirks else super().ftp_RNFR(path)
    def ftp_NLST(self, path):
        return self.respond('550 No.') if 'nolist' in quirks else super().ftp_NLST(path)
    def ftp_SIZE(self, path):
        return self.respond('502 No.') if 'nosize' in quirks else super().ftp_SIZE(path)
    def ftp_RNTO(self, path):
        isRefused = 'final' in quirks or 'strict' in quirks and os.path.exists(path)
        return self.respond('550 No.') if isRefused else super().ftp_RNTO(path)
    def ftp_DELE(self, path):
        return self.respond('550 No.') if 'final' in quirks else super().ftp_DELE(path)
if 'full' in quirks:
    resource.setrlimit(resource.RLIMIT_FSIZE, (1 << 20, 1 << 20))
logging.basicConfig(level=logging.CRITICAL)
Handler.authorizer.add_user(user, password, folder, perm='elmw' if 'dropbox' in quirks else 'elradfmw')
server = ThreadedFTPServer(('127.0.0.1', 0), Handler)
print(server.address[1])
server.serve_forever()
)";
};

// Saves the attachments, and "mail.txt" with the envelope, the header names, the subject and the body.
// Quirks: "login" requires one; "tls" and "starttls" need a folder with cert.pem and key.pem; "full" rejects
// DATA and "silent" never replies to it. Addresses that begin with "nobody" are rejected.
class MailServer : public PythonServer {
public:
    explicit MailServer(const QString& quirks = {}, const QString& certificates = {})
        : PythonServer(script, QStringList(certificates) + quirks.split(' '))
    {
    }

    SmtpSettings account() const
    {
        SmtpSettings account;
        account.address = "me@example.org";
        account.server = "127.0.0.1";
        account.port = port;
        return account;
    }
    SmtpSettings accountWithLogin() const
    {
        SmtpSettings account = this->account();
        account.auth = SmtpSettings::Login;
        account.user = serverUser;
        account.password = serverPassword;
        return account;
    }

private:
    static constexpr const char* script = R"(
import asyncio, email, email.policy, logging, ssl, sys
from aiosmtpd.smtp import SMTP, AuthResult
folder, user, password, certificates, *quirks = sys.argv[1:]
class Handler:
    async def handle_MAIL(self, server, session, envelope, address, options):
        envelope.mail_from = address
        return '550 Unknown sender' if address.startswith('nobody') else '250 OK'
    async def handle_RCPT(self, server, session, envelope, address, options):
        envelope.rcpt_tos.append(address)
        return '550 Unknown recipient' if address.startswith('nobody') else '250 OK'
    async def handle_DATA(self, server, session, envelope):
        if 'silent' in quirks:
            print('silent')
            await asyncio.sleep(600)
        if 'full' in quirks:
            return '552 Too much'
        mail = email.message_from_bytes(envelope.content, policy=email.policy.default)
        lines = [envelope.mail_from, *envelope.rcpt_tos, ' '.join(sorted(mail.keys())), mail['subject']]
        with open(folder + '/mail.txt', 'w') as out:
            out.write('\n'.join(lines + [mail.get_body().get_content().replace('\r\n', '\n')]))
        for part in mail.iter_attachments():
            with open(folder + '/' + part.get_filename(), 'xb') as out:
                out.write(part.get_payload(decode=True))
        return '250 OK'
def check(server, session, envelope, mechanism, login):
    return AuthResult(success=(login.login, login.password) == (user.encode(), password.encode()), handled=False)
tls = None
if certificates:
    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(certificates + '/cert.pem', certificates + '/key.pem')
def session():
    return SMTP(Handler(), hostname='test', tls_context=tls if 'starttls' in quirks else None, authenticator=check,
                auth_required='login' in quirks, auth_require_tls='starttls' in quirks)
async def serve():
    server = await asyncio.get_running_loop().create_server(session, '127.0.0.1', 0,
                                                            ssl=tls if 'tls' in quirks else None)
    print(server.sockets[0].getsockname()[1])
    await server.serve_forever()
logging.disable()
asyncio.run(serve())
)";
};
