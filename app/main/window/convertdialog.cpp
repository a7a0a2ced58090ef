#include "app/main/window/convertdialog.h"

#include <QKeyEvent>
#include <QPushButton>
#include <QVBoxLayout>

#include "app/main/window/dlgconvert.h"
#include "app/platform/endsignals.h"

ConvertDialog::ConvertDialog(QWidget* parent) : QDialog(parent, Qt::Window), m_window(new DlgConvert(this))
{
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(m_window);
    setWindowTitle(m_window->windowTitle());
    // The Enter key in a field must not press whatever button comes first.
    for (QPushButton* const button : findChildren<QPushButton*>())
        button->setAutoDefault(false);

    connect(m_window, &DlgConvert::rejected, this, &ConvertDialog::reject);
    connect(m_window, &DlgConvert::titleChangeRequest, this, &ConvertDialog::onTitleChange);
}

void ConvertDialog::showDialog(const QString& scriptPath)
{
    m_window->create(scriptPath);
    show();
}

void ConvertDialog::saveSettings() const
{
    m_window->saveSettings();
}

void ConvertDialog::reject()
{
    if (m_window->requestClose())
        QDialog::reject();
}

void ConvertDialog::closeEvent(QCloseEvent* event)
{
    if (!isProgramEnding() && !m_window->mayClose())
        event->ignore();
    else
        QDialog::closeEvent(event);
}

void ConvertDialog::keyPressEvent(QKeyEvent* event)
{
    if (!event->matches(QKeySequence::Cancel))
        QDialog::keyPressEvent(event);
}

// The window manager finds a place. Qt would centre a dialog, which on a small screen puts the title bar
// above the top edge.
void ConvertDialog::showEvent(QShowEvent*) {}

void ConvertDialog::onTitleChange(const QString& title)
{
    setWindowTitle(title);
}
