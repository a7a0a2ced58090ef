// Colours are stored as text: red, green, blue and, where it is kept, alpha, with a blank between them.
#pragma once

#include <QColor>
#include <QString>

class QSettings;

QString colorText(const QColor& color);  // without alpha; empty for an invalid colour
void saveColorSetting(QSettings& store, const QString& key, const QColor& color, bool keepAlpha);
QColor loadColorSetting(const QSettings& store, const QString& key, const QColor& fallback, bool keepAlpha);
