// The templates for the text lines under thumbnails.
#include "app/meta/template/template.h"

#include <QLocale>

#include "app/meta/path.h"

namespace {

enum Label : unsigned {
    labelBaseName = 0,
    labelName = 1,
    labelCreated = 2,
    labelExifModified = 39,
    labelFirstCustom = 54,
    labelLastCustom = 58,
};

bool isCustom(unsigned label)
{
    return label >= labelFirstCustom && label <= labelLastCustom;
}

}  // namespace

// Chooses a template by label and has it expanded for data.path. The five custom labels index into
// custom: 56 takes entry 2, and a missing entry gives an empty string. Folders get no custom text,
// and other labels leave the template empty. A negative label becomes huge in the unsigned cast,
// so isCustom() rejects it.
void TemplateGetStringFromIndex(int label, QString& result, const TemplateData& data,
                                const QVector<QString>& custom)
{
    QString tmpl;
    if (label == labelBaseName)
        tmpl = "{Filename}";
    else if (label == labelName)
        tmpl = "{Filename With Ext}";
    else if (label == labelCreated)
        tmpl = "{Creation Date}";
    else if (label == labelExifModified)
        tmpl = "{EXIF:Date modified}";
    else if (isCustom(unsigned(label)) && !(data.flags & templateIsFolder))
        tmpl = custom.value(label - labelFirstCustom);
    TemplateGetString(tmpl, result, QString(), data.path, data);
}

// Custom labels count without a look at their template, which may hold any token.
bool TemplateNeedInfo(unsigned label)
{
    return label == labelExifModified || isCustom(label);
}

bool TemplateIsFilename(unsigned label)
{
    return label == labelBaseName || label == labelName;
}

QString TemplateGetFilename(unsigned label, const QString& name)
{
    QString base;
    splitPathname(name, nullptr, &base, nullptr);
    return label == labelBaseName ? base : label == labelName ? name : QString();
}
