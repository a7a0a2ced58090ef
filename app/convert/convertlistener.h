// Hears what happens to the pictures of a run while it happens, on whatever thread converts them.
#pragma once

#include <QStringList>

struct ConvertSource;
struct OutputName;
struct TVK_BITMAP;

class ConvertListener {
public:
    // `page` counts from 1, and is -1 if there is only one.
    virtual void pageLoaded(const ConvertSource& source, int page, const TVK_BITMAP& bitmap,
                            bool isDamaged) = 0;
    virtual void notLoaded(const ConvertSource& source, short failure, const QString& reason) = 0;
    virtual void actionFailed(const ConvertSource& source, const QString& text) = 0;
    // The name's path is that of the file that represents the output.
    virtual void written(ConvertSource& source, const OutputName& name, qint64 sourceSize,
                         const QStringList& sideFiles) = 0;
    virtual void notWritten(const ConvertSource& source, const QString& path, short failure) = 0;
    virtual void mayBeDeleted(const ConvertSource& source) = 0;  // once its outputs are delivered
    virtual void notDeleted(const ConvertSource& source, const QString& obstacle) = 0;

    virtual void log(const ConvertSource& source, const QString& text) = 0;
    virtual void logOnce(const ConvertSource& source, const QString& text) = 0;  // in the whole run

protected:
    ~ConvertListener() = default;
};
