// Windows of the program that are open at the same time share one settings file. Each writes only what has
// changed in it, so that the last to close brings nothing back.
#pragma once

#include <QMap>
#include <QVariant>
#include <functional>

class ChangedSettings {
public:
    // `save` writes all of its settings to the program's store, and is called now to learn what is unchanged.
    explicit ChangedSettings(std::function<void()> save);

    void write();

private:
    typedef QMap<QString, QVariant> Values;
    Values collect() const;

    const std::function<void()> m_save;
    Values m_written;
};
