#include "app/main/window/unseenerrors.h"

#include <QDir>
#include <QEvent>

#include "app/core/settings/settingshelper.h"
#include "app/main/window/dlgconvert.h"
#include "app/main/window/statusform.h"
#include "ui_dlgconvert.h"

namespace {

const char* const undeliveredKey = "Undelivered";

}  // namespace

UnseenErrors::UnseenErrors(const Ui::DlgConvertClass& form, StatusForm& status) : ui(&form), m_status(status)
{
    connect(ui->tabWidget, &QTabWidget::currentChanged, this, &UnseenErrors::onPageChanged);
    ui->teLog->installEventFilter(this);
    ui->teLog->viewport()->installEventFilter(this);

    for (const QString& folder : SettingsHelper("Convert").value(undeliveredKey).toStringList()) {
        if (QDir(folder).exists())
            m_undelivered += folder;
    }
    if (m_undelivered.isEmpty())
        return;
    m_status.log(undeliveredText(m_undelivered) + '\n');
    show(m_undelivered.size());
}

void UnseenErrors::onConvert()
{
    if (m_isPageOpen)
        markSeen();
}

void UnseenErrors::beginRun()
{
    m_earlierCount = m_areSeen ? 0 : m_count;
    show(0);
}

void UnseenErrors::show(int count)
{
    if (count > 0)
        m_areSeen = false;
    m_count = m_earlierCount + count;
    m_status.showErrors(m_count);
}

void UnseenErrors::addUndelivered(const QString& folder)
{
    m_areSeen = false;
    m_undelivered += folder;
    SettingsHelper("Convert").setValue(undeliveredKey, m_undelivered);
}

QString UnseenErrors::undeliveredText(const QStringList& folders)
{
    return tr("The finished pictures were not delivered. They are kept here:\n%1").arg(folders.join('\n'));
}

void UnseenErrors::markSeen(const QStringList& undelivered)
{
    QStringList others;
    for (const QString& folder : qAsConst(m_undelivered)) {
        if (!undelivered.contains(folder))
            others += folder;
    }
    m_areSeen = others.isEmpty();
    if (others == m_undelivered)
        return;
    m_undelivered = others;
    SettingsHelper("Convert").setValue(undeliveredKey, m_undelivered);
}

bool UnseenErrors::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::MouseButtonPress || type == QEvent::KeyPress || type == QEvent::Wheel)
        markSeen();
    return false;
}

void UnseenErrors::onPageChanged()
{
    const bool wasOpen = std::exchange(m_isPageOpen, ui->tabWidget->currentIndex() == DlgConvert::StatusPage);
    if (wasOpen)
        markSeen();
}
