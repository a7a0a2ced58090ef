// Sets IPTC fields from text templates, as IPTC-IIM, XMP or both.
#include <QCoreApplication>
#include <algorithm>

#include "app/convert/actions/processbase.h"
#include "app/core/bridge/savepicture.h"
#include "app/meta/iptc/iptccoding.h"
#include "app/meta/iptc/iptchelper.h"
#include "app/meta/template/template.h"
#include "app/meta/xmp/xmpmeta.h"

QWidget* createIptcPanel();

namespace {

// By dataset.
QMap<int, QString> templatesOf(const ParamList& params)
{
    const QByteArray prefix = "id_";
    QMap<int, QString> templates;
    for (const auto& [key, value] : params) {
        // A key such as "id_120" gives 120. Keys without the prefix, or without a number after it,
        // give 0 and are skipped below.
        const int dataset = key.startsWith(prefix) ? key.mid(prefix.size()).toInt() : 0;
        // A dataset number takes one byte in IPTC-IIM, and 0 marks keys that are no field.
        if (dataset >= 1 && dataset <= 255)
            templates[dataset] = value.toString();
    }
    return templates;
}

// A warning about the fields that saving will drop; empty if each is written as IPTC-IIM or as XMP.
QString lossInSave(const ProcessContext::Output& output, int mode, const QList<int>& datasets)
{
    // With a negative format, both kinds count as possible, so no loss is reported because of the
    // format.
    const auto holds = [&](tvkMetadataType type) {
        return output.format < 0 || TVK::holdsMetadata(output.format, type);
    };
    // Tells whether each field reaches the file. IPTC-IIM carries all of them if the mode writes
    // it; otherwise each must have an XMP counterpart, and the mode must write XMP.
    const auto arrive = [&](bool savesIptc, bool savesXmp) {
        return (savesIptc && mode != IptcHelper::XmpOnly) ||
               std::all_of(datasets.begin(), datasets.end(), [&](int dataset) {
                   // With XmpOnly, a field that XMP does not support is not counted as lost.
                   const bool isShown = mode != IptcHelper::XmpOnly || XmpMeta::isSupported(dataset);
                   return !isShown ||
                          (savesXmp && mode != IptcHelper::IptcOnly && XmpMeta::isSupported(dataset));
               });
    };
    // The format is judged alone first, and together with the user's options only after that, so
    // that the warning names the right cause: options cannot help if the format holds neither
    // kind.
    if (!arrive(holds(tvkMetaIptc), holds(tvkMetaXmp)))
        return holds(tvkMetaXmp)
                   ? QCoreApplication::translate(
                         "Convert",
                         "The output format holds no IPTC-IIM: only fields written as XMP are saved")
                   : QCoreApplication::translate(
                         "Convert",
                         "The fields of \"IPTC-IIM/XMP\" are not saved: the output format holds none");
    if (!arrive(holds(tvkMetaIptc) && output.keepsIptc, holds(tvkMetaXmp) && output.keepsXmp))
        return QCoreApplication::translate(
            "Convert",
            "The fields of \"IPTC-IIM/XMP\" are not saved: \"Preserve Metadata\" is "
            "off, or the format's options leave them out");
    return {};
}

class ProcessConvertIptc : public ProcessBase {
public:
    ProcessConvertIptc() : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "IPTC-IIM/XMP")) {}

    QWidget* createPanel() const override { return createIptcPanel(); }

    bool changesLook() const override { return false; }

    bool process(const QString& source, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        int mode = params["mode"].toInt();
        // Relies on IptcOnly being the lowest and XmpAndIptc the highest mode.
        if (mode < IptcHelper::IptcOnly || mode > IptcHelper::XmpAndIptc)
            return false;
        const bool replacesAll = params["replace"].toBool();
        const int format = context.output.format;
        // From here on, the adjusted mode decides where the old fields are read from, what is
        // written and which loss is reported.
        if (TVK::holdsMetadata(format, tvkMetaXmp) && !TVK::holdsMetadata(format, tvkMetaIptc)) {
            // The save joins both kinds in the XMP, and would bring the old texts back.
            if (mode == IptcHelper::IptcOnly)
                mode = IptcHelper::IptcAndXmp;
            else if (mode == IptcHelper::XmpOnly && replacesAll)
                mode = IptcHelper::XmpAndIptc;
        }

        // Has to be asked before the update, which may change the answer; the comparison below
        // needs both states. If everything is replaced, no old text is carried over, so a wrong
        // guess does no harm.
        const bool isGuessed = iptcDecoding(bitmap->Metadata) == Decoding::Guessed && !replacesAll;
        // old is what the templates read, record is what gets written.
        IptcRecord old, record;
        // The modes named after XMP first take the old values from there, the others from
        // IPTC-IIM.
        if (mode == IptcHelper::XmpOnly || mode == IptcHelper::XmpAndIptc)
            XmpMeta::toIPTC(bitmap->Metadata, &old, false);
        else
            IptcHelper::get(bitmap->Metadata, &old, 1);
        // When replacing, the record starts empty, but templates can still refer to the old
        // values.
        if (!replacesAll)
            IPTCCopy(&record, &old);

        TemplateCache cache;
        TemplateData data;
        data.counter = -1;
        data.cache = &cache;
        // Templates see the old record and not the one being filled, so the order of the fields
        // does not affect the result.
        data.iptc = &old;
        const QMap<int, QString> templates = templatesOf(params);
        for (auto field = templates.begin(); field != templates.end(); ++field) {
            QString text;
            TemplateGetString(field.value(), text, {}, source, data);
            IptcHelper::setValue(record, field.key(), text, params["keepKeywords"].toBool());
        }
        if (!IptcHelper::update(&bitmap->Metadata, record, mode, true, replacesAll))
            return context.fail(QCoreApplication::translate("Convert", "The XMP data could not be read"));
        // The old texts, read by a guess, now count as known. This is reported as a failure
        // although the metadata are already updated.
        if (isGuessed && iptcDecoding(bitmap->Metadata) == Decoding::Known)
            return context.fail(guessedLettersText());
        // A loss is only a notice, because the fields were set and just the save will drop them.
        if (const QString loss = lossInSave(context.output, mode, templates.keys()); !loss.isEmpty())
            context.outcome.notices += loss;
        return true;
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createIptc()
{
    return std::make_unique<ProcessConvertIptc>();
}
