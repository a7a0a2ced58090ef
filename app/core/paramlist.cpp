/*
 * Keeps the pairs in a vector that is searched from the front, so a lookup slows down with the
 * number of names. Names are compared with their case.
 */
#include "app/core/paramlist.h"

#include <QColor>
#include <cstdio>

QVariant& ParamList::operator[](const char* name)
{
    for (Param& param : m_params) {
        if (param.first == name)
            return param.second;
    }
    // Appending can move the contents, so references and pointers obtained earlier must not be
    // used after a new name was added.
    m_params.append(Param(name, QVariant()));
    return m_params.last().second;
}

QVariant& ParamList::operator[](const QString& name)
{
    return (*this)[name.toLatin1().constData()];
}

const QVariant* ParamList::find(const char* name) const
{
    for (const Param& param : m_params) {
        if (param.first == name)
            return &param.second;
    }
    return nullptr;
}

const QVariant& ParamList::value(const char* name) const
{
    static const QVariant empty;
    if (const QVariant* const found = find(name))
        return *found;
    puts("#### PARAMS: ERROR!!!!!");
    return empty;
}

std::array<uint8_t, 4> ParamList::color(const char* name) const
{
    // A missing name gives an invalid QColor, which reads as opaque black: 0, 0, 0, 255.
    const QColor color = value(name).value<QColor>();
    return {uint8_t(color.red()), uint8_t(color.green()), uint8_t(color.blue()), uint8_t(color.alpha())};
}

bool ParamList::get(const char* name, QString& text) const
{
    const QVariant* const found = find(name);
    // An existing value that cannot be converted still replaces the text, by an empty one.
    if (found)
        text = found->toString();
    return found;
}

bool ParamList::get(const char* name, QColor& color) const
{
    const QVariant* const found = find(name);
    if (found)
        color = found->value<QColor>();
    return found;
}
