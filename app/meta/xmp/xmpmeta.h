// One XMP packet of a picture. If the XMP toolkit is unavailable, there is no XMP support.
#pragma once

#include <QStringList>
#include <string>
#include <vector>

#include "app/meta/iptc/iptc.h"

class QRegularExpression;
struct _Xmp;

// A property that is no part of another one.
struct XmpProperty {
    std::string schema, name;
    size_t size;  // of its texts and names, roughly as in the packet

    bool operator==(const XmpProperty& other) const { return schema == other.schema && name == other.name; }
};

struct XmpText {
    QString name;  // of the property or field that it belongs to, with its prefix
    QString value;
};

class XmpMeta {
public:
    // Call once each, before and after all threads that use XMP.
    static bool initStatic();
    static void exitStatic();

    XmpMeta();
    explicit XmpMeta(const _tvk_metadatentry* list);  // its first packet, or an empty one
    ~XmpMeta();
    XmpMeta(const XmpMeta&) = delete;
    XmpMeta& operator=(const XmpMeta&) = delete;

    bool isReadable() const { return m_packet && !m_damaged; }
    bool isChanged() const { return m_changed; }  // since it was read

    // Writes the packet into the list's first XMP entry. Returns false and leaves the entry unchanged if the
    // original packet was unreadable.
    bool toData(_tvk_metadatentry*& list) const;
    // Null if the original packet was unreadable, or the toolkit cannot write what it has read.
    QByteArray text() const;

    // A path is a namespace prefix, a dot and the property: "xmp.Label". Lists are joined with ";"; for
    // multilingual texts the default language is used. An empty value removes the property.
    std::string getTag(const std::string& path) const;
    bool has(const std::string& path) const;
    void setTag(const std::string& path, const char* value);
    QStringList getTagsList() const;  // all texts
    std::vector<XmpText> texts() const;
    std::vector<XmpProperty> properties() const;
    void remove(const XmpProperty& property);
    void remove(const std::string& path);  // with all its fields
    // Removes the properties and struct fields whose "prefix:name" matches. Returns false if none matched.
    bool removeTags(const QRegularExpression& names);

    int getRating() const;
    void setRating(int rating);
    void setColourLabel(const QString& label);

    // Appends to the lists; hierarchical keywords have their levels separated by "|". Lists may be null.
    void getKeywords(QStringList* flat, QStringList* hierarchical) const;
    static bool getKeywords(const _tvk_metadatentry* list, QStringList* flat, QStringList* hierarchical);
    void setKeywords(const QStringList& flat);
    void setKeywords(const QStringList& flat, const QStringList& hierarchical);

    // IPTC datasets and their counterparts in XMP.
    static bool isSupported(int dataset);
    void toIPTC(IPTC_DATA* record) const;  // adds to the record
    // Fields missing from the record are removed; lists only grow unless replaceLists is set.
    void fromIPTC(const IPTC_DATA& record, bool replaceLists);
    // The same for the list's first packet. Return false if there is none that can be read, or written. The
    // record is cleared first, unless keep is set.
    static bool toIPTC(const _tvk_metadatentry* list, IPTC_DATA* record, bool keep);
    static bool fromIPTC(_tvk_metadatentry*& list, const IPTC_DATA& record, bool replaceLists);

private:
    bool parse(QByteArray packet);
    QStringList values(const std::string& path) const;
    void setValues(const std::string& path, const QStringList& values);

    _Xmp* m_packet = nullptr;
    bool m_damaged = false, m_changed = false;
};
