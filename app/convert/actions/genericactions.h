// Actions that only call one operation, without a value or with one. Most are a row in the rows.cpp of their
// category:
//
//     rows.add(QT_TRANSLATE_NOOP("Convert", "Emboss"), "-emboss", tvkEmboss);
//     rows.add(QT_TRANSLATE_NOOP("Convert", "Blur"), "-blur", tvkBlur, {0, 100});
//
// The token is the action's option on exported command lines; with an empty token it is not exported.
#pragma once

#include "app/convert/actions/registry.h"

struct IntRange {
    int minimum, maximum;
};

class ProcessConvertIntValueBase : public ProcessBase {
public:
    ProcessConvertIntValueBase(Category category, const char* name, const char* token, IntRange range,
                               const char* iconName)
        : ProcessBase(category, name, iconName), m_token(token), m_range(range)
    {
    }

    QWidget* createPanel() const override;
    bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override;
    QByteArray commandLine(const ParamList& params) const override;

private:
    virtual short apply(TVK_BITMAP* bitmap, const int rect[4], int value) const = 0;

    const char* const m_token;
    const IntRange m_range;
};

// An action with one real parameter, "value". Subclasses implement the processing.
class ProcessConvertDblValue : public ProcessBase {
public:
    struct Range {
        double minimum = 0, maximum = 5;
        const char* label = "";  // in place of "Intensity"
    };

    ProcessConvertDblValue(Kind kind, const char* name, const char* token, const Range& range)
        : ProcessBase(kind, name), m_token(token), m_range(range)
    {
    }

    QWidget* createPanel() const override;
    bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override;
    QByteArray commandLine(const ParamList& params) const override;

private:
    virtual short apply(TVK_BITMAP* bitmap, double value) const = 0;

    const char* const m_token;
    const Range m_range;
};

// Adds the rows of a category to the registry.
class ActionRows {
public:
    typedef short (*Plain)(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4]);
    typedef short (*WithValue)(TVK_BITMAP* from, TVK_BITMAP* to, const int rect[4], int value);
    typedef short (*WholeWithValue)(TVK_BITMAP* from, TVK_BITMAP* to, int value);

    ActionRows(ActionRegistry& actions, ProcessBase::Category category)
        : m_actions(actions), m_category(category)
    {
    }

    void add(const char* name, const char* token, Plain operation, const char* iconName = nullptr);
    void add(const char* name, const char* token, WithValue operation, IntRange range,
             const char* iconName = nullptr);
    void add(const char* name, const char* token, WholeWithValue operation, IntRange range);

private:
    ActionRegistry& m_actions;
    const ProcessBase::Category m_category;
};
