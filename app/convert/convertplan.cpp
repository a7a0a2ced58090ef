#include "app/convert/convertplan.h"

#include <QFile>
#include <algorithm>
#include <cstring>

#include "app/core/bridge/loadpicture.h"
#include "app/meta/template/template.h"
#include "libtvk/api/formats.h"
#include "libtvk/core/formattable.h"

namespace {

bool hasExtensionForEachSize(int format)
{
    const _tvk_format* const row = tvkFormatAt(format);
    const std::vector<_tvk_savetype> types = row ? tvkAcceptedTypes(*row) : std::vector<_tvk_savetype>();
    return std::any_of(types.begin(), types.end(),
                       [](const _tvk_savetype& entry) { return entry.Suffix && entry.Width; });
}

// Whether the file information must be read before an output is named. Counters need it too, so that a file
// that is not a picture uses up no number.
bool needsInfo(const ConvertJob& job)
{
    const QString& name = job.nameTemplate;
    return job.format < 0 || job.allPages || (job.multipage && tvkSupportMultiPage(job.format)) ||
           job.keepExtension || name.contains('#') || name.contains('$') || TemplateNeedReadInfo(name) ||
           hasExtensionForEachSize(job.format);
}

// Layers are parts of one picture, which comes first and is complete by itself.
bool holdsLayers(const TVK_FILEINFO& source)
{
    const auto names = {"psd", "psb", "pdd"};
    return std::any_of(names.begin(), names.end(),
                       [&](const char* name) { return source.Format == tvkFormatGetIndex(name); });
}

short loadErrorOf(const QString& path, QString* reason)
{
    TvkFileInfo info;
    const short failure = tvkFileInformation(QFile::encodeName(path), -1, 0, &info);
    *reason = info.ErrorText;
    return failure ? failure : short(tvkNotRecognised);
}

}  // namespace

int outputFormat(const ConvertJob& job, const TVK_FILEINFO& source)
{
    if (job.format >= 0)
        return job.format;
    // The HEIF reader also reads AVIF, but the HEIF writer would turn such files into HEIC.
    const int own = strcmp(source.Description, "AVIF") ? source.Format : tvkFormatGetIndex("avif");
    return tvkFormatIsWritable(own) ? own : tvkFormatGetIndex("png");
}

ConvertPlan::ConvertPlan(const ConvertJob& job, OutputNames::Ask ask) : m_job(job), m_ask(std::move(ask)) {}

bool ConvertPlan::next(ConvertItem& item)
{
    const QMutexLocker lock(&m_lock);
    if (!m_names)
        m_names.emplace(m_job, m_ask);
    if (!m_source && !openSource())
        return false;

    ConvertSource& source = *m_source;
    item = {m_source, source.failure ? OutputName() : nameOutput(), m_nextPage,
            source.isJoined ? source.pages : 1};
    m_nextPage += item.pageCount;
    ++source.runningItems;
    source.allItemsStarted = m_nextPage >= source.pages;
    if (source.allItemsStarted)
        m_source.reset();
    return !item.output.isCancelled;
}

bool ConvertPlan::finishItem(const ConvertItem& item)
{
    const QMutexLocker lock(&m_lock);
    return --item.source->runningItems == 0 && item.source->allItemsStarted;
}

void ConvertPlan::rename(OutputName& output)
{
    const QMutexLocker lock(&m_lock);
    m_names->rename(output);
}

void ConvertPlan::addWritten(const QString& path)
{
    const QMutexLocker lock(&m_lock);
    m_names->addWritten(path);
}

bool ConvertPlan::isListedAgain(int input)
{
    const QMutexLocker lock(&m_lock);
    return m_names->isListedAgain(input);
}

bool ConvertPlan::openSource()
{
    if (m_nextInput >= m_job.inputs.size())
        return false;
    m_source = std::make_shared<ConvertSource>();
    ConvertSource& source = *m_source;
    source.index = m_nextInput++;
    source.path = m_job.inputs[source.index];
    m_nextPage = 0;
    m_info.clear();

    source.file = SourceFile(source.path);
    if (needsInfo(m_job) && !readInfo())
        source.failure = loadErrorOf(source.path, &source.reason);
    source.format = outputFormat(m_job, m_info);
    const bool joinsPages = m_job.multipage && tvkSupportMultiPage(source.format);
    if (m_job.allPages || (joinsPages && !holdsLayers(m_info)))
        source.pages = std::max(m_info.NumberOfImages, 1);
    source.isJoined = joinsPages && source.pages > 1;
    return true;
}

bool ConvertPlan::readInfo()
{
    TvkFileInfo page;
    if (!TVK::loadInfo(m_source->path, &page, true, m_nextPage, m_job.load))
        return false;
    TVK::turnInfoUpright(&page, m_job.load);
    m_info = page;
    return true;
}

OutputName ConvertPlan::nameOutput()
{
    if (m_nextPage > 0 && TemplateNeedReadInfo(m_job.nameTemplate))
        readInfo();                // a damaged page is named from the information of the previous one
    TVK_FILEINFO result = m_info;  // a shallow copy: m_info keeps owning the strings and lists
    for (const auto& action : m_job.actions)
        if (m_info.isFilled())
            action.first->updateFileInfo(result, action.second);
    const bool isOneOfPages = m_source->pages > 1 && !m_source->isJoined;
    return m_names->getOutputFilename(m_source->index, m_info, result, m_source->format, isOneOfPages);
}
