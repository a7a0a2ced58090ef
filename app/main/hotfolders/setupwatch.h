// Tells when the settings that the hot folders convert with are complete, and whether somebody uses the
// window.
//
// Whoever sets them up makes several changes, and a text that is being typed means nothing yet, also while
// its author looks something up in another window. But people leave as soon as they are done, and may leave
// anything open: every wait ends by itself.
#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QPointer>
#include <functional>

class QWidget;

class SetupWatch : public QObject {
public:
    struct Waits {                // milliseconds without a change
        int more = 15000;         // for the next one
        int unfinished = 120000;  // for the end of a text, a menu or a dialog
        int use = 60000;          // without a click or key: nobody is at work
    };
    static Waits waits;

    // The settings in any form that can be compared.
    typedef std::function<QByteArray()> Settings;
    explicit SetupWatch(const Settings& settings);
    QByteArray settings() const { return m_settings(); }

    void accept();  // the user has said that the settings are complete, and waits
    bool isComplete();
    bool isInUse(int patience = waits.use) const;

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void settle();
    void look();
    bool isUnfinished() const;
    void onFocusChanged(QWidget* now);
    void onTextFinished();

    const Settings m_settings;
    QByteArray m_seen;
    QElapsedTimer m_sinceChange;  // not running while they are complete
    QPointer<QWidget> m_field;    // has the focus, or had it before another program's window
    QByteArray m_beforeField;     // the settings when it got the focus
    QElapsedTimer m_sinceInput;   // of the user
};
