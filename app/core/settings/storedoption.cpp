/*
 * Checks a QVariant against a row's range and converts it to the member's type, with one
 * takeValue() overload for each type the variant in StoredOption can point to. setOption() calls
 * the overload with the new value and, if that is refused, again with the row's default. Numbers
 * share takeNumber(), texts share isText(), and sizes, fonts, rectangles and maps must already
 * hold the exact type. A target is assigned only after the last check.
 */
#include "app/core/settings/storedoption.h"

#include <cmath>

namespace {

bool isWithin(double number, const OptionRange& range)
{
    return number >= range.least && number <= range.most;  // also false for NaN
}

template <class Number>
bool takeNumber(const QVariant& value, const OptionRange& range, Number& target)
{
    typedef std::numeric_limits<Number> Limits;
    bool isNumber = false;
    const double number = value.toDouble(&isNumber);
    // The second range is the type's own and guards the cast below: a row without a range would
    // let 3e9 through to an int, where the conversion is undefined.
    if (!isNumber || !isWithin(number, range) || !isWithin(number, {Limits::lowest(), Limits::max()}))
        return false;
    // 2.0 is taken as 2, but 2.5 is refused rather than cut off.
    if (Limits::is_integer && number != std::trunc(number))
        return false;
    target = Number(number);
    return true;
}

template <class Type>
bool takeSameType(const QVariant& value, Type& target)
{
    if (value.userType() != qMetaTypeId<Type>())
        return false;
    target = value.value<Type>();
    return true;
}

bool isText(const QVariant& value, const OptionRange& range)
{
    // A text with commas that was written without quotes arrives as a list.
    return value.isValid() && value.type() != QVariant::StringList && value.canConvert(QVariant::String) &&
           value.toString().size() <= range.most;
}

}  // namespace

bool takeValue(const QVariant& value, const OptionRange&, bool& target)
{
    // An invalid value gives an empty text, which matches none of the four words.
    const QString text = value.toString();
    const bool isTrue = text == "1" || !text.compare("true", Qt::CaseInsensitive);
    if (!isTrue && text != "0" && text.compare("false", Qt::CaseInsensitive))
        return false;
    target = isTrue;
    return true;
}

bool takeValue(const QVariant& value, const OptionRange& range, int& target)
{
    return takeNumber(value, range, target);
}

bool takeValue(const QVariant& value, const OptionRange& range, unsigned& target)
{
    return takeNumber(value, range, target);
}

bool takeValue(const QVariant& value, const OptionRange& range, float& target)
{
    return takeNumber(value, range, target);
}

bool takeValue(const QVariant& value, const OptionRange& range, double& target)
{
    return takeNumber(value, range, target);
}

bool takeValue(const QVariant& value, const OptionRange& range, QString& target)
{
    if (!isText(value, range))
        return false;
    target = value.toString();
    return true;
}

bool takeValue(const QVariant& value, const OptionRange& range, QByteArray& target)
{
    if (!isText(value, range))
        return false;
    target = value.toByteArray();
    return true;
}

bool takeValue(const QVariant& value, const OptionRange& range, QSize& target)
{
    // A value that is no size gives -1 x -1, which a range from 0 refuses; takeSameType() refuses
    // it under wider ranges.
    const QSize size = value.toSize();
    return isWithin(size.width(), range) && isWithin(size.height(), range) && takeSameType(value, target);
}

bool takeValue(const QVariant& value, const OptionRange&, QFont& target)
{
    return takeSameType(value, target);
}

bool takeValue(const QVariant& value, const OptionRange&, QRect& target)
{
    return takeSameType(value, target);
}

bool takeValue(const QVariant& value, const OptionRange&, QVariantMap& target)
{
    return takeSameType(value, target);
}
