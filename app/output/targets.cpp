/*
 * Carries the finished files of a conversion to a ZIP archive, a mail or an upload service, each
 * behind the OutputTarget interface. ZipTarget settles the question of overwriting in confirm,
 * before the conversion, and checks again in deliver. The upload targets share the loop in
 * UploadTarget::deliver, which calls upload and, after a failure, lets the user edit the account
 * and try again. Files confirmed by one try are kept in m_arrived for the next, so a subclass must
 * clear that set when the destination changes.
 */
#include "app/output/targets.h"

#include <QCoreApplication>
#include <QDir>
#include <QPushButton>
#include <algorithm>

#include "app/convert/outputfolders.h"
#include "app/output/ftp/dlgftp.h"
#include "app/output/ftp/dlgftpupload.h"
#include "app/output/mail/dlgemail.h"
#include "app/output/packfiles.h"
#include "app/output/photoservices/dlgflickr.h"
#include "app/output/photoservices/dlgflickrsettings.h"
#include "app/output/photoservices/dlgpicasa.h"
#include "app/output/photoservices/dlgpicasasettings.h"
#include "app/output/transfer/task.h"

namespace {

const QLatin1String zipSuffix(".zip");

// "all.zip", or the first of "all_1.zip", "all_2.zip" ... that does not exist.
QString freeZipPath(const QString& wanted)
{
    QString path = wanted;
    // Each name is made from the wanted one, so numbers do not pile up. For "all.zip" the
    // insertion point is 7 - 4 = 3, which gives "all_1.zip". The path must therefore end in the
    // suffix, as the constructor of ZipTarget ensures.
    for (int number = 1; QFile::exists(path); ++number)
        path = QString(wanted).insert(wanted.size() - zipSuffix.size(), '_' + QString::number(number));
    return path;
}

// With mayReplace the archive gets exactly the wanted name, after a question if that exists.
// Otherwise it takes the first free name and never asks. File access runs in m_task, so that abort
// can cancel it.
class ZipTarget : public OutputTarget {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    ZipTarget(const QString& path, bool mayReplace)
        : m_path(path.endsWith(zipSuffix, Qt::CaseInsensitive) ? path : path + zipSuffix),
          m_mayReplace(mayReplace)
    {
        connect(&m_task, &Task::progress, this, &OutputTarget::progress);
    }

    const char* folderPrefix() const override { return "Pexolt_zip_"; }
    void abort() override { m_task.cancel(); }

    bool confirm(bool replacesSources, QWidget* window) override
    {
        // Has to happen before the conversion, because createZipFromFolder later creates the
        // folder on the basis of this record.
        m_folders = m_task.run([path = m_path](TaskContext&) {
            OutputFolders folders;
            folders.remember(QFileInfo(path).path());
            return folders;
        });
        if (!m_mayReplace || freePath() == m_path)
            return true;
        // A cancelled task shows no question and counts as a refusal. The answer is kept so that
        // deliver need not ask again.
        m_isAgreed = !m_task.isCancelled() && askToOverwrite(replacesSources, window);
        return m_isAgreed;
    }

    Delivery deliver(const Outputs& outputs, QWidget* window) override
    {
        // The free name is looked up again, because a file may have appeared during the
        // conversion.
        const QString freePath = this->freePath(), path = m_mayReplace ? m_path : freePath;
        // If the path is free, there is nothing to overwrite. Without mayReplace both paths are
        // the same, so this holds in any case.
        const bool isAgreed = path == freePath || m_isAgreed;
        // A cancel or a "No" returns an empty delivery, not a failure.
        if (m_task.isCancelled() || !(isAgreed || askToOverwrite(outputs.replaceSources, window)))
            return {};
        emit message(tr("Saving ZIP file..."));
        // The task works on copies and does not touch the members of this object.
        const Delivery delivery = m_task.run([path, outputs, folders = m_folders](TaskContext& task) {
            return createZipFromFolder(path, outputs, folders, task);
        });
        if (delivery.state == Delivery::Delivered)
            emit message(path + tr(": saved"));
        return delivery;
    }

private:
    QString freePath()
    {
        return m_task.run([path = m_path](TaskContext&) { return freeZipPath(path); });
    }

    // The question shows the full path, because a relative name would not identify the archive.
    bool askToOverwrite(bool replacesSources, QWidget* window) const
    {
        QString text = tr("Output file exists already, do you want to overwrite it?") + "\n\n" + m_path;
        if (replacesSources)
            text += "\n\n" + tr("All that it holds will be lost, also pictures whose originals were deleted "
                                "by an earlier run.");
        QMessageBox box(QMessageBox::Question, tr("Overwrite"), text, QMessageBox::Yes | QMessageBox::No,
                        window);
        // As rich text, a path containing "<" or "&" could be shown wrongly.
        box.setTextFormat(Qt::PlainText);
        // Pressing Enter without reading must not overwrite the archive.
        box.setDefaultButton(QMessageBox::No);
        return box.exec() == QMessageBox::Yes;
    }

    static Delivery createZipFromFolder(const QString& path, const Outputs& outputs, OutputFolders folders,
                                        TaskContext& task)
    {
        const QString folder = QFileInfo(path).path();
        if (const short failure = folders.make(folder))
            return Delivery::failed(unwrittenText(path, failure));
        QVector<NamedFile> entries;
        // The entry name is what follows the folder: with "/tmp/out/", 9 characters long,
        // "/tmp/out/a/b.jpg" is stored as "a/b.jpg". Each file must therefore lie inside that
        // folder.
        for (const QString& file : outputs.files)
            entries += {file, file.mid(outputs.folder.size())};
        const QString failure = packFiles(path, entries, outputs.replaceSources, task);
        if (failure.isEmpty())
            return Delivery::packed(folder, path);
        // After a cancel the failure text is dropped, as the user need not be told of an error.
        return task.isCancelled() ? Delivery() : Delivery::failed(failure);
    }

    const QString m_path;
    const bool m_mayReplace;
    bool m_isAgreed = false;
    OutputFolders m_folders;  // as they were before the conversion
    Task m_task;
};

class EmailTarget : public OutputTarget {
public:
    explicit EmailTarget(const QString& recipient) : m_recipient(recipient) {}

    const char* folderPrefix() const override { return "Pexolt_email_"; }

    void abort() override { m_task.cancel(); }

    Delivery deliver(const Outputs& outputs, QWidget* window) override
    {
        const bool withResize = false;  // the conversion has already sized the pictures
        DlgEmail dialog(window);
        const Delivery delivery = dialog.askAndSend(outputs.files, m_recipient, withResize, m_task);
        // The recipient is read back from the dialog, so the message names the one held there
        // after sending, not the one given at the start.
        EmailOptions sent;
        dialog.get(sent);
        if (delivery.state == Delivery::Delivered)
            emit message(DlgEmail::tr("The mail to %1 has been sent.").arg(sent.recipient.simplified()));
        return delivery;
    }

private:
    const QString m_recipient;
    Task m_task;
};

// The name is that of a site, an album or an account.
class UploadTarget : public OutputTarget {
    Q_DECLARE_TR_FUNCTIONS(DlgConvert)

public:
    explicit UploadTarget(const QString& name) : m_name(name)
    {
        // Files are recorded as they are confirmed, so those sent before a failure count too.
        connect(this, &OutputTarget::uploaded, this, [this](const QString& path) { m_arrived += path; });
    }

    void abort() override
    {
        // The signal closes a dialog or question that is open now. The flag covers an abort at a
        // moment when none is connected, for instance while the account is edited.
        m_isAborted = true;
        emit aborted();
    }

    // The conversion may have taken all night: whoever is there can mend what was wrong and try again.
    Delivery deliver(const Outputs& outputs, QWidget* window) final
    {
        for (;;) {
            emit message(tr("Uploading image(s) to server..."));
            const Delivery delivery = upload(outputs, window);
            // Without a window nobody can be asked, so the first result is final. An empty reason
            // means that there is no failure to mend.
            if (!window || delivery.reason.isEmpty() || !wantsToRepeat(delivery.reason, window))
                return delivery;
            emit message(delivery.reason);
        }
    }

protected:
    // Makes one try. An override must pass its dialog to follow, or abort would not close it and
    // m_arrived would stay empty.
    virtual Delivery upload(const Outputs& outputs, QWidget* window) = 0;
    virtual bool editAccount(QWidget* window) = 0;  // false when cancelled

    // A template, because the uploaded signal is taken from the dialog's own class.
    template <class Dialog>
    void follow(Dialog& dialog)
    {
        connect(this, &OutputTarget::aborted, &dialog, &QDialog::reject);
        connect(&dialog, &Dialog::uploaded, this, &OutputTarget::uploaded);
    }

    QStringList missingFiles(const Outputs& outputs) const
    {
        // Keeps the order: if b of a, b, c has arrived, the next try sends a, then c.
        QStringList files = outputs.files;
        files.erase(std::remove_if(files.begin(), files.end(),
                                   [this](const QString& file) { return m_arrived.contains(file); }),
                    files.end());
        return files;
    }

    QString m_name;
    QSet<QString> m_arrived;  // there, by earlier tries

private:
    bool wantsToRepeat(const QString& reason, QWidget* window)
    {
        QMessageBox box(QMessageBox::Warning, tr("Upload"), reason, QMessageBox::Cancel, window);
        box.setTextFormat(Qt::PlainText);
        box.setInformativeText(tr("The pictures are converted and wait for another try."));
        QPushButton* const again = box.addButton(tr("&Try again"), QMessageBox::AcceptRole);
        QPushButton* const settings = box.addButton(tr("&Settings..."), QMessageBox::ActionRole);
        box.setDefaultButton(again);
        connect(this, &OutputTarget::aborted, &box, &QDialog::reject);
        // Cancelling the settings returns to this question, while confirming them leads straight
        // to the next try. An abort ends the loop in either case.
        do
            box.exec();
        while (box.clickedButton() == settings && !editAccount(window) && !m_isAborted);
        return !m_isAborted && (box.clickedButton() == again || box.clickedButton() == settings);
    }

    bool m_isAborted = false;
};

// Unlike the other upload targets, it gives the dialog the complete list together with m_arrived,
// instead of only the missing files.
class FtpTarget : public UploadTarget {
public:
    FtpTarget(const QString& siteName, bool mayReplace) : UploadTarget(siteName), m_mayReplace(mayReplace) {}

private:
    Delivery upload(const Outputs& outputs, QWidget* window) override
    {
        // Looked up anew for each try, so that changes made in the settings take effect. An
        // unknown name gives an empty site.
        const FtpSite site = DlgFtp::findSite(m_name).value_or(FtpSite());
        // Files that reached another place do not count here. On the first try m_arrived is still
        // empty, so clearing it does no harm.
        if (!isSamePlace(site, m_site))
            m_arrived.clear();
        m_site = site;
        DlgFtpUpload dialog(window);
        follow(dialog);
        connect(&dialog, &DlgFtpUpload::stateChanged, this, &OutputTarget::message);
        return dialog.upload(outputs.files, outputs.folder, m_name, m_mayReplace, m_arrived);
    }

    bool editAccount(QWidget* window) override
    {
        const QString chosen = DlgFtp(window).chooseSite(m_name);
        if (!chosen.isEmpty())
            m_name = chosen;
        return !chosen.isEmpty();
    }

    const bool m_mayReplace;
    FtpSite m_site;
};

class PicasaTarget : public UploadTarget {
    using UploadTarget::UploadTarget;

    Delivery upload(const Outputs& outputs, QWidget* window) override
    {
        PicasaSettings account;
        account.load("Picasa");
        // Another user has other albums, so all files must be sent again.
        if (account.user != m_user)
            m_arrived.clear();
        m_user = account.user;
        DlgPicasa dialog(account, window);
        follow(dialog);
        return dialog.upload(missingFiles(outputs), m_name);
    }

    // Changes only the stored settings; the next upload loads them from there.
    bool editAccount(QWidget* window) override { return DlgPicasaSettings::editStored(window).has_value(); }

    QString m_user;
};

class FlickrTarget : public UploadTarget {
    using UploadTarget::UploadTarget;

    Delivery upload(const Outputs& outputs, QWidget* window) override
    {
        FlickrAccounts accounts;
        loadFlickrAccounts(accounts, "Flickr");
        DlgFlickr dialog(accounts.value(m_name), window);
        follow(dialog);
        return dialog.upload(missingFiles(outputs));
    }

    bool editAccount(QWidget* window) override
    {
        const QString chosen = DlgFlickrSettings::chooseStored(m_name, window);
        if (chosen.isEmpty())
            return false;
        // Compare before m_name is overwritten. If the same account is chosen again, for example
        // after a new sign-in, the files already sent are not repeated.
        if (chosen != m_name)
            m_arrived.clear();
        m_name = chosen;
        return true;
    }
};

}  // namespace

std::unique_ptr<OutputTarget> createEmailTarget(const QString& recipient)
{
    return std::make_unique<EmailTarget>(recipient);
}

std::unique_ptr<OutputTarget> createZipTarget(const QString& path, bool mayReplace)
{
    return std::make_unique<ZipTarget>(path, mayReplace);
}

// The site is looked up at upload time, so an unknown name goes unnoticed here.
std::unique_ptr<OutputTarget> createFtpTarget(const QString& siteName, bool mayReplace)
{
    return std::make_unique<FtpTarget>(siteName, mayReplace);
}

std::unique_ptr<OutputTarget> createPicasaTarget(const QString& album)
{
    return std::make_unique<PicasaTarget>(album);
}

// The name is a key into the stored accounts. If it has no entry when the upload starts, the
// dialog gets an empty token.
std::unique_ptr<OutputTarget> createFlickrTarget(const QString& accountName)
{
    return std::make_unique<FlickrTarget>(accountName);
}
