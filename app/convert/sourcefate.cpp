#include "app/convert/sourcefate.h"

#include <sys/stat.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QFile>
#include <QFileInfo>

#include "app/core/bridge/savepicture.h"
#include "app/core/files/rawfiles.h"
#include "app/core/files/safewrite.h"
#include "app/meta/describedpicture.h"
#include "app/meta/path.h"
#include "app/platform/trash.h"
#include "libtvk/api/formats.h"
#include "libtvk/core/io/heldpath.h"
#include "libtvk/core/io/linkguard.h"
#include "libtvk/core/module.h"

namespace {

// Outputs are RGB or grey with 8 bits a sample.
bool hasFinerSamples(const TVK_FILEINFO& page)
{
    for (const int model : {ModelCmy, ModelCmyk, ModelLab, ModelLogLuv, ModelLogL})
        if (page.ColorModel == model)
            return true;
    return page.BitsPerComponent > 8;
}

QString changedText()
{
    return QCoreApplication::translate("Convert", "The file has changed while it was converted, and is kept");
}

QString notTrashedText()
{
    return QCoreApplication::translate("Convert", "The file could not be moved to the trash, and is kept");
}

}  // namespace

SourceFate fateAfterLoading(const QString& path, const TVK_FILEINFO& page, int pagesConverted, bool isJoined)
{
    // Many raw files are TIFF files, but what the TIFF reader finds in them is the camera's preview.
    const bool isRawPreview = TVK::isRawFile(path) && page.Format == tvkFormatGetIndex("tiff");
    const bool isSplit = page.NumberOfImages > 1 && !isJoined;
    if (page.PictureFlags & tvkPictureIncomplete)
        return SourceFate::Damaged;
    if (page.PictureFlags & (tvkPictureHoldsMore | tvkPicturePreview) || isRawPreview ||
        page.NumberOfImages > pagesConverted)
        return SourceFate::HoldsMore;
    const bool isFiner = page.PictureFlags & tvkPictureFiner || hasFinerSamples(page) || isSplit;
    return isFiner ? SourceFate::Finer : SourceFate::MayGo;
}

// Who chooses a format without transparency or metadata accepts that they are lost. But nobody expects that
// of a format that has a place for them, nor that words people have written disappear.
SourceFate fateAfterSaving(const TVK_BITMAP& picture, uint32_t held, uint32_t lost)
{
    if (lost & (held | tvkPartColours | tvkPartTexts | TVK::guessedLetters) || holdsWords(picture, lost))
        return SourceFate::HoldsMore;
    return lost & ~tvkPartComment ? SourceFate::Finer : SourceFate::MayGo;
}

SourceFile::SourceFile(const QString& path)
    : m_path(path),
      m_place(QFile::decodeName(LinkGuard::placeOf(QFile::encodeName(path).toStdString()).c_str())),
      m_attributes(path)
{
}

bool SourceFile::isInPlace() const
{
    if (m_place.isEmpty())
        return true;
    struct stat facts;
    const bool isOthersLink =
        !lstat(QFile::encodeName(m_path), &facts) && S_ISLNK(facts.st_mode) && facts.st_uid != geteuid();
    const QString folder = QFileInfo(folderOf(m_path)).canonicalFilePath();
    return !isOthersLink && withSlash(folder) == folderOf(m_place);
}

bool SourceFile::moveAway(const QString& path, bool toTrash) const
{
    return m_place.isEmpty() ? RemoveFileOrRecycle(path, toTrash) : removeUnlinked(path, toTrash);
}

QString SourceFile::remove(bool toTrash) const
{
    if (m_attributes.hasChanged() || !isInPlace())
        return changedText();
    if (!moveAway(m_place.isEmpty() ? m_path : m_place, toTrash))
        return toTrash ? notTrashedText()
                       : QCoreApplication::translate("Convert", "The source file could not be deleted");
    return {};
}

QString SourceFile::prepareReplacement(SafeWrite& output, bool toTrash) const
{
    if (m_attributes.hasChanged() || !isInPlace())
        return changedText();
    // A commit follows symbolic links, so it is the link's target that must be rescued.
    QString overwritten = QFileInfo(output.target()).canonicalFilePath();
    if (!m_place.isEmpty()) {
        const HeldPath held(QFile::encodeName(m_place).toStdString(), HeldPath::FollowFromFile);
        const QString folder = QFileInfo(held.folderPath().c_str()).canonicalFilePath();
        overwritten = withSlash(folder) + QFile::decodeName(held.name().c_str());
    }
    if (toTrash && !(output.prepareToReplace() && moveAway(overwritten, true)))
        return notTrashedText();
    return {};
}
