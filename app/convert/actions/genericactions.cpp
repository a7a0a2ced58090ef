/*
 * Implements the actions that wrap a single operation and the ActionRows::add overloads that
 * create them. The overload chosen by the operation's signature picks the wrapper class, and the
 * new action is appended to the registry. For operations with a value, the base class reads
 * "value", refuses one below the minimum and hands the rest to the subclass through the virtual
 * apply. Operations report success as 0, which each process turns into true. Names and tokens are
 * kept as bare pointers, so callers pass string literals or other text that outlives the actions.
 */
#include "app/convert/actions/genericactions.h"

#include "app/convert/actions/processrect.h"
#include "app/panels/actions/valuepanels.h"

namespace {

// An empty token gives an empty result instead of a lone value, which keeps the action out of
// exported command lines. Otherwise "-blur" and 30 become "-blur 30".
QByteArray withValue(const char* token, const QByteArray& value)
{
    return *token ? QByteArray(token) + ' ' + value : QByteArray();
}

class ProcessConvertNoParams : public ProcessBase {
public:
    ProcessConvertNoParams(Category category, const char* name, const char* token,
                           ActionRows::Plain operation, const char* iconName)
        : ProcessBase(category, name, iconName), m_token(token), m_operation(operation)
    {
    }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList&, const ProcessContext&) const override
    {
        // These actions have no parameters to take a rectangle from, so the operation gets a null
        // one.
        return !m_operation(bitmap, nullptr, nullptr);
    }

    QByteArray commandLine(const ParamList&) const override { return m_token; }

private:
    const char* const m_token;
    const ActionRows::Plain m_operation;
};

// Adds only the call of the operation; reading and checking the value are left to the base class.
class ProcessConvertIntValue : public ProcessConvertIntValueBase {
public:
    ProcessConvertIntValue(Category category, const char* name, const char* token,
                           ActionRows::WithValue operation, IntRange range, const char* iconName)
        : ProcessConvertIntValueBase(category, name, token, range, iconName), m_operation(operation)
    {
    }

private:
    short apply(TVK_BITMAP* bitmap, const int rect[4], int value) const override
    {
        return m_operation(bitmap, nullptr, rect, value);
    }

    const ActionRows::WithValue m_operation;
};

// For operations that take no rectangle.
class ProcessConvertIntValue2 : public ProcessConvertIntValueBase {
public:
    ProcessConvertIntValue2(Category category, const char* name, const char* token,
                            ActionRows::WholeWithValue operation, IntRange range)
        : ProcessConvertIntValueBase(category, name, token, range, nullptr), m_operation(operation)
    {
    }

private:
    // The rectangle that the base class hands over is dropped, because the operation has no
    // argument for it.
    short apply(TVK_BITMAP* bitmap, const int*, int value) const override
    {
        return m_operation(bitmap, nullptr, value);
    }

    const ActionRows::WholeWithValue m_operation;
};

}  // namespace

QWidget* ProcessConvertIntValueBase::createPanel() const
{
    // The label stays empty, as an IntRange has none to offer.
    return createValuePanel(ValueRow<int>{{}, m_range.minimum, m_range.maximum});
}

bool ProcessConvertIntValueBase::process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                                         const ProcessContext& context) const
{
    const int value = params["value"].toInt();
    // Only the minimum is checked here; the maximum just limits the panel. With a range of 0 to
    // 100, a value of -1 fails before the bitmap is touched, and 0 is accepted.
    if (value < m_range.minimum)
        return context.failBelowRange();
    return !apply(bitmap, ProcessRect(params).data(), value);
}

QByteArray ProcessConvertIntValueBase::commandLine(const ParamList& params) const
{
    return withValue(m_token, QByteArray::number(params["value"].toInt()));
}

QWidget* ProcessConvertDblValue::createPanel() const
{
    return createValuePanel(ValueRow<double>{m_range.label, m_range.minimum, m_range.maximum});
}

// Unlike the variant for whole numbers, it passes no rectangle on to apply.
bool ProcessConvertDblValue::process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                                     const ProcessContext& context) const
{
    const double value = params["value"].toDouble();
    // Written so that NaN, for which the comparison is false, also ends in the failure.
    return value >= m_range.minimum ? !apply(bitmap, value) : context.failBelowRange();
}

QByteArray ProcessConvertDblValue::commandLine(const ParamList& params) const
{
    return withValue(m_token, QByteArray::number(params["value"].toDouble()));
}

void ActionRows::add(const char* name, const char* token, Plain operation, const char* iconName)
{
    m_actions.push_back(
        std::make_unique<ProcessConvertNoParams>(m_category, name, token, operation, iconName));
}

void ActionRows::add(const char* name, const char* token, WithValue operation, IntRange range,
                     const char* iconName)
{
    m_actions.push_back(
        std::make_unique<ProcessConvertIntValue>(m_category, name, token, operation, range, iconName));
}

void ActionRows::add(const char* name, const char* token, WholeWithValue operation, IntRange range)
{
    m_actions.push_back(std::make_unique<ProcessConvertIntValue2>(m_category, name, token, operation, range));
}
