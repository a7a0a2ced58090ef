// The program's top-level window: the frame around DlgConvert.
#pragma once

#include <QDialog>

class DlgConvert;

class ConvertDialog : public QDialog {
    Q_OBJECT

public:
    explicit ConvertDialog(QWidget* parent = nullptr);

    DlgConvert* mainWindow() const { return m_window; }
    void showDialog(const QString& scriptPath = {});
    void saveSettings() const;

    void reject() override;  // a run is stopped first, and the window closes when it has ended

private:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void onTitleChange(const QString& title);

    DlgConvert* const m_window;
};
