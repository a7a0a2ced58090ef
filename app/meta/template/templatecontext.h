// The file data for one evaluation of a template, loaded lazily as tokens need it.
#pragma once

#include <QDateTime>
#include <memory>

#include "app/meta/iptc/iptc.h"
#include "app/meta/template/template.h"
#include "app/meta/xmp/xmpmeta.h"
#include "libtvk/core/exif/exif.h"

class TemplateContext {
public:
    TemplateContext(const QString& path, const TemplateData& data);
    ~TemplateContext();
    TemplateContext(const TemplateContext&) = delete;
    TemplateContext& operator=(const TemplateContext&) = delete;

    const TemplateData& data;
    QString folder, name, base, extension;

    const TemplateFile& file();
    // Of the source, as it is stored; may be null.
    const TVK_FILEINFO* storedInfo();
    // The same, but null when a bitmap tells more recent facts.
    const TVK_FILEINFO* info();
    const _tvk_metadatentry* metadata();
    const XmpMeta& xmp();
    QString iptcText(int dataset);
    QString annotation();
    QString comment();

    QString exifText(int tag, int groups = tvkExifIfd0 | tvkExifPhoto);

    // Formats with strftime letters, or by data.dateStyle if format is empty. The time may be invalid.
    QString dateText(const QDate& date, const QTime& time, const QString& format) const;

private:
    QString m_path;
    std::unique_ptr<TemplateFile> m_file;
    std::unique_ptr<IPTC_DATA> m_iptc;
    std::unique_ptr<XmpMeta> m_xmp;
};
