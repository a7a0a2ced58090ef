// Edits the account at the photo-album service.
#pragma once

#include <QDialog>
#include <memory>
#include <optional>

#include "app/output/photoservices/picasa.h"

namespace Ui {
class DlgPicasaSettings;
}

class DlgPicasaSettings : public QDialog {
    Q_OBJECT

public:
    DlgPicasaSettings(const PicasaSettings& account, QWidget* parent);
    ~DlgPicasaSettings() override;

    void get(PicasaSettings& account) const;

    static std::optional<PicasaSettings> editStored(QWidget* parent);  // empty when cancelled

private:
    const std::unique_ptr<Ui::DlgPicasaSettings> ui;
};
