// Edits the account at the photo-album service.
#pragma once

#include <QDialog>
#include <memory>

struct PicasaSettings;

namespace Ui {
class DlgPicasaSettings;
}

class DlgPicasaSettings : public QDialog {
    Q_OBJECT

public:
    DlgPicasaSettings(const PicasaSettings& account, QWidget* parent);
    ~DlgPicasaSettings() override;

    void get(PicasaSettings& account) const;

private:
    const std::unique_ptr<Ui::DlgPicasaSettings> ui;
};
