// What actions tell the run.
#include <gtest/gtest.h>

#include "app/convert/convertthread.h"
#include "tests/app/actions/cases.h"
#include "tests/app/support/picturefolder.h"

namespace {

// Lets an action write to context.outcome during a real ConvertThread run and checks what reaches
// the log and the saved file. run() converts two pictures and returns the log lines; its params
// steer the action: "reason" makes it fail with that text, and "clean" reports the thumbnail as
// removed. The notice is added before the result is decided, so a failing picture gives one too.
struct TellingAction : ProcessBase {
    TellingAction() : ProcessBase(Image, "Telling") {}

    bool process(const QString&, TVK_BITMAP*, const ParamList& params,
                 const ProcessContext& context) const override
    {
        context.outcome.notices += context.output.keepsXmp ? "XMP is kept" : "XMP is lost";
        context.outcome.hasRemovedThumbnail = params.find("clean");
        return !params.find("reason") || context.fail(params["reason"].toString());
    }
};

// The log's lines of a run that makes JPEG files of two pictures.
QStringList run(const PictureFolder& folder, const char* params, bool keepsMetadata)
{
    // Must outlive the job and the thread, as the job holds only its address.
    const TellingAction action;
    ConvertJob job;
    const Picture picture(tvkTypeGrey, {{1, 2}});
    job.inputs = QStringList{pictureFile(picture), pictureFile(picture)};
    job.actions.append({&action, parseParams(params)});
    job.folder = folder.path();
    job.format = tvkFormatGetIndex("jpeg");
    job.nameTemplate = "{Filename}";
    job.keepMetadata = keepsMetadata;
    ConvertThread thread(job);
    QStringList lines;
    // Without a receiver object the lambda runs in the worker thread, so lines may be read only
    // after wait().
    QObject::connect(&thread, &ConvertThread::info,
                     [&](int, const QString&, const QString& text) { lines += text; });
    thread.start();
    thread.wait();
    return lines;
}

TEST(Context, GivesTheLogEachReasonAndEachNoticeOnce)
{
    const QString failure = "The action \"Telling\" failed: Why";
    // Both pictures fail and both add the notice, but it is logged once, after the first failure.
    EXPECT_EQ(run({}, "reason=Why", false), (QStringList{failure, "XMP is lost", failure}));
}

TEST(Context, KeepsTheSaveFromMakingAThumbnail)
{
    for (const bool cleans : {false, true}) {
        const PictureFolder folder;
        run(folder, cleans ? "clean=1" : "", true);
        EXPECT_EQ(folder.contents().first().contains("Exif"), !cleans);
    }
}

}  // namespace
