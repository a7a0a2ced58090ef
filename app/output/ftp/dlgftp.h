// Edits the list of FTP sites, and can upload files to the one that it shows.
#pragma once

#include <QDialog>
#include <QVector>
#include <memory>
#include <optional>

#include "app/output/ftp/ftpsite.h"

class FtpUploader;
class ItemSelection;

namespace Ui {
class DlgFtpClass;
}

class DlgFtp : public QDialog {
    Q_OBJECT

public:
    explicit DlgFtp(QWidget* parent);
    ~DlgFtp() override;

    static QVector<FtpSite> readList();
    static std::optional<FtpSite> findSite(const QString& name);
    static void writeList(const QVector<FtpSite>& sites, const QString& defaultName);
    // Fills "names" with all site names. Returns the index of the site shown last, or -1.
    static int ftpList(QStringList& names);

    // True when accepted. The list is stored either way.
    bool showDialog();  // only the editor
    // The same, and begins with this site. Returns the name of the one to use, empty when cancelled.
    QString chooseSite(const QString& current);
    bool showDialog(const ItemSelection& selection);
    bool showDialog(const QStringList& files);

private:
    bool run();
    FtpSite shownSite() const;
    void onComboChanged(int index);
    bool onSave();
    void onDel();
    void onEditorAccepted();

    void connectOrDisconnect();
    void cancelUpload();
    void showUploading(bool isUploading);

    const std::unique_ptr<Ui::DlgFtpClass> ui;
    QVector<FtpSite> m_sites;  // in combo box order
    QStringList m_files;
    FtpUploader* m_uploader = nullptr;  // during an upload
};
