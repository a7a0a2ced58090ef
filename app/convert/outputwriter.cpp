/*
 * Turns the source pages of one output into a finished file in a SafeWrite, and tells the listener
 * what was lost on the way. Control runs from write through writePages, which loads a page,
 * applies the actions, saves it and notes the loss, one page after the other. A Page carries the
 * bitmap and the facts about it through these steps, and saveParams reads them afresh at each
 * call. The fate in the shared ConvertSource can only get worse, so outputs made on other threads
 * may add to it at the same time.
 */
#include "app/convert/outputwriter.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <algorithm>

#include "app/convert/applyaction.h"
#include "app/convert/cancelonstop.h"
#include "app/convert/convertlistener.h"
#include "app/convert/loadsource.h"
#include "app/core/bridge/loadpicture.h"
#include "app/core/bridge/savepicture.h"
#include "app/meta/iptc/imageresources.h"
#include "app/meta/iptc/iptccoding.h"
#include "app/meta/machinetexts.h"
#include "app/meta/xmp/facetags.h"
#include "libtvk/core/formattable.h"

namespace {

// Non-zero, so that write() counts it as a failure, but one that needs no second message.
const short alreadyReported = -1;

QString translate(const char* context, const char* text)
{
    return QCoreApplication::translate(context, text);
}

// Comments are not mentioned: most name the program that wrote the file.
QString metadataNames(uint32_t parts)
{
    // Kinds outside this table are dropped silently. EXIF and XMP together give "EXIF, XMP"; no
    // known kind gives an empty string, on which noteLoss stays silent.
    QStringList names;
    for (const auto& [part, name] : {std::pair(uint32_t(tvkPartExif), "EXIF"),
                                     {tvkPartIptc, "IPTC-IIM"},
                                     {tvkPartXmp, "XMP"},
                                     {tvkPartTexts, "PNG texts"}})
        if (parts & part)
            names += name;
    return names.join(", ");
}

// Empty for a source that has lost nothing. `flags` are the tvkPictureFlags of a loaded page.
QString fateText(SourceFate fate, bool isKept, uint32_t flags = 0)
{
    // Without the promise to keep the file there is nothing to add, as pageLoaded has already
    // passed on the damage.
    if (fate == SourceFate::Damaged)
        return isKept ? translate("Convert", "The file is damaged, and is kept") : QString();
    if (fate != SourceFate::HoldsMore)
        return {};
    // Tested before the preview flag, so a picture with both flags is reported for its colours.
    if (flags & tvkPictureFalseColours)
        return isKept ? translate("Convert",
                                  "The output's colours may be wrong, because this system's decoder cannot "
                                  "read them reliably, and the file is kept")
                      : translate("Convert",
                                  "The output's colours may be wrong, because this system's decoder cannot "
                                  "read them reliably");
    if (flags & tvkPicturePreview)
        return isKept ? translate("Convert", "Only a preview in the file was converted, and the file is kept")
                      : translate("Convert", "Only a preview in the file was converted");
    return isKept ? translate("Convert", "The file holds more than was converted, and is kept")
                  : translate("Convert", "The file holds more than was converted");
}

}  // namespace

// Owns its bitmap, which starts zeroed so that the destructor also works if loading has failed.
// Pass it by reference: a copy would free the same pixels twice.
struct OutputWriter::Page {
    TVK_BITMAP bitmap = {};
    TvkFileInfo info;
    TVK::AppliedTurn turn;
    bool holdsDocument = false;       // when it was loaded
    ProcessContext::Outcome outcome;  // of the actions

    ~Page() { tvkFree(&bitmap); }
};

bool OutputWriter::write(const ConvertItem& item, SafeWrite& output, int& pagesLoaded) const
{
    // Zero is success. A stop is the user's own wish and a reported failure is known, so neither
    // is reported as an unwritten output.
    const short result = writePages(item, output, pagesLoaded);
    if (result && result != alreadyReported && result != tvkStopped)
        m_listener.notWritten(*item.source, item.output.path, result);
    return !result;
}

short OutputWriter::writePages(const ConvertItem& item, SafeWrite& output, int& pagesLoaded) const
{
    const ConvertSource& source = *item.source;
    if (!output.begin(item.output.path))
        return output.refusal();

    // Created with the first page, because its parameters depend on a loaded picture. The Page
    // inside the loop is freed after each round, so a long document needs the memory of one page
    // at a time.
    std::unique_ptr<TVK::PageFile> file;
    for (int i = 0; i < item.pageCount; ++i) {
        Page page;
        // The listener knows why the page failed. If other pages were to join it, the whole output
        // is lost too, and the read error makes write() say so. After a stop nothing more is said.
        if (!loadPage(item, item.firstPage + i, page))
            return item.pageCount > 1 && !m_stop ? short(tvkReadError) : alreadyReported;
        ++pagesLoaded;
        const TvkSaveParams params = saveParams(source, page);
        uint32_t lost = 0;
        // A single picture is complete after one save and needs no PageFile.
        if (item.pageCount == 1) {
            const short result = TVK::save(output, page.bitmap, params, &lost);
            if (!result)
                noteLoss(item, page, lost);
            return result;
        }
        short refusal = tvkOk;
        if (!file)
            file = TVK::create(output, item.pageCount, params, &refusal);
        if (!file)
            return refusal;
        if (const short failure = file->add(page.bitmap, params, &lost))
            return failure;
        noteLoss(item, page, lost);
    }
    // Reached by outputs of several pages only, after all pages have been added.
    if (tvkFormatAt(source.format)->Pages->AreLayers)
        m_listener.log(
            source,
            translate("Convert",
                      "The last page becomes the merged picture, which editors do not show as a layer"));
    // The file counts as written only if closing it succeeds as well.
    return file->close();
}

// `number` is the page's index in the source, from 0, not its place in the output. Returns false
// after a failure, which has then been reported, or after a stop.
bool OutputWriter::loadPage(const ConvertItem& item, int number, Page& page) const
{
    ConvertSource& source = *item.source;
    TvkLoadParams params = sourceLoadParams(source.path, m_job.load, m_stop);
    params.ImageWanted = number;
    // The quality found by the loader reaches the encoder through page.info in saveParams.
    if (m_job.save.useOriginalJPEGQuality)
        params.Flags |= tvkLoadJpegQuality;
    const short failure =
        TVK::loadUpright(source.path, page.bitmap, params, m_job.load, &page.info, &page.turn);
    if (failure) {
        if (failure != tvkStopped)
            m_listener.notLoaded(source, failure, page.info.ErrorText);
        return false;
    }
    // Must be noted before the actions run, as they may remove the metadata. noteLoss compares it
    // with what is left.
    page.holdsDocument = holdsDocument(page.bitmap.Metadata);

    const TVK_BITMAP& bitmap = page.bitmap;
    // Compares the pages in the file with those the run converts: if 3 of 5 are converted, the
    // source holds more and must stay.
    const SourceFate fate = fateAfterLoading(source.path, page.info, source.pages, source.isJoined);
    m_listener.pageLoaded(source, page.info.NumberOfImages > 1 ? number + 1 : -1, bitmap,
                          fate == SourceFate::Damaged);
    if (page.info.BitsPerComponent > 8)
        m_listener.log(
            source,
            translate("Convert", "WARNING: The picture will be converted to RGB with 8bits per component"));
    // True only for the first page that brings this fate, so ten pages with the same defect give
    // one message.
    if (source.fate.worsen(fate))
        m_listener.log(source, fateText(fate, isAtRisk(item), page.info.PictureFlags));
    return applyActions(item, page);
}

// Decides whether a message says that the source is kept. If nobody asked for its removal, that
// would be no news.
bool OutputWriter::isAtRisk(const ConvertItem& item) const
{
    return m_job.deleteSource || item.output.replaces == Replaces::Source;
}

// What an output lacks goes into the log and decides on the source.
void OutputWriter::noteLoss(const ConvertItem& item, const Page& page, uint32_t lost) const
{
    // With EXIF and XMP in `held`, and EXIF and IPTC in `lost`, the EXIF data were too large for a
    // format that has a place for them, while the IPTC data had none. The two cases get different
    // messages.
    ConvertSource& source = *item.source;
    const uint32_t held = tvkFormatAt(source.format)->Metadata;
    // Also when the user wants no metadata.
    const bool hasLostDocument =
        page.holdsDocument && !(saveParams(source, page).KeepXmp && holdsDocument(page.bitmap.Metadata));
    const SourceFate fate =
        hasLostDocument ? SourceFate::HoldsMore : fateAfterSaving(page.bitmap, held, lost);
    if (lost & held)
        m_listener.log(source,
                       translate("Convert", "Some metadata are too large for this format, and are left out"));
    if (lost & TVK::guessedLetters)
        m_listener.log(source, guessedLettersText());
    if (lost & TVK::likelyLetters)
        m_listener.logOnce(
            source,
            translate("Convert", "Texts that do not tell their code page are read as Western European"));
    // `lost` also has bits that are no kind of metadata, such as guessedLetters; metadataNames
    // passes over them.
    if (const QString kinds = metadataNames(lost & ~held); !kinds.isEmpty()) {
        const QString text =
            translate("Convert", "The output format cannot hold all metadata. Left out: %1").arg(kinds);
        // Words of people are missed in each file, but what every photograph loses is said once.
        fate < SourceFate::HoldsMore ? m_listener.logOnce(source, text) : m_listener.log(source, text);
    }
    // worsen() must stand first: the fate has to be recorded even if the source is not at risk
    // now.
    if (source.fate.worsen(fate) && isAtRisk(item))
        m_listener.log(source, fateText(fate, true));
}

// False when the run is to stop.
bool OutputWriter::applyActions(const ConvertItem& item, Page& page) const
{
    ConvertSource& source = *item.source;
    // The actions have not run, so their outcome is still empty here. The saving steps ask for the
    // parameters again.
    const TvkSaveParams save = saveParams(source, page);
    const ProcessContext context = {
        item.output.number,
        QFileInfo(item.output.path).fileName(),
        {source.format, bool(save.KeepIptc), bool(save.KeepXmp), bool(save.Flags & tvkSaveKeepIcc)},
        {},
        &m_stop};
    for (const auto& [action, params] : m_job.actions) {
        // A failed action does not end the loop: the remaining ones still run and the output is
        // made, but the fate Unfinished keeps the source.
        const QString failure =
            m_stop ? QString() : applyAction(*action, source.path, &page.bitmap, params, context);
        // Checked again because the stop may have come during the action, whose result then no
        // longer matters.
        if (m_stop)
            return false;
        if (failure.isEmpty())
            continue;
        source.fate.worsen(SourceFate::Unfinished);
        m_listener.actionFailed(source, failure);
    }
    // Asks the actions of the job, whether or not they succeeded on this picture.
    const bool hasMoved = std::any_of(m_job.actions.begin(), m_job.actions.end(),
                                      [](const auto& action) { return action.first->movesContent(); });
    if (hasMoved)
        removeFacePlaces(page.bitmap.Metadata);
    // A turn made while loading puts the paths out of place too, even if no action has moved
    // anything.
    if ((hasMoved || page.turn.isTurned) && save.KeepIptc)
        leaveOutPaths(item, page);
    // From here on saveParams sees what the actions have removed or converted.
    page.outcome = context.outcome;
    for (const QString& notice : page.outcome.notices)
        m_listener.logOnce(source, notice);
    return !m_stop;
}

// Layout programs would cut the picture at the wrong place.
void OutputWriter::leaveOutPaths(const ConvertItem& item, Page& page) const
{
    // A picture without a path leaves the log and the fate untouched. Otherwise the source is the
    // one place where the path survives, so it is marked as holding more.
    ConvertSource& source = *item.source;
    if (!hasClippingPath(page.bitmap.Metadata))
        return;
    removeClippingPaths(page.bitmap.Metadata);
    m_listener.log(
        source,
        translate("Convert", "The clipping path no longer fits the changed picture, and is left out"));
    if (source.fate.worsen(SourceFate::HoldsMore) && isAtRisk(item))
        m_listener.log(source, fateText(SourceFate::HoldsMore, true));
}

// The result depends on when it is called: actions can change the bitmap's type and the outcome.
// noteLoss relies on getting the same answer as the save before it.
TvkSaveParams OutputWriter::saveParams(const ConvertSource& source, const Page& page) const
{
    TvkSaveParams params;
    m_job.save.setDefaultParams(params, source.format, page.bitmap.Type, page.info.JpegQuality);
    // The job's options can only remove more: what the format options exclude may reveal a location.
    if (!m_job.keepColorProfile)
        params.Flags &= ~tvkSaveKeepIcc;
    if (!m_job.keepMetadata)
        params.KeepExif = params.KeepIptc = params.KeepXmp = false;
    if (page.outcome.hasRemovedThumbnail)
        params.rebuildThumbnail = false;
    params.mayAddXmp = !page.outcome.hasRemovedXmp;
    params.keepsNumbers = page.outcome.hasConvertedProfile;
    // A job without actions passes this test, so an upright picture counts as unchanged.
    params.isUnchanged =
        !page.turn.isTurned && std::none_of(m_job.actions.begin(), m_job.actions.end(),
                                            [](const auto& action) { return action.first->changesLook(); });
    // Lets a stop reach a save that is already under way.
    cancelOnStop(m_stop, params);
    return params;
}
