/*
 * Saves a Script as an XML document and loads it again. ScriptWriter writes the actions first,
 * then an output element with the options and formats nested in it, and reports failure if a name
 * was unsuitable. Loading checks the raw bytes against limits before the parser sees them, looks
 * for the root element and lets readScriptBody sort the elements below it into the Script. The
 * loader that takes a path turns to importLegacyScript when the XML attempt yields nothing.
 */
#include "app/scripts/scriptfile.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>
#include <algorithm>

#include "app/core/files/safewrite.h"
#include "app/scripts/legacyimport.h"
#include "libtvk/core/metadata/xmlextent.h"

namespace {

const QLatin1String rootName("Pexolt_script");
const QLatin1String documentVersion("1.0");
const QLatin1String outputName("Output");
const QLatin1String optionsName("Options");
const int largestScript = 16 << 20;
const int mostAttributes = 1000;  // Qt compares each of an element with all others
const int mostNames = 100000, mostNamespaces = 100;
const int mostActions = 200;  // each gets a panel

// Whether reading it takes no longer than anybody waits. Declarations could stand for any amount of text.
bool isFitToRead(const QByteArray& text)
{
    const XmlExtent extent = extentOfXml({text.constData(), size_t(text.size())});
    return text.size() <= largestScript && !text.contains('\0') && !text.contains("<!ENTITY") &&
           !text.contains("<!ATTLIST") && extent.attributes <= mostAttributes && extent.names <= mostNames &&
           extent.namespaces <= mostNamespaces;
}

// QXmlStreamWriter accepts any name, even one that makes the document unreadable.
bool isXmlName(const QString& name)
{
    // Stricter than XML, which also allows colons and many other letters. \z, unlike $, does not
    // match before a final line break.
    static const QRegularExpression pattern("\\A[A-Za-z_][A-Za-z0-9_.-]*\\z");
    return pattern.match(name).hasMatch();
}

// Texts pasted from office programs separate lines and pages, and mark hyphens, by characters that XML does
// not know. One of them must not keep a whole set-up from being saved.
QString withoutControls(QString text)
{
    text.replace('\v', '\n').replace('\f', '\n');
    // Surrogates lie below 0xFFFE and pass, so characters beyond the first 65536 survive.
    const auto isUnknown = [](QChar c) {
        return (c < ' ' && c != '\t' && c != '\n' && c != '\r') || c.unicode() >= 0xFFFE;
    };
    text.resize(int(std::remove_if(text.begin(), text.end(), isUnknown) - text.begin()));
    return text;
}

class ScriptWriter {
public:
    explicit ScriptWriter(QIODevice& device) : m_xml(&device) {}

    bool write(const Script& script)
    {
        m_xml.writeStartDocument();
        m_xml.writeStartElement(rootName);
        m_xml.writeAttribute("version", documentVersion);
        m_xml.writeAttribute("name", script.name);
        m_xml.setAutoFormatting(true);
        // replace() changes its string in place, hence the copy. Reading does not turn the
        // underscores back: an action saved as "Add text" returns as "Add_text".
        for (const auto& [name, params] : script.actions)
            writeElement(QString(name).replace(' ', '_'), params);

        // Left open, so that the options and formats become its children. writeEndDocument()
        // closes it and the root.
        startElement(outputName, script.output);
        writeElement(optionsName, script.options);
        // A format that has options but an unsuitable name is still written, which makes the whole
        // save fail instead of losing the options silently.
        for (const auto& [name, params] : script.formats) {
            // Some short names begin with a digit. Those formats have no options to lose.
            if (params.size() || isXmlName(name))
                writeElement(name.toUpper(), params);
        }
        m_xml.writeEndDocument();
        return m_namesAreGood && !m_xml.hasError();
    }

private:
    void startElement(const QString& name, const ParamList& params)
    {
        // A bad name is remembered while writing goes on. The device has then received an unusable
        // document, and the result of write() is the sole sign of it.
        m_namesAreGood &= isXmlName(name);
        m_xml.writeStartElement(name);
        for (const auto& [key, value] : params) {
            m_namesAreGood &= isXmlName(key);
            m_xml.writeAttribute(key, withoutControls(value.toString()));
        }
    }

    void writeElement(const QString& name, const ParamList& params)
    {
        startElement(name, params);
        m_xml.writeEndElement();
    }

    QXmlStreamWriter m_xml;
    bool m_namesAreGood = true;
};

void readAttributes(const QXmlStreamReader& xml, ParamList& params)
{
    for (const QXmlStreamAttribute& attribute : xml.attributes())
        params[attribute.name().toString()] = attribute.value().toString();
}

void appendElement(const QXmlStreamReader& xml, NamedParams& list)
{
    list.append({xml.name().toString(), {}});
    readAttributes(xml, list.last().second);
}

// Nesting is ignored, except inside the output element.
void readScriptBody(QXmlStreamReader& xml, Script& script)
{
    bool isInOutput = false;
    // atEnd() also turns true at a parse error, which ends the loop and keeps what has been read
    // so far.
    while (!xml.atEnd()) {
        const QXmlStreamReader::TokenType token = xml.readNext();
        // Must come before the test below, which skips everything but start tags.
        if (token == QXmlStreamReader::EndElement && xml.name() == outputName)
            isInOutput = false;
        if (token != QXmlStreamReader::StartElement)
            continue;
        if (isInOutput && xml.name() == optionsName) {
            readAttributes(xml, script.options);
        } else if (isInOutput) {
            appendElement(xml, script.formats);
        } else if (xml.name() == outputName) {
            readAttributes(xml, script.output);
            isInOutput = true;
        } else {
            appendElement(xml, script.actions);
        }
    }
}

}  // namespace

bool saveScript(QIODevice& device, const Script& script)
{
    if (!(device.isOpen() ? device.isWritable() : device.open(QIODevice::WriteOnly)))
        return false;
    // A file buffers what is written, so a full disk may show only when the buffer is flushed.
    auto* const file = qobject_cast<QFileDevice*>(&device);
    return ScriptWriter(device).write(script) && (!file || file->flush());
}

bool saveScript(const QString& path, const Script& script)
{
    return writeSafely(path, [&](QIODevice& file) { return saveScript(file, script); });
}

std::optional<Script> loadScript(QIODevice& device)
{
    if (!(device.isOpen() ? device.isReadable() : device.open(QIODevice::ReadOnly)))
        return {};
    // One byte more than allowed, so that an oversized document fails the size test instead of
    // being cut off and parsed.
    const QByteArray text = device.read(largestScript + 1);
    if (!isFitToRead(text))
        return {};
    QXmlStreamReader xml(text);
    while (!xml.atEnd()) {
        // Other elements are passed over, not refused, so the script element may also lie inside
        // another one.
        if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != rootName ||
            xml.attributes().value("version") != documentVersion)
            continue;
        Script script;
        script.name = xml.attributes().value("name").toString();
        readScriptBody(xml, script);
        // With 201 actions the script is refused as a whole, not shortened.
        return script.actions.size() <= mostActions ? std::optional(script) : std::nullopt;
    }
    return {};
}

std::optional<Script> loadScript(const QString& path)
{
    if (!QFileInfo(path).isFile())  // opening a pipe would block
        return {};
    QFile file(path);
    const std::optional<Script> script = loadScript(file);
    return script ? script : importLegacyScript(path);
}
