// Named values in the order in which they were set: the settings of an action, or the options of a format.
#pragma once

#include <QByteArray>
#include <QPair>
#include <QVariant>
#include <QVector>
#include <array>

class QColor;

class ParamList {
public:
    typedef QPair<QByteArray, QVariant> Param;

    // For writing: a missing name is appended with an empty value.
    QVariant& operator[](const char* name);
    QVariant& operator[](const QString& name);

    // For reading: a missing name is reported on the standard output and gives an empty value.
    const QVariant& value(const char* name) const;
    const QVariant& operator[](const char* name) const { return value(name); }
    std::array<uint8_t, 4> color(const char* name) const;  // red, green, blue, alpha

    // These return whether the name exists, and leave the target unchanged if it does not.
    bool get(const char* name, QString& text) const;
    bool get(const char* name, QColor& color) const;
    const QVariant* find(const char* name) const;  // null when missing

    QVector<Param>::const_iterator begin() const { return m_params.begin(); }
    QVector<Param>::const_iterator end() const { return m_params.end(); }
    int size() const { return m_params.size(); }

private:
    QVector<Param> m_params;
};
