/*
 * Detects changes by comparing the settings with the last ones seen, so isComplete() must be
 * called repeatedly: it looks, and settles once the latest change is old enough. Focus changes and
 * the return key end a text. An event filter on the application times the user's input separately.
 */
#include "app/main/hotfolders/setupwatch.h"

#include <QApplication>
#include <QLineEdit>

SetupWatch::Waits SetupWatch::waits;

SetupWatch::SetupWatch(const Settings& settings) : m_settings(settings)
{
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { onFocusChanged(now); });
    qApp->installEventFilter(this);
}

void SetupWatch::accept()
{
    settle();
    m_sinceInput.invalidate();
}

void SetupWatch::settle()
{
    m_seen = m_beforeField = m_settings();
    m_sinceChange.invalidate();
}

bool SetupWatch::isComplete()
{
    look();
    if (m_sinceChange.isValid() &&
        m_sinceChange.elapsed() >= (isUnfinished() ? waits.unfinished : waits.more))
        settle();
    return !m_sinceChange.isValid();
}

bool SetupWatch::isInUse(int patience) const
{
    return m_sinceInput.isValid() && m_sinceInput.elapsed() < patience;
}

bool SetupWatch::eventFilter(QObject*, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type == QEvent::MouseButtonPress || type == QEvent::KeyPress || type == QEvent::Wheel)
        m_sinceInput.start();
    return false;
}

void SetupWatch::look()
{
    const QByteArray settings = m_settings();
    if (settings == m_seen)
        return;
    m_seen = settings;
    m_sinceChange.start();
}

bool SetupWatch::isUnfinished() const
{
    // Focus alone does not make a text unfinished; the settings must also have changed since
    // m_beforeField.
    const bool isTyped =
        m_field && m_field->testAttribute(Qt::WA_InputMethodEnabled) && m_seen != m_beforeField;
    return isTyped || QApplication::activePopupWidget() || QApplication::activeModalWidget();
}

void SetupWatch::onFocusChanged(QWidget* now)
{
    // Null when another program gets the focus. m_field stays, so a text begun there still counts
    // as unfinished.
    if (!now || now == m_field)
        return;
    m_field = now;
    onTextFinished();
    auto* line = qobject_cast<QLineEdit*>(now);
    if (!line)  // of a combo or spin box
        line = now->findChild<QLineEdit*>({}, Qt::FindDirectChildrenOnly);
    // A field can get the focus many times; without UniqueConnection each time would add another
    // call.
    if (line)
        connect(line, &QLineEdit::returnPressed, this, &SetupWatch::onTextFinished, Qt::UniqueConnection);
}

// The next field may follow at once.
void SetupWatch::onTextFinished()
{
    look();
    m_beforeField = m_seen;
    // Gives the next field the whole shorter wait. Otherwise a text last changed 40 seconds ago
    // would count as complete at once.
    if (m_sinceChange.isValid())
        m_sinceChange.start();
}
