// Action parameters from and to text such as "width=800 ratio=true". Values are strings, as in scripts.
#pragma once

#include <QStringList>

#include "app/core/paramlist.h"

inline ParamList parseParams(const QString& text)
{
    ParamList params;
    for (const QString& param : text.split(' ', Qt::SkipEmptyParts))
        params[param.section('=', 0, 0)] = param.section('=', 1);
    return params;
}

inline QString paramsText(const ParamList& params)
{
    QStringList texts;
    for (const auto& [name, value] : params)
        texts += name + '=' + value.toString();
    return texts.join(' ');
}
