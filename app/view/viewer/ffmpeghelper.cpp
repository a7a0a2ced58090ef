#include "app/view/viewer/ffmpeghelper.h"

#include <QFileInfo>

#include "app/core/bridge/loadpicture.h"
#include "app/core/resourcepath.h"
#include "libtvk/core/process/program.h"

QString FFmpegHelper::getFilename()
{
    return resourcePath(resourceAddOn) + "/ffmpeg/ffmpeg";
}

bool FFmpegHelper::check()
{
    static const bool exists = QFileInfo::exists(getFilename());
    return exists;
}

bool FFmpegHelper::load(const QString& video, TVK_BITMAP& bitmap)
{
    return check() && load(video, bitmap, getFilename());
}

// The program may read only the video, which could be a playlist that names other files. The "file:" prefix
// keeps a name from being taken for a URL.
bool FFmpegHelper::load(const QString& video, TVK_BITMAP& bitmap, const QString& program)
{
    const int longestSeconds = 30;
    const std::string path = QFile::encodeName(QFileInfo(video).absoluteFilePath()).toStdString();
    const ExchangeFolder folder;
    const std::string frame = folder.file("frame.png");
    Program ffmpeg(QFile::encodeName(program));
    ffmpeg.letRead(path);
    ffmpeg.run(
        {"-nostdin", "-i", "file:" + path, "-y", "-ss", "00:00:01", "-vframes", "1", "-an", "-vcodec", "png",
         "-f", "rawvideo", frame},
        folder, [] { return false; }, longestSeconds);
    return TVK::load(QFile::decodeName(frame.c_str()), bitmap, nullptr) == tvkOk;
}
