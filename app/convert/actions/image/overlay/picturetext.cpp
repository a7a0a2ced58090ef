/*
 * Collects the picture, its index and its output name for the template, with a cache that lives
 * for this one call, and returns the expanded text.
 */
#include "app/convert/actions/image/overlay/picturetext.h"

#include "app/meta/template/template.h"

QString pictureText(const QString& tmpl, const QString& source, const TVK_BITMAP* bitmap,
                    const ProcessContext& context)
{
    TemplateData data(source, bitmap);
    data.counter = context.index;
    data.outputName = context.outputName;
    TemplateCache cache;
    data.cache = &cache;
    QString text;
    TemplateGetString(tmpl, text, {}, source, data);
    return text;
}
