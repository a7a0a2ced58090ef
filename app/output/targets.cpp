#include "app/output/targets.h"

#include <QCoreApplication>
#include <QDir>

#include "app/convert/outputfolders.h"
#include "app/output/ftp/dlgftpupload.h"
#include "app/output/mail/dlgemail.h"
#include "app/output/packfiles.h"
#include "app/output/photoservices/dlgflickr.h"
#include "app/output/photoservices/dlgpicasa.h"
#include "app/output/transfer/task.h"

namespace {

const QLatin1String zipSuffix(".zip");

// "all.zip", or the first of "all_1.zip", "all_2.zip" ... that does not exist.
QString freeZipPath(const QString& wanted)
{
    QString path = wanted;
    for (int number = 1; QFile::exists(path); ++number)
        path = QString(wanted).insert(wanted.size() - zipSuffix.size(), '_' + QString::number(number));
    return path;
}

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
        m_folders = m_task.run([path = m_path](TaskContext&) {
            OutputFolders folders;
            folders.remember(QFileInfo(path).path());
            return folders;
        });
        if (!m_mayReplace || freePath() == m_path)
            return true;
        m_isAgreed = !m_task.isCancelled() && askToOverwrite(replacesSources, window);
        return m_isAgreed;
    }

    Delivery deliver(const Outputs& outputs, QWidget* window) override
    {
        const QString freePath = this->freePath(), path = m_mayReplace ? m_path : freePath;
        const bool isAgreed = path == freePath || m_isAgreed;
        if (m_task.isCancelled() || !(isAgreed || askToOverwrite(outputs.replaceSources, window)))
            return {};
        emit message(tr("Saving ZIP file..."));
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
        box.setTextFormat(Qt::PlainText);
        box.setDefaultButton(QMessageBox::No);
        return box.exec() == QMessageBox::Yes;
    }

    static Delivery createZipFromFolder(const QString& path, const Outputs& outputs, OutputFolders folders,
                                        TaskContext& task)
    {
        const QString folder = QFileInfo(path).path();
        if (!folders.make(folder))
            return Delivery::failed(tr("%1 could not be written.").arg(path));
        QVector<NamedFile> entries;
        for (const QString& file : outputs.files)
            entries += {file, file.mid(outputs.folder.size())};
        const QString failure = packFiles(path, entries, outputs.replaceSources, task);
        if (failure.isEmpty())
            return Delivery::packed(folder, path);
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
        return DlgEmail(window).askAndSend(outputs.files, m_recipient, withResize, m_task);
    }

private:
    const QString m_recipient;
    Task m_task;
};

// The name is that of a site, an album or an account.
class UploadTarget : public OutputTarget {
public:
    explicit UploadTarget(const QString& name) : m_name(name) {}

    void abort() override { emit aborted(); }

protected:
    template <class Dialog>
    void beginUpload(Dialog& dialog)
    {
        connect(this, &OutputTarget::aborted, &dialog, &QDialog::reject);
        emit message(QCoreApplication::translate("DlgConvert", "Uploading image(s) to server..."));
        connect(&dialog, &Dialog::uploaded, this, &OutputTarget::uploaded);
    }

    const QString m_name;
};

class FtpTarget : public UploadTarget {
public:
    FtpTarget(const QString& siteName, bool mayReplace) : UploadTarget(siteName), m_mayReplace(mayReplace) {}

    Delivery deliver(const Outputs& outputs, QWidget* window) override
    {
        DlgFtpUpload dialog(window);
        beginUpload(dialog);
        connect(&dialog, &DlgFtpUpload::stateChanged, this, &OutputTarget::message);
        return dialog.upload(outputs.files, outputs.folder, m_name, m_mayReplace);
    }

private:
    const bool m_mayReplace;
};

class PicasaTarget : public UploadTarget {
public:
    using UploadTarget::UploadTarget;

    Delivery deliver(const Outputs& outputs, QWidget* window) override
    {
        PicasaSettings account;
        account.load("Picasa");
        DlgPicasa dialog(account, window);
        beginUpload(dialog);
        return dialog.upload(outputs.files, m_name);
    }
};

class FlickrTarget : public UploadTarget {
public:
    using UploadTarget::UploadTarget;

    Delivery deliver(const Outputs& outputs, QWidget* window) override
    {
        FlickrAccounts accounts;
        loadFlickrAccounts(accounts, "Flickr");
        DlgFlickr dialog(accounts.value(m_name), window);
        beginUpload(dialog);
        return dialog.upload(outputs.files);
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

std::unique_ptr<OutputTarget> createFtpTarget(const QString& siteName, bool mayReplace)
{
    return std::make_unique<FtpTarget>(siteName, mayReplace);
}

std::unique_ptr<OutputTarget> createPicasaTarget(const QString& album)
{
    return std::make_unique<PicasaTarget>(album);
}

std::unique_ptr<OutputTarget> createFlickrTarget(const QString& accountName)
{
    return std::make_unique<FlickrTarget>(accountName);
}
