// Converts pictures from one colour profile to another.
#include <QCoreApplication>
#include <QFile>

#include "app/convert/actions/processbase.h"
#include "app/convert/actions/shellword.h"
#include "app/core/bridge/savepicture.h"
#include "app/meta/colourspace.h"
#include "libtvk/api/profile.h"
#include "libtvk/core/colour/iccdata.h"

QWidget* createIccPanel();

namespace {

// Returns an empty text for failures other than these two, so the caller then fails without a
// reason.
QString reasonOf(short failure, const QString& input, const QString& output)
{
    // The failure code does not tell which profile is meant. If namedProfile knows the output, no
    // file had to be opened for it, so the input is named; otherwise the output is.
    if (failure == tvkCannotOpen)
        return QCoreApplication::translate("Convert", "The profile \"%1\" could not be read")
            .arg(namedProfile(QFile::encodeName(output)).empty() ? output : input);
    return failure == tvkUnsuitable
               ? QCoreApplication::translate("Convert", "The profiles do not fit the colors of the picture")
               : QString();
}

// A negative format counts as one that can hold a profile, which leaves the decision to
// keepsProfile.
bool isProfileSaved(const ProcessContext::Output& output)
{
    return output.keepsProfile && (output.format < 0 || TVK::holdsMetadata(output.format, tvkMetaIcc));
}

class ProcessConvertICC : public ProcessBase {
public:
    ProcessConvertICC() : ProcessBase({Image, ContentStays}, QT_TRANSLATE_NOOP("Convert", "ICC convert")) {}

    QWidget* createPanel() const override { return createIccPanel(); }

    bool process(const QString&, TVK_BITMAP* bitmap, const ParamList& params,
                 const ProcessContext& context) const override
    {
        const QString input = params["input_profile"].toString(),
                      output = params["output_profile"].toString();
        // Zero means success, so the body runs only on failure and gets the code to pick its
        // message.
        if (const short failure =
                tvkConvertIccProfile(bitmap, QFile::encodeName(input), QFile::encodeName(output),
                                     params["ignore_embedded"].toBool(),
                                     params["black_compensation"].toBool(), params["rendering"].toInt()))
            return context.fail(reasonOf(failure, input, output));
        // "Clean metadata" reads this later and then does not convert the picture to sRGB a second
        // time.
        context.outcome.hasConvertedProfile = true;
        // Asked after the conversion, so it describes the new profile. The metadata are then
        // brought in line with it.
        const bool isSrgb = tvkIsSrgb(bitmap);
        noteColourSpace(bitmap->Metadata, isSrgb);
        // Pictures without a profile are commonly shown as sRGB, so losing it matters only for
        // other results. The action still succeeds, as the pixels are converted; the user just
        // gets a notice.
        if (!isSrgb && !isProfileSaved(context.output))
            context.outcome.notices +=
                QCoreApplication::translate("Convert",
                                            "The profile of \"ICC convert\" is not saved: \"Preserve color "
                                            "profile\" or \"Keep ICC profile\" "
                                            "is off, or the format holds none");
        return true;
    }

    QByteArray commandLine(const ParamList& params) const override
    {
        // Starting from a QByteArray makes each + join texts; two plain literals could not be
        // added. The profile names are free text that may contain spaces, so they go through
        // shellWord.
        return QByteArray(params["ignore_embedded"].toBool() ? "-icc_ie " : "") +
               (params["black_compensation"].toBool() ? "-icc_bcp " : "") + "-icc_intent " +
               QByteArray::number(params["rendering"].toInt()) + " -icc_in " +
               shellWord(params["input_profile"].toString()) + " -icc_out " +
               shellWord(params["output_profile"].toString());
    }
};

}  // namespace

std::unique_ptr<ProcessBase> createIcc()
{
    return std::make_unique<ProcessConvertICC>();
}
