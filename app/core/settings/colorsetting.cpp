/*
 * Converts colours to and from the text kept in the store, and gives the fallback when that text
 * has the wrong number of parts or a level outside 0 to 255.
 */
#include "app/core/settings/colorsetting.h"

#include <QSettings>
#include <QStringList>

QString colorText(const QColor& color)
{
    return color.isValid() ? QString("%1 %2 %3").arg(color.red()).arg(color.green()).arg(color.blue())
                           : QString();
}

void saveColorSetting(QSettings& store, const QString& key, const QColor& color, bool keepAlpha)
{
    const QString text = colorText(color);
    store.setValue(key, keepAlpha && color.isValid() ? text + ' ' + QString::number(color.alpha()) : text);
}

QColor loadColorSetting(const QSettings& store, const QString& key, const QColor& fallback, bool keepAlpha)
{
    // An invalid fallback becomes an empty text, which splits into a single part, so the size
    // check below returns the fallback itself.
    const QStringList parts = store.value(key, colorText(fallback)).toString().split(' ');
    const int alphaPart = 3;
    if (parts.size() != alphaPart && !(keepAlpha && parts.size() == alphaPart + 1))
        return fallback;

    // Alpha starts at 255, so a text of three parts such as "10 20 30" gives an opaque colour. A
    // part that is no number counts as 0.
    int levels[4] = {0, 0, 0, 255};
    for (int i = 0; i < parts.size(); ++i) {
        levels[i] = parts[i].toInt();
        if (levels[i] < 0 || levels[i] > 255)
            return fallback;
    }
    return QColor(levels[0], levels[1], levels[2], levels[3]);
}
