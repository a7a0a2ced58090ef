/*
 * Holds the one table that links an IPTC dataset to its label, its template token and its XMP
 * property. Callers either walk the whole table through iptcFields() or look up one dataset with
 * iptcField(). The table is built at the first call and stays unchanged until the program ends, so
 * the references and pointers that both functions hand out may be kept.
 */
#include "app/meta/iptc/iptcfields.h"

#include <QtGlobal>

// The order of the entries matters. The first 28, up to dataset 103, are those that
// iptcEditedFields counts, so a new field with an editor must go before the dates and the constant
// must grow with it. The search for the code page also takes its limited number of texts in this
// order, captions first.
const std::vector<IptcField>& iptcFields()
{
    // An entry without a property has XmpForm::None. Label and token can be null as well: dataset
    // 12 has neither, so code that walks the table must test them. The labels are only marked for
    // translation here and are still the English source texts. The times of the two dates, 55 + 5
    // = 60 and 30 + 5 = 35, have no entries of their own.
    static const std::vector<IptcField> fields = {
        {120, QT_TRANSLATE_NOOP("InfoIptc", "Caption"), "IPTC:Caption", "dc.description", XmpForm::LocalText},
        {122, QT_TRANSLATE_NOOP("InfoIptc", "Caption writer"), "IPTC:Caption Writer",
         "photoshop.CaptionWriter", XmpForm::Text},
        {105, QT_TRANSLATE_NOOP("InfoIptc", "Headline"), "IPTC:Headline", "photoshop.Headline",
         XmpForm::Text},
        {40, QT_TRANSLATE_NOOP("InfoIptc", "Special instructions"), "IPTC:Special Inst.",
         "photoshop.Instructions", XmpForm::Text},
        {25, QT_TRANSLATE_NOOP("InfoIptc", "Keywords"), "IPTC:Keywords", "dc.subject", XmpForm::Unordered},
        {15, QT_TRANSLATE_NOOP("InfoIptc", "Categories"), "IPTC:Category", "photoshop.Category",
         XmpForm::Text},
        {20, QT_TRANSLATE_NOOP("InfoIptc", "Supplemental categories"), "IPTC:Sup. Category",
         "photoshop.SupplementalCategories", XmpForm::Unordered},
        {80, QT_TRANSLATE_NOOP("InfoIptc", "Byline"), "IPTC:Byline", "dc.creator", XmpForm::Ordered},
        {85, QT_TRANSLATE_NOOP("InfoIptc", "Byline title"), "IPTC:Byline Title", "photoshop.AuthorsPosition",
         XmpForm::Text},
        {110, QT_TRANSLATE_NOOP("InfoIptc", "Credits"), "IPTC:Credit", "photoshop.Credit", XmpForm::Text},
        {115, QT_TRANSLATE_NOOP("InfoIptc", "Source"), "IPTC:Source", "photoshop.Source", XmpForm::Text},
        {116, QT_TRANSLATE_NOOP("InfoIptc", "Copyright"), "IPTC:Copyright", "dc.rights", XmpForm::LocalText},
        {118, QT_TRANSLATE_NOOP("InfoIptc", "Contact"), "IPTC:Contact", nullptr, XmpForm::None},
        {7, QT_TRANSLATE_NOOP("InfoIptc", "Edit status"), "IPTC:Edit Status", nullptr, XmpForm::None},
        {10, QT_TRANSLATE_NOOP("InfoIptc", "Priority"), "IPTC:Priority", "photoshop.Urgency", XmpForm::Text},
        {75, QT_TRANSLATE_NOOP("InfoIptc", "Object cycle"), "IPTC:Cycle", nullptr, XmpForm::None},
        {22, QT_TRANSLATE_NOOP("InfoIptc", "Job ID"), "IPTC:Job ID", nullptr, XmpForm::None},
        {65, QT_TRANSLATE_NOOP("InfoIptc", "Program"), "IPTC:Program", nullptr, XmpForm::None},
        {70, QT_TRANSLATE_NOOP("InfoIptc", "Program version"), nullptr, nullptr, XmpForm::None},
        {26, QT_TRANSLATE_NOOP("InfoIptc", "Content location code"), nullptr, nullptr, XmpForm::None},
        {27, QT_TRANSLATE_NOOP("InfoIptc", "Content location name"), "IPTC:Location", nullptr, XmpForm::None},
        {90, QT_TRANSLATE_NOOP("InfoIptc", "City"), "IPTC:City", "photoshop.City", XmpForm::Text},
        {92, QT_TRANSLATE_NOOP("InfoIptc", "Location"), "IPTC:Sublocation", "Iptc4xmpCore.Location",
         XmpForm::Text},
        {95, QT_TRANSLATE_NOOP("InfoIptc", "State/Province"), "IPTC:State", "photoshop.State", XmpForm::Text},
        {101, QT_TRANSLATE_NOOP("InfoIptc", "Country"), "IPTC:Country", "photoshop.Country", XmpForm::Text},
        {100, QT_TRANSLATE_NOOP("InfoIptc", "Country code"), "IPTC:Country Code", "Iptc4xmpCore.CountryCode",
         XmpForm::Text},
        {5, QT_TRANSLATE_NOOP("InfoIptc", "Object name"), "IPTC:Object Name", "dc.title", XmpForm::LocalText},
        {103, QT_TRANSLATE_NOOP("InfoIptc", "Original transmission reference"), "IPTC:Original Trans. ref.",
         "photoshop.TransmissionReference", XmpForm::Text},
        {55, QT_TRANSLATE_NOOP("InfoIptc", "Created date"), "IPTC:Created Date", "photoshop.DateCreated",
         XmpForm::Date},
        {30, QT_TRANSLATE_NOOP("InfoIptc", "Released date"), "IPTC:Released Date", "qndrl.ReleaseDate",
         XmpForm::Date},
        {12, nullptr, nullptr, "Iptc4xmpCore.SubjectCode", XmpForm::Unordered},
    };
    return fields;
}

// Searches from the start; each dataset occurs once, so the first match is the only one.
const IptcField* iptcField(int dataset)
{
    for (const IptcField& field : iptcFields())
        if (field.dataset == dataset)
            return &field;
    return nullptr;
}
