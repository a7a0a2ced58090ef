#include "app/output/mail/attachments.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSet>

#include "app/core/bridge/savepicture.h"
#include "app/meta/path.h"
#include "app/output/reducedcopy.h"
#include "app/output/transfer/task.h"
#include "app/platform/mapimailer.h"
#include "libtvk/api/formats.h"

namespace {

bool isJpegName(const QString& path)
{
    const QString extension = PathParts(path).extension.toLower();
    return extension == "jpg" || extension == "jpeg" || extension == "jif";
}

bool mayChange(const QString& path, const EmailOptions& options)
{
    return options.size != EmailOptions::Original ||
           (options.useJPEG && (options.delMeta || !isJpegName(path)));
}

QSize boxOf(const Bitmap& picture, const EmailOptions& options)
{
    switch (options.size) {
        case EmailOptions::Large:
            return {1024, 768};
        case EmailOptions::Normal:
            return {800, 600};
        case EmailOptions::Medium:
            return {640, 480};
        case EmailOptions::Small:
            return {320, 240};
        case EmailOptions::Custom:
            return {options.width, options.height};
        default:
            return picture.size();
    }
}

bool needsEncoding(const QString& path, const Bitmap& picture, const EmailOptions& options)
{
    if (picture.isNull())
        return false;
    if (options.size == EmailOptions::Original)
        return !isJpegName(path) || picture.metadata();
    const QSize box = boxOf(picture, options);
    return options.useJPEG || picture.width() >= box.width() || picture.height() >= box.height();
}

bool saveAsJpeg(Bitmap& picture, const QString& path, const EmailOptions& options,
                const TVKSaveSettings& settings)
{
    if (!reduceToBox(picture, boxOf(picture, options), true))
        return false;
    TvkSaveParams params;
    settings.setDefaultParams(params, tvkFormatGetIndex("jpeg"), -1, 0);
    params.Flags &= ~tvkSaveFixExtension;
    params.KeepExif = params.KeepIptc = params.KeepXmp = !options.delMeta;
    params.Quality = int16_t(options.quality);
    params.OptimizeHuffman = true;
    return !TVK::save(path, *picture.bitmap(), params);
}

// The path is empty after a failure.
NamedFile prepareAttachment(const QString& path, const QString& newPath, const EmailOptions& options,
                            const TVKSettings& settings)
{
    const QFileInfo file(path);
    if (!file.isFile() || !file.isReadable())
        return {};
    Bitmap picture = mayChange(path, options) ? loadUpright(path, settings.load) : Bitmap();
    if (!needsEncoding(path, picture, options))
        return {path, file.fileName()};
    if (!saveAsJpeg(picture, newPath, options, settings.save))
        return {};
    return {newPath, file.fileName().contains('.') ? file.completeBaseName() + ".jpg" : file.fileName()};
}

// Ignores case, because the recipient's file system may be case-insensitive.
QString takeFreeName(const QString& wanted, QSet<QString>& taken)
{
    const int dot = wanted.lastIndexOf('.');
    QString name = wanted;
    for (int number = 1; taken.contains(name.toLower()); ++number)
        name = QString(wanted).insert(dot > 0 ? dot : wanted.size(), '_' + QString::number(number));
    taken.insert(name.toLower());
    return name;
}

}  // namespace

Attachments prepareAttachments(const QStringList& files, const QString& folder, const EmailOptions& options,
                               const TVKSettings& settings, TaskContext& task)
{
    Attachments prepared;
    QSet<QString> taken;
    for (const QString& path : files) {
        const QString newPath = folder + QString::number(taken.size()) + ".jpg";
        NamedFile file =
            task.isCancelled() ? NamedFile() : prepareAttachment(path, newPath, options, settings);
        if (file.path.isEmpty())
            return {{}, QCoreApplication::translate("Email", "%1 could not be attached.").arg(path)};
        const bool isForClient = options.useClient && !options.zip;
        file.name = takeFreeName(isForClient ? MapiMailer::safeFileName(file.name) : file.name, taken);
        prepared.files += file;
    }
    if (!options.zip)
        return prepared;
    const NamedFile archive = {folder + "archive.zip", "archive.zip"};
    return {{archive}, packFiles(archive.path, prepared.files, false, task)};
}
