/*
 * Reads, changes and writes the XMP of a picture with the Exempi toolkit. The constructor parses
 * the packet of a metadata list, and changes stay in memory, noted in m_changed, until toData()
 * stores them. Paths such as "dc.subject" are split by Property into a namespace and a name;
 * values() and setValues() do most of the work behind the other getters and setters, while
 * texts(), properties() and removeTags() walk through the packet. initStatic() has to come first:
 * without the toolkit there is no packet, reading gives nothing and changes do nothing.
 */
#include "app/meta/xmp/xmpmeta.h"

#include <exempi/xmp.h>

#include <QRegularExpression>
#include <cstdio>
#include <new>

#include "app/meta/iptc/iptcfields.h"
#include "app/meta/xmp/xmppacket.h"
#include "libtvk/core/metadata/measure.h"

namespace {

// True between a successful initStatic() and exitStatic(). Outside of that a new XmpMeta gets no
// packet and a Property stays unknown.
bool isRunning = false;

// Owns a toolkit string, for use as an output parameter.
class ToolkitText {
public:
    ToolkitText() : m_text(xmp_string_new()) {}
    ~ToolkitText() { xmp_string_free(m_text); }
    ToolkitText(const ToolkitText&) = delete;
    ToolkitText& operator=(const ToolkitText&) = delete;

    operator XmpStringPtr() const { return m_text; }
    // Holds only until the string is filled again, so callers copy the text at once.
    const char* get() const { return xmp_string_cstr(m_text); }
    int size() const { return int(xmp_string_len(m_text)); }

private:
    XmpStringPtr m_text;
};

// A walk through a packet. The toolkit catches its exceptions everywhere but here, and nobody else knows
// them.
class Walk {
public:
    Walk(XmpPtr packet, unsigned options)
        : m_iterator(packet ? xmp_iterator_new(packet, nullptr, nullptr, XmpIterOptions(options)) : nullptr)
    {
    }
    ~Walk()
    {
        if (m_iterator)
            xmp_iterator_free(m_iterator);
    }
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;

    bool next(XmpStringPtr schema, XmpStringPtr path, XmpStringPtr text)
    {
        try {
            return m_iterator && xmp_iterator_next(m_iterator, schema, path, text, nullptr);
        } catch (...) {
            // Returning false would pass for the end of the packet, and the caller would take half
            // a walk for a whole one.
            throw std::bad_alloc();
        }
    }
    // Only for use after next() has returned true, as the iterator is not checked here.
    void skipSubtree() { xmp_iterator_skip(m_iterator, XMP_ITER_SKIPSUBTREE); }

private:
    XmpIteratorPtr m_iterator;
};

// A property's namespace URI and local name.
struct Property {
    explicit Property(const std::string& path)
    {
        // Only the first point separates: "mwg-rs.Regions/mwg-rs:RegionList[1]" has the prefix
        // "mwg-rs", and the rest is a path for the toolkit. Without a point or with an
        // unregistered prefix both members stay empty, and isKnown() is false.
        const size_t point = path.find('.');
        ToolkitText uri;
        if (!isRunning || point == std::string::npos ||
            !xmp_prefix_namespace_uri(path.substr(0, point).c_str(), uri))
            return;
        schema = uri.get();
        name = path.substr(point + 1);
    }
    bool isKnown() const { return !schema.empty() && !name.empty(); }

    std::string schema, name;
};

// Tells setValues() how to store a property. A list that is named neither here nor among the IPTC
// fields would be written as plain text, where each value replaces the one before.
XmpForm formOf(const std::string& path)
{
    if (path == "lr.hierarchicalSubject")
        return XmpForm::Unordered;
    if (path == "exif.UserComment" || path == "xmpRights.UsageTerms")
        return XmpForm::LocalText;
    for (const IptcField& field : iptcFields())
        if (field.property && path == field.property)
            return field.form;
    return XmpForm::Text;
}

// XML does not allow most control characters.
QByteArray xmlText(const QString& text)
{
    QString allowed = text;
    // A blank in their place keeps words apart. U+FFFE and U+FFFF are not allowed either.
    for (QChar& c : allowed)
        if ((c < ' ' && c != '\t' && c != '\n' && c != '\r') || c >= QChar(0xfffe))
            c = ' ';
    return allowed.toUtf8();
}

}  // namespace

bool XmpMeta::initStatic()
{
    // Property finds a namespace by its prefix, so the prefixes used in paths must be known to the
    // toolkit. A prefix stands for one URI, which is why the spelling with a slash at its end
    // needs another.
    static const char* const namespaces[][2] = {
        {"http://ns.pexolt.com/qndrl/1.0/", "qndrl"},
        {"http://cipa.jp/exif/1.0/", "exifEX"},
        {"http://ns.adobe.com/lightroom/1.0/", "lr"},
        {"http://www.metadataworkinggroup.com/schemas/regions/", "mwg-rs"},
        {"http://ns.adobe.com/xmp/sType/Area#", "stArea"},
        {"http://ns.microsoft.com/photo/1.0", "MicrosoftPhoto"},
        {"http://ns.microsoft.com/photo/1.0/", "MicrosoftPhoto2"},  // some programs write it so
        {"http://ns.microsoft.com/photo/1.2/", "MP"},
        {"http://ns.microsoft.com/photo/1.2/t/RegionInfo#", "MPRI"},
        {"http://ns.microsoft.com/photo/1.2/t/Region#", "MPReg"},
    };
    isRunning = xmp_init();
    if (!isRunning)
        fprintf(stderr, "The XMP toolkit does not start: no XMP\n");
    for (const auto& entry : namespaces)
        if (isRunning)
            xmp_register_namespace(entry[0], entry[1], nullptr);
    return isRunning;
}

// Objects with a packet should be gone by then, as their destructor still hands it to the toolkit.
void XmpMeta::exitStatic()
{
    if (isRunning)
        xmp_terminate();
    isRunning = false;
}

XmpMeta::XmpMeta() : m_packet(isRunning ? xmp_new_empty() : nullptr) {}

// Starts with an empty packet, so a list without XMP is no damage and can get its first
// properties. As the other constructor has finished by then, the destructor frees the packet even
// if parsing throws.
XmpMeta::XmpMeta(const _tvk_metadatentry* list) : XmpMeta()
{
    const _tvk_metadatentry* const entry = tvkMetadataGetConst(list, tvkMetaXmp);
    if (m_packet && entry)
        m_damaged = !parse(QByteArray(reinterpret_cast<const char*>(entry->Data), entry->Size));
}

XmpMeta::~XmpMeta()
{
    if (m_packet)
        xmp_free(m_packet);
}

bool XmpMeta::parse(QByteArray packet)
{
    // Cut off the padding: most packets end in kilobytes of blanks, which take longer to parse than the
    // content.
    const int lastTag = packet.lastIndexOf("</");
    // Also cuts off the processing instruction that ends a packet: of "</x:xmpmeta>", blanks and
    // "<?xpacket end='w'?>" only the tag remains. Without a closing tag the text is left whole.
    const int end = lastTag < 0 ? -1 : packet.indexOf('>', lastTag);
    if (end >= 0)
        packet.truncate(end + 1);
    // A zero byte means an encoding other than UTF-8, which cannot be measured.
    if ((end >= 0 && !addOuterElement(&packet)) || packet.contains('\0') ||
        !tvkIsXmpFitToParse({packet.constData(), size_t(packet.size())}))
        return false;
    // Only the toolkit sees the guards; text() takes them out again.
    packet = withLanguageGuards(packet);
    return xmp_parse(m_packet, packet.constData(), size_t(packet.size()));
}

QByteArray XmpMeta::text() const
{
    const uint32_t padding = 1;  // 0 asks for two kilobytes of padding, which may not fit into a JPEG file
    ToolkitText text;
    if (!isReadable() || !xmp_serialize(m_packet, text, XMP_SERIAL_USECOMPACTFORMAT, padding))
        return {};
    const QByteArray packet = withoutLanguageGuards(QByteArray(text.get(), text.size()));
    // Reads the result back with the checks of parse(), so that a packet that this class could not
    // open later is not handed out. The empty result is null, which toData() tests.
    return XmpMeta().parse(packet) ? packet : QByteArray();
}

bool XmpMeta::toData(_tvk_metadatentry*& list) const
{
    const QByteArray packet = text();
    // The entry is asked for only when there is a text, so a failure before that leaves the list
    // as it was.
    _tvk_metadatentry* const entry = packet.isNull() ? nullptr : tvkMetadataGet(&list, tvkMetaXmp, true);
    return entry && tvkMetadataSet(entry, packet.constData(), packet.size());
}

QStringList XmpMeta::values(const std::string& path) const
{
    const Property property(path);
    const char* const schema = property.schema.c_str();
    const char* const name = property.name.c_str();
    ToolkitText text;
    uint32_t form = 0;
    if (!m_packet || !property.isKnown() || !xmp_get_property(m_packet, schema, name, text, &form))
        return {};

    QStringList values;
    // For the toolkit, a text in several languages is an array too, but here it counts as one
    // value: that of the default language, which replaces what xmp_get_property() put into `text`.
    const bool isList = XMP_IS_PROP_ARRAY(form) && !XMP_IS_ARRAY_ALTTEXT(form);
    if (XMP_IS_ARRAY_ALTTEXT(form))
        xmp_get_localized_text(m_packet, schema, name, "", "x-default", nullptr, text, nullptr);
    if (!isList)
        values.append(QString::fromUtf8(text.get()));
    // Items count from 1, and the first one that is missing ends the loop.
    for (int i = 1; isList && xmp_get_array_item(m_packet, schema, name, i, text, nullptr); ++i)
        values.append(QString::fromUtf8(text.get()));
    // An empty property thus reads like a missing one, and setValues() without values does not
    // count as a change to it.
    values.removeAll(QString());
    return values;
}

void XmpMeta::setValues(const std::string& path, const QStringList& values)
{
    const Property property(path);
    // Equal values return before m_changed is set, so that setting what is already there does not
    // cause the packet to be written.
    if (!m_packet || !property.isKnown() || this->values(path) == values)
        return;
    m_changed = true;
    const char* const schema = property.schema.c_str();
    const char* const name = property.name.c_str();
    const XmpForm form = formOf(path);
    uint32_t oldForm = 0;
    xmp_get_property(m_packet, schema, name, nullptr, &oldForm);
    // Preserve the other languages: xmp_set_localized_text() would change some of them.
    const bool keepsOthers = form == XmpForm::LocalText && XMP_IS_ARRAY_ALTTEXT(oldForm) && !values.isEmpty();
    // Selects the item by its language, as its index may differ.
    const std::string defaultText = property.name + "[?xml:lang=\"x-default\"]";
    if (keepsOthers && xmp_has_property(m_packet, schema, defaultText.c_str())) {
        xmp_set_property(m_packet, schema, defaultText.c_str(), xmlText(values.first()), 0);
        return;
    }
    // Appending would otherwise extend the old list, and a property of another form could stand in
    // the way. Without values, this is all that happens.
    if (!keepsOthers)
        xmp_delete_property(m_packet, schema, name);

    // Tells the toolkit which kind of array to create when the first item is appended.
    const uint32_t arrayForm = form == XmpForm::Ordered ? XMP_PROP_VALUE_IS_ARRAY | XMP_PROP_ARRAY_IS_ORDERED
                                                        : XMP_PROP_VALUE_IS_ARRAY;
    for (const QString& value : values) {
        if (form == XmpForm::Ordered || form == XmpForm::Unordered)
            xmp_append_array_item(m_packet, schema, name, arrayForm, xmlText(value), 0);
        else if (form == XmpForm::LocalText)
            xmp_set_localized_text(m_packet, schema, name, "", "x-default", xmlText(value), 0);
        else
            xmp_set_property(m_packet, schema, name, xmlText(value), 0);
    }
}

// A list comes as one text, "a" and "b" as "a;b", and a missing property as an empty one.
std::string XmpMeta::getTag(const std::string& path) const
{
    return values(path).join(';').toStdString();
}

// Unlike values(), this also finds properties that are empty or have only parts, such as structs.
bool XmpMeta::has(const std::string& path) const
{
    const Property property(path);
    return m_packet && property.isKnown() &&
           xmp_has_property(m_packet, property.schema.c_str(), property.name.c_str());
}

// An empty text removes the property; `value` must not be null. The text is stored as one value:
// "a;b" from getTag() does not become a list again.
void XmpMeta::setTag(const std::string& path, const char* value)
{
    setValues(path, *value ? QStringList(QString::fromUtf8(value)) : QStringList());
}

QStringList XmpMeta::getTagsList() const
{
    QStringList values;
    for (const XmpText& text : texts())
        values += text.value;
    return values;
}

std::vector<XmpText> XmpMeta::texts() const
{
    std::vector<XmpText> texts;
    // Without qualifiers, since the language code of a text is no text of the picture.
    Walk walk(m_packet, XMP_ITER_JUSTLEAFNODES | XMP_ITER_OMITQUALIFIERS);
    ToolkitText path, text;
    // Of a path only the last name is kept, without its index: "dc:subject[2]" gives "dc:subject",
    // and a field of a struct gives its own name.
    while (walk.next(nullptr, path, text))
        if (text.size())
            texts.push_back({QString::fromUtf8(path.get()).section('/', -1).section('[', 0, 0),
                             QString::fromUtf8(text.get())});
    return texts;
}

std::vector<XmpProperty> XmpMeta::properties() const
{
    std::vector<XmpProperty> found;
    Walk walk(m_packet, XMP_ITER_JUSTLEAFNODES);
    ToolkitText schema, path, text;
    while (walk.next(schema, path, text)) {
        const std::string whole = path.get();
        // Cuts the path down to the outermost property, so the items and fields below it add to
        // one entry.
        XmpProperty property = {schema.get(), whole.substr(0, whole.find_first_of("[/")), 0};
        if (property.name.empty())
            continue;
        if (found.empty() || !(found.back() == property))  // the parts of a property follow each other
            found.push_back(property);
        // A measure of the share in the packet, not its exact bytes: "dc:subject[1]" with "sea"
        // adds 13 + 3.
        found.back().size += whole.size() + size_t(text.size());
    }
    return found;
}

void XmpMeta::remove(const XmpProperty& property)
{
    const char *const schema = property.schema.c_str(), *const name = property.name.c_str();
    // Checked first, so that removing what is not there does not count as a change.
    if (!m_packet || !xmp_has_property(m_packet, schema, name))
        return;
    m_changed = true;
    xmp_delete_property(m_packet, schema, name);
}

void XmpMeta::remove(const std::string& path)
{
    const Property property(path);
    if (property.isKnown())
        remove({property.schema, property.name, 0});
}

bool XmpMeta::removeTags(const QRegularExpression& names)
{
    // The expression sees the last part of each path with its index, such as "dc:subject[1]", so
    // one that ends in "$" must allow for the index to find items.
    Walk walk(m_packet, XMP_ITER_PROPERTIES);
    std::vector<std::pair<std::string, std::string>> found;
    ToolkitText schema, path;
    // Collects first and deletes afterwards, because deleting would change the tree under the
    // iterator.
    while (walk.next(schema, path, nullptr)) {
        if (!names.match(QString::fromUtf8(path.get()).section('/', -1)).hasMatch())
            continue;
        found.emplace_back(schema.get(), path.get());
        // What lies below goes with its parent and needs no entry of its own.
        walk.skipSubtree();
    }
    for (const auto& [space, name] : found)
        m_damaged |= !xmp_delete_property(m_packet, space.c_str(), name.c_str());
    m_changed |= !found.empty();
    return !found.empty();
}

int XmpMeta::getRating() const
{
    // Text that is no number and ratings below 0 give 0, and fractions are cut off: "3.5" gives 3.
    return int(qBound(0.0, QString::fromStdString(getTag("xmp.Rating")).toDouble(), 255.0));
}

void XmpMeta::setRating(int rating)
{
    // The second property counts in percent, with the rating as index: 3 gives 50. Ratings outside
    // 1 to 5 give 0 there, though xmp.Rating gets the number itself.
    static const int percent[] = {0, 1, 25, 50, 75, 99};
    setTag("xmp.Rating", QByteArray::number(rating));
    const QByteArray inPercent = QByteArray::number(rating >= 1 && rating <= 5 ? percent[rating] : 0);
    setTag("MicrosoftPhoto.Rating", inPercent);
    // The other spelling of the namespace is kept in step where it exists, but not added.
    if (!getTag("MicrosoftPhoto2.Rating").empty())
        setTag("MicrosoftPhoto2.Rating", inPercent);
}

void XmpMeta::setColourLabel(const QString& label)
{
    setTag("xmp.Label", label.toUtf8());
}

// Adds to the lists rather than replacing them; either pointer may be null.
void XmpMeta::getKeywords(QStringList* flat, QStringList* hierarchical) const
{
    if (flat)
        *flat += values("dc.subject");
    if (hierarchical)
        *hierarchical += values("lr.hierarchicalSubject");
}

bool XmpMeta::getKeywords(const _tvk_metadatentry* list, QStringList* flat, QStringList* hierarchical)
{
    const XmpMeta xmp(list);
    // False tells a picture without readable XMP from one that merely has no keywords. The lists
    // stay as they were.
    if (!xmp.isReadable() || !tvkMetadataGetConst(list, tvkMetaXmp))
        return false;
    xmp.getKeywords(flat, hierarchical);
    return true;
}

// Leaves the hierarchical keywords alone, even if they contain one that is now missing.
void XmpMeta::setKeywords(const QStringList& flat)
{
    setValues("dc.subject", flat);
}

void XmpMeta::setKeywords(const QStringList& flat, const QStringList& hierarchical)
{
    setValues("dc.subject", flat);
    setValues("lr.hierarchicalSubject", hierarchical);
}
