/*
 * Evaluates text templates. A template is parsed once per thread, and TemplateGetString() then
 * walks its pieces in order, appending plain text, counters and token values to one string. A
 * group that ends without a value is cut off again at the position where it began. TemplateData
 * carries what the caller knows, and TemplateContext fetches the rest when a token asks for it.
 * For output names, single values are sanitised on insertion and the folders of the whole text are
 * filtered at the end.
 */
#include "app/meta/template/template.h"

#include <QCache>
#include <QDir>
#include <QFile>

#include "app/meta/codepages.h"
#include "app/meta/iptc/iptcfields.h"
#include "app/meta/options.h"
#include "app/meta/path.h"
#include "app/meta/template/templatecontext.h"
#include "app/meta/template/templateparser.h"
#include "app/meta/template/templatetokens.h"
#include "libtvk/api/load.h"

namespace {

// Templates change rarely, and are evaluated for thousands of files.
const ParsedTemplate& parsed(const QString& text)
{
    const int mostTemplates = 32;
    // One cache per thread needs no lock. The returned reference belongs to it and ends when later
    // templates push this one out, so it must not be kept.
    thread_local QCache<QString, ParsedTemplate> known(mostTemplates);
    ParsedTemplate* found = known.object(text);
    if (!found) {
        found = new ParsedTemplate(parseTemplate(text));
        // The cache takes ownership. It would delete an object that costs more than the limit at
        // once, but the default cost is 1, so `found` stays valid.
        known.insert(text, found);
    }
    return *found;
}

// Sanitises a value for a file name: text taken from a file must not affect the output folder.
QString asPartOfName(QString value)
{
    for (QChar& c : value) {
        if (c == '/' || c == '\\')
            c = '-';
        else if (c < ' ')
            c = ' ';
    }
    return value == "." || value == ".." ? QString("_") : value;
}

QString insertedValue(const TemplatePiece& piece, TemplateContext& context)
{
    const TemplateToken& token = *piece.token;
    QString value = token.value(context, token.argument, piece.text);
    // A date format such as "Y/m" gives "2024/05" and thereby a folder. Such values skip both the
    // replacing of slashes and the shortening.
    const bool mayMakeFolders =
        token.kind == TokenKind::Folder || (token.kind == TokenKind::Date && !piece.text.isEmpty());
    if (context.data.dateStyle == templateOutputName && !mayMakeFolders)
        value = asPartOfName(value);
    if (context.data.longestValue > 0 && !mayMakeFolders)
        value = shortened(value, context.data.longestValue);
    // Escaping comes last, since shortening could otherwise cut an "&lt;" in two.
    if (context.data.flags & templateEscapeTags)
        value.replace('<', "&lt;").replace('>', "&gt;");
    return value;
}

// Drops empty, "." and ".." folders, so that the name stays inside the output folder.
QString cleanOutputName(const QString& text, const TemplateContext& context)
{
    // "/a//../b/c" becomes "a/b/c": the ".." is dropped, not resolved against "a".
    QStringList parts = text.split('/');
    QString name = parts.takeLast();
    // A name such as ".profile" has an empty base, so the full name is used instead.
    if (name.trimmed().isEmpty())
        name = asPartOfName(context.base.isEmpty() ? context.name : context.base);
    QString clean;
    for (const QString& part : parts)
        if (!part.trimmed().isEmpty() && part != "." && part != "..")
            clean += part + '/';
    return clean + name;
}

}  // namespace

TemplateCache::~TemplateCache()
{
    tvkFileInformationFree(&m_info);
}

const TVK_FILEINFO* TemplateCache::get(const QString& path)
{
    const int anyFormat = -1;
    // Only the last path is remembered, including a failure, so an unreadable file is not tried
    // again for each token. A pointer returned earlier loses its data when another path is asked
    // for.
    if (path != m_path) {
        tvkFileInformationFree(&m_info);
        m_info = {};
        m_path = path;
        m_isRead = tvkFileInformation(QFile::encodeName(path), anyFormat, tvkLoadComments | tvkLoadMetadata,
                                      &m_info) == tvkOk;
    }
    return m_isRead ? &m_info : nullptr;
}

TemplateData::TemplateData(const QString& path, const TVK_BITMAP* bitmap) : path(path), bitmap(bitmap)
{
    setFileInfo(QFileInfo(path));
    if (!bitmap)
        return;
    // Borrowed from the bitmap, which must outlive this object's use.
    metadata = bitmap->Metadata;
    comment = fromCodePage(bitmap->Comment, metaOptions.commentCodePage);
}

void TemplateData::setFileInfo(const QFileInfo& info)
{
    flags |= templateHasFileInfo;
    fileInfo = info;
    path = QDir::toNativeSeparators(info.filePath());
}

void TemplateGetString(const QString& tmpl, QString& result, const QString& folder, const QString& name,
                       const TemplateData& data)
{
    TemplateContext context(folder + name, data);
    QString text;
    int groupStart = 0;
    bool groupHasValue = false;
    for (const TemplatePiece& piece : parsed(tmpl)) {
        const int before = text.size();
        switch (piece.kind) {
            case TemplatePiece::Text:
                text += piece.text;
                break;
            case TemplatePiece::Counter:
                // With "###" a counter of 7 gives "007", and 1234 is written in full.
                text += data.counter < 0
                            ? piece.text
                            : QString::number(data.counter).rightJustified(piece.text.size(), '0');
                groupHasValue |= data.counter >= 0;
                break;
            case TemplatePiece::Token:
                text += insertedValue(piece, context);
                groupHasValue |= text.size() > before;
                break;
            case TemplatePiece::GroupStart:
                groupStart = before;
                groupHasValue = false;
                break;
            case TemplatePiece::GroupEnd:
                // In "a((_{Name}))" the group starts at 1. If the token is empty, "a_" is cut back
                // to "a"; the plain "_" does not count as a value.
                if (!groupHasValue)
                    text.truncate(groupStart);
                break;
        }
    }
    result = data.dateStyle == templateOutputName ? cleanOutputName(text, context) : text;
}

bool TemplateNeedReadInfo(const QString& tmpl)
{
    for (const TemplatePiece& piece : parsed(tmpl))
        if (piece.kind == TemplatePiece::Token && piece.token->needsPicture())
            return true;
    return false;
}

QString TemplateGetToken(int id)
{
    // An id of 0 finds nothing, even if a token has that id.
    for (const TemplateToken& token : templateTokens())
        if (id && token.id == id)
            return token.name;
    return {};
}

QMap<int, QString> TemplateGetIPTCList()
{
    QMap<int, QString> tokens;
    for (const IptcField& field : iptcFields())
        if (field.token)
            tokens.insert(field.dataset, field.token);
    return tokens;
}
