#include "app/convert/sourcefate.h"

#include <sys/stat.h>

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

// Where the file is now, without links to its folder.
QString placeOf(const QString& path)
{
    const std::string found = LinkGuard::placeOf(QFile::encodeName(path).toStdString());
    return found.empty()
               ? withSlash(QFileInfo(folderOf(path)).canonicalFilePath()) + QFileInfo(path).fileName()
               : QFile::decodeName(found.c_str());
}

bool isLink(const QString& path)
{
    struct stat facts;
    return !lstat(QFile::encodeName(path), &facts) && S_ISLNK(facts.st_mode);
}

}  // namespace

SourceFate fateAfterLoading(const QString& path, const TVK_FILEINFO& page, int pagesConverted, bool isJoined)
{
    // Many raw files are TIFF files, but what the TIFF reader finds in them is the camera's preview.
    const bool isRawPreview = TVK::isRawFile(path) && page.Format == tvkFormatGetIndex("tiff");
    const bool isSplit = page.NumberOfImages > 1 && !isJoined;
    if (page.PictureFlags & tvkPictureIncomplete)
        return SourceFate::Damaged;
    if (page.PictureFlags & (tvkPictureHoldsMore | tvkPicturePreview | tvkPictureFalseColours) ||
        isRawPreview || page.NumberOfImages > pagesConverted)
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
    : m_path(path), m_place(placeOf(path)), m_isLink(isLink(path)), m_attributes(path)
{
}

bool SourceFile::isUnchanged() const
{
    const QString folder = withSlash(QFileInfo(folderOf(m_path)).canonicalFilePath());
    return !m_attributes.hasChanged() && folder == folderOf(m_place) && isLink(m_path) == m_isLink;
}

QString SourceFile::remove(bool toTrash) const
{
    if (!isUnchanged())
        return changedText();
    const auto isAsRead = [this] { return !m_attributes.hasChanged(); };
    if (!RemoveFileOrRecycle(m_place, toTrash, nullptr, isAsRead))
        return !isAsRead() ? changedText()
               : toTrash   ? notTrashedText()
                           : QCoreApplication::translate("Convert", "The source file could not be deleted");
    return {};
}

QString SourceFile::prepareReplacement(SafeWrite& output, bool toTrash) const
{
    if (!isUnchanged())
        return changedText();
    // A commit follows symbolic links, so it is the link's target that must be rescued.
    if (toTrash && !(output.prepareToReplace() && RemoveFileOrRecycle(output.replacedFile(), true)))
        return notTrashedText();
    return {};
}
