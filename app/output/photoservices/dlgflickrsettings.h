// Lists the accounts at the photo-sharing service, and adds or removes them.
#pragma once

#include <QDialog>
#include <memory>

#include "app/output/photoservices/flickr.h"

namespace Ui {
class DlgFlickrSettings;
}

class DlgFlickrSettings : public QDialog {
    Q_OBJECT

public:
    explicit DlgFlickrSettings(QWidget* parent);
    ~DlgFlickrSettings() override;

    // Runs the dialog. If it is cancelled, the accounts are unchanged and the result is empty.
    QString chooseAccount(FlickrAccounts& accounts, const QString& current);
    static QString chooseStored(const QString& current, QWidget* parent);

private:
    void onNewUser();
    void onDelUser();
    void onAuthorisationNeeded(const QString& frob);
    void onLogged(const QString& userName, const QString& fullName, const QString& token);
    void onError(int code, const QString& message);
    void showSigningIn(bool isSigningIn);

    const std::unique_ptr<Ui::DlgFlickrSettings> ui;
    Flickr m_client;
};
