// The base class of all actions: a name, a settings panel, and the processing.
//
// One instance of each action is shared by all threads, so it holds only constants. The parameters come as a
// ParamList, and the picture as an argument.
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
    // ContentStays only for actions that leave everything at its place, or stretch the picture as a whole.
    // After the others a clipping path of the source no longer fits.
    enum Content { ContentMoves, ContentStays };
    struct Kind {
        Category category;
        Content content;

        Kind(Category category)
            : Kind(category, category == Map || category == Filter ? ContentStays : ContentMoves)
        {
        }
        Kind(Category category, Content content) : category(category), content(content) {}
    };

    // The name is translated in the context "Convert" wherever it is shown.
    ProcessBase(Kind kind, const char* name, const char* iconName = nullptr)
        : m_kind(kind), m_name(name), m_iconName(iconName)
    {
    }
    virtual ~ProcessBase() = default;
    ProcessBase(const ProcessBase&) = delete;
    ProcessBase& operator=(const ProcessBase&) = delete;

    Category category() const { return m_kind.category; }
    bool movesContent() const { return m_kind.content == ContentMoves; }
    const char* name() const { return m_name; }
    const char* iconName() const { return m_iconName; }  // null for none
    QString scriptName() const;                          // names the action in scripts

    // Returns a new panel, owned by the caller. Actions without parameters get a panel that says so.
    virtual QWidget* createPanel() const;
    virtual void setupPanel(QWidget*) const {}  // once, before the panel is filled
    virtual ParamList getParams(const QWidget* panel) const;
    virtual void setParams(QWidget* panel, const ParamList& params) const;
    // The panel's default values, overridden by the given ones. GUI thread only.
    ParamList withDefaults(const ParamList& given) const;

    // Changes the picture in place. Returns true on success, also if there was nothing to do. After a failure
    // the run continues with the picture as it is, and keeps the source.
    virtual bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                         const ProcessContext& context) const = 0;
    // The same inside a rectangle, for actions that support the parameter "process_rect".
    virtual bool processRect(const QString& source, TVK_BITMAP* bitmap, const QRect& rect,
                             const ParamList& params, const ProcessContext& context) const;

    virtual bool changesSize() const { return false; }
    // Updates the file information to describe the action's result; used for output names.
    virtual void updateFileInfo(TVK_FILEINFO&, const ParamList&) const {}
    // The action's options for an exported shell command; quote text and paths with shellWord. Empty if none.
    virtual QByteArray commandLine(const ParamList&) const { return {}; }
    // False only for those whose results always look as before. After the others no preview of the source may
    // stay in the metadata.
    virtual bool changesLook() const { return true; }

private:
    const Kind m_kind;
    const char* const m_name;
    const char* const m_iconName;
};

typedef QList<QPair<const ProcessBase*, ParamList>> ActionList;
