/*
 * Links an action's parameters to its settings panel and supplies what simple actions inherit.
 * getParams and setParams work through DlgConvertPanel; any other widget, such as the plain label,
 * gives an empty list and ignores what is set. processRect hands a rectangle to process as one
 * more parameter.
 */
#include "app/convert/actions/processbase.h"

#include <QCoreApplication>
#include <QLabel>
#include <QRect>

#include "app/convert/actions/dlgconvertpanel.h"

// Built from the untranslated name, so scripts work in every language: "Oil painting 2" becomes
// "Oil_painting_2".
QString ProcessBase::scriptName() const
{
    return QString(m_name).replace(' ', '_').replace('/', '_');
}

QWidget* ProcessBase::createPanel() const
{
    auto* const label = new QLabel(QCoreApplication::translate("Convert", "No settings"));
    label->setMargin(label->fontMetrics().height() / 2);
    return label;
}

ParamList ProcessBase::getParams(const QWidget* panel) const
{
    const auto* const settings = qobject_cast<const DlgConvertPanel*>(panel);
    return settings ? settings->getParams() : ParamList();
}

void ProcessBase::setParams(QWidget* panel, const ParamList& params) const
{
    if (auto* const settings = qobject_cast<DlgConvertPanel*>(panel))
        settings->setParams(params);
}

ParamList ProcessBase::withDefaults(const ParamList& given) const
{
    // The defaults exist only in the widgets, so a temporary panel is created, set up and read,
    // and is deleted on return.
    const std::unique_ptr<QWidget> panel(createPanel());
    setupPanel(panel.get());
    ParamList params = getParams(panel.get());
    // Given values win, and names that the panel does not know are added.
    for (const auto& [name, value] : given)
        params[name.constData()] = value;
    return params;
}

bool ProcessBase::processRect(const QString& source, TVK_BITMAP* bitmap, const QRect& rect,
                              const ParamList& params, const ProcessContext& context) const
{
    ParamList withRect = params;
    // Without the parameter, ProcessRect yields null, which stands for the whole picture.
    if (!rect.isEmpty())
        withRect["process_rect"] = rect;
    return process(source, bitmap, withRect, context);
}
