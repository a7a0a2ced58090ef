// What every action on pictures is: a name, a settings panel, and the work itself.
//
// One object of each action serves all threads at once. It holds constants only: values come as a ParamList,
// the picture as an argument.
#pragma once

#include <QList>
#include <QPair>
#include <QString>
#include <memory>

#include "app/convert/actions/processcontext.h"
#include "app/core/paramlist.h"
#include "libtvk/api/bitmap.h"
#include "libtvk/api/fileinfo.h"

class QRect;
class QWidget;

class ProcessBase {
public:
    enum Category { Image, Map, Filter, Misc };  // submenus of the window

    // The name is translated in the context "Convert" wherever it is shown.
    ProcessBase(Category category, const char* name, const char* iconName = nullptr)
        : m_category(category), m_name(name), m_iconName(iconName)
    {
    }
    virtual ~ProcessBase() = default;
    ProcessBase(const ProcessBase&) = delete;
    ProcessBase& operator=(const ProcessBase&) = delete;

    Category category() const { return m_category; }
    const char* name() const { return m_name; }
    const char* iconName() const { return m_iconName; }  // null for none
    QString scriptName() const;                          // names the action in scripts

    // A new panel, the caller's to delete. Actions without values have one that says so.
    virtual QWidget* createPanel() const;
    virtual void setupPanel(QWidget*) const {}  // once, before the panel is filled
    virtual ParamList getParams(const QWidget* panel) const;
    virtual void setParams(QWidget* panel, const ParamList& params) const;
    // The values of a new panel, and in their place those that are given. For the interface's thread.
    ParamList withDefaults(const ParamList& given) const;

    // Changes the picture in place. True means that it is as asked, also when nothing was to do. After false
    // the run goes on with the picture as it is, and keeps its source.
    virtual bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                         const ProcessContext& context) const = 0;
    // The same inside a rectangle, for actions that know the parameter "process_rect".
    virtual bool processRect(const QString& source, TVK_BITMAP* bitmap, const QRect& rect,
                             const ParamList& params, const ProcessContext& context) const;

    virtual bool changesSize() const { return false; }
    // Makes the information about a file that of its output, for output names.
    virtual void updateFileInfo(TVK_FILEINFO&, const ParamList&) const {}
    // Words for a POSIX shell: texts and paths go through shellWord. Empty when the action has none.
    virtual QByteArray commandLine(const ParamList&) const { return {}; }

private:
    const Category m_category;
    const char* const m_name;
    const char* const m_iconName;
};

typedef QList<QPair<const ProcessBase*, ParamList>> ActionList;
