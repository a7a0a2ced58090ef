/*
 * Decides which rows to load next and merges the results back into the list entries. feed() tops
 * up a limited set of outstanding requests, each known by a ticket; the thread pool announces
 * results, applyResults() matches them to entries by ticket, and feed() runs again. When the list
 * or the visible range changes, takeBack() withdraws requests and rewinds the passes so that the
 * new order takes effect at once. Entries are reached through raw pointers in m_rows and
 * m_requested, so they must stay alive until their requests are withdrawn.
 */
#include "app/filelist/loader/thumbloader.h"

#include "app/core/settings/tvksettings.h"
#include "app/core/settings/viewsettings.h"
#include "app/filelist/items/itemdata.h"
#include "app/filelist/loader/thumbloaderthread.h"
#include "app/filelist/settings/mythumbsettings.h"
#include "libtvk/core/exif/exif.h"

namespace {

// Keeps the queue short. The priority row is requested without checking this limit.
const int mostRequested = 64;
// Until setFirstItemToLoad() is called, rows 0 to 99 count as being on screen.
const int rowsOfUnknownScreen = 100;
const qint64 enoughThumbnailBytes = 96 << 20;

// Builds a fresh snapshot instead of changing the old one, which running jobs may still be
// reading.
std::shared_ptr<const LoadOptions> presentOptions()
{
    auto options = std::make_shared<LoadOptions>();
    options->pictures = MySingleton<TVKSettings>::instance().load;
    options->pictures.correctThumbnailAspect = MySingleton<ViewSettings>::instance().adjustZoomDpi;
    options->sidecars = MySingleton<MyThumbSettings>::instance().metadata.sidecars();
    return options;
}

}  // namespace

ThumbLoader::ThumbLoader(QObject* parent)
    : QObject(parent),
      m_thread(new ThumbLoaderThread(this)),
      m_firstVisible(0),
      m_lastVisible(rowsOfUnknownScreen - 1),
      m_mostThumbnailBytes(enoughThumbnailBytes)
{
    // The signal is emitted on a pool thread that holds the queue's mutex. A direct call would run
    // applyResults() there, and getListToUpdate() would try to lock the same mutex again.
    connect(m_thread, &ThumbLoaderThread::hasResults, this, &ThumbLoader::thumbLoaded, Qt::QueuedConnection);
}

void ThumbLoader::setFileList(const QVector<ItemData*>& rows, bool loadThumbnails, bool onTheFly)
{
    EXIFLangCheck();
    // Touches the entries of the previous list, so these must still exist unless stopLoading() was
    // called before they were deleted.
    takeBack(false);
    m_options = presentOptions();
    m_rows = rows;
    m_isStopped = false;
    m_loadThumbnails = loadThumbnails;
    m_onTheFly = onTheFly;
    m_thumbnailFilter = MySingleton<MyThumbSettings>::instance().viewSettings.thumbnailFilter;
    m_visibleSeen = m_factsSeen = m_infoSeen = m_withoutFacts = 0;
    for (const ItemData* const item : rows)
        m_withoutFacts += !item->hasFacts();
    feed();
}

void ThumbLoader::stopLoading()
{
    // Needs the entries too, to clear their requested marks. A result announced earlier may still
    // arrive, but its ticket is no longer known and m_isStopped keeps feed() idle.
    takeBack(false);
    m_rows.clear();
    m_isStopped = true;
    if (!m_isLoading)
        return;
    m_isLoading = false;
    emit m_thread->loadFinished(false);
}

void ThumbLoader::setFirstItemToLoad(int first, int last, int selected)
{
    m_firstVisible = qMax(first, 0);
    m_lastVisible = last;
    m_priorityItem = selected;
    // Collects finished results first. takeBack() keeps only requests that are still running, so a
    // finished but uncollected one would be forgotten and read again.
    applyResults();
    takeBack(true);
    m_visibleSeen = 0;
    feed();
}

bool ThumbLoader::isVisible(int row, int margin) const
{
    return !m_onTheFly || m_lastVisible < 0 ||
           (row >= m_firstVisible - margin && row <= m_lastVisible + margin);
}

// What the item still needs loaded, apart from its facts.
std::optional<LoadDepth> ThumbLoader::lacks(const ItemData& item) const
{
    if (item.has(ItemData::FlagNothingToLoad))
        return {};
    // Tested before the info, because a thumbnail request brings the info along.
    if (m_loadThumbnails && !item.isOk() && isVisible(item.row) && item.check(m_thumbnailFilter, false))
        return LoadDepth::Thumbnail;
    return item.has(ItemData::FlagInfoLoaded) ? std::nullopt : std::optional(LoadDepth::Info);
}

void ThumbLoader::feed()
{
    if (m_isStopped)
        return;
    std::vector<ThumbLoaderThread::Request> requests;
    const auto isFull = [&] { return m_requested.size() >= mostRequested; };
    // The mark set here keeps later passes from requesting the same row twice.
    const auto ask = [&](ItemData* item, LoadDepth depth) {
        item->setRequested(true);
        m_requested.insert(++m_lastTicket, {item, depth});
        requests.push_back({{*item->facts(), depth, m_size}, m_lastTicket});
    };
    const auto isFree = [](const ItemData& item) {
        return !item.has(ItemData::FlagNothingToLoad | ItemData::FlagRequested);
    };
    const auto askForVisible = [&](ItemData* item) {
        if (const std::optional<LoadDepth> depth = lacks(*item); depth && isFree(*item))
            ask(item, *depth);
    };

    const int count = m_rows.size();
    // The count is cut at the end of the list: with rows 10 to 19 on screen but only 15 rows, it
    // is 5.
    const int visible = !m_onTheFly || m_lastVisible < 0
                            ? count
                            : qBound(0, m_lastVisible + 1 - m_firstVisible, count - m_firstVisible);
    // Only at the start of a pass over the screen. The loop below meets this row again, but
    // isFree() then skips it.
    if (m_visibleSeen == 0 && m_priorityItem >= 0 && m_priorityItem < count && isVisible(m_priorityItem))
        askForVisible(m_rows[m_priorityItem]);
    // The modulo matters when all rows count as visible: with 100 rows and the first at 90, the
    // order is 90 to 99, then 0 to 89.
    while (m_visibleSeen < visible && !isFull())
        askForVisible(m_rows[(m_firstVisible + m_visibleSeen++) % count]);
    while (m_factsSeen < count && m_withoutFacts && !isFull())
        if (ItemData* const item = m_rows[m_factsSeen++]; isFree(*item) && !item->hasFacts())
            ask(item, LoadDepth::Facts);
    while (m_infoSeen < count && !isFull())
        if (ItemData* const item = m_rows[m_infoSeen++];
            isFree(*item) && !item->has(ItemData::FlagInfoLoaded))
            ask(item, LoadDepth::Info);

    if (!requests.empty()) {
        m_thread->add(requests, m_options);
        m_isIncomplete = true;
        const auto needsWork = [this](const ItemData* item) { return lacks(*item).has_value(); };
        // lacks() ignores the requested mark, so the number includes the rows just asked for.
        if (!std::exchange(m_isLoading, true))
            emit m_thread->loadStarted(int(std::count_if(m_rows.cbegin(), m_rows.cend(), needsWork)));
    } else if (m_isIncomplete && m_requested.isEmpty()) {
        m_isLoading = m_isIncomplete = false;
        emit m_thread->loadFinished(true);
    }
}

// Applying results frees places in m_requested, which feed() fills again.
void ThumbLoader::thumbLoaded()
{
    applyResults();
    feed();
}

void ThumbLoader::applyResults()
{
    QVector<int> rows;
    const bool lackedFacts = m_withoutFacts;
    bool isNew = false;
    for (ThumbLoaderThread::Result& result : m_thread->getListToUpdate()) {
        // For a withdrawn ticket, take() returns a default entry whose item is null.
        ItemData* const item = m_requested.take(result.ticket).item;
        if (!item)
            continue;
        item->setRequested(false);
        // This and isNew describe the entry as it was, so both must be read before update().
        m_withoutFacts -= !item->hasFacts();
        isNew |= !item->has(ItemData::FlagInfoLoaded);
        item->update(result.item);
        rows.append(item->row);
        if (result.item.thumbnailDone && item->getImage())
            m_thumbnailBytes += item->getImage()->sizeInBytes();
    }
    if (m_onTheFly && m_thumbnailBytes > m_mostThumbnailBytes)
        dropThumbnails();
    if (!rows.isEmpty())
        emit loaded(rows, isNew);
    if (lackedFacts && !m_withoutFacts)
        emit factsLoaded();
}

void ThumbLoader::takeBack(bool keepsVisible)
{
    QHash<unsigned, Requested> kept;
    for (const unsigned ticket : m_thread->takeBack()) {
        // A running request is kept only if its row is visible and still lacks exactly that depth;
        // otherwise it is aborted.
        const Requested begun = m_requested.value(ticket);
        if (keepsVisible && begun.item && isVisible(begun.item->row) && lacks(*begun.item) == begun.depth)
            kept.insert(ticket, begun);
        else
            m_thread->stop(ticket);
    }
    // Rewind the passes, so that feed() requests the withdrawn items again.
    for (auto request = m_requested.begin(); request != m_requested.end(); ++request) {
        if (kept.contains(request.key()))
            continue;
        request->item->setRequested(false);
        // If m_infoSeen is 200 and row 120 is withdrawn, the pass resumes at 120. m_visibleSeen is
        // not rewound here; callers that go on to feed() reset it themselves.
        m_factsSeen = qMin(m_factsSeen, request->item->row);
        m_infoSeen = qMin(m_infoSeen, request->item->row);
    }
    m_requested = kept;
}

void ThumbLoader::dropThumbnails()
{
    // Four screenfuls on either side are spared: with rows 10 to 19 visible, the margin is 40 and
    // rows up to 59 keep their thumbnails.
    const int margin = 4 * (m_lastVisible + 1 - m_firstVisible);
    m_thumbnailBytes = 0;
    for (int row = 0; row < m_rows.size(); ++row) {
        if (!m_rows[row]->getImage())
            continue;
        if (isVisible(row, margin))
            m_thumbnailBytes += m_rows[row]->getImage()->sizeInBytes();
        else
            m_rows[row]->dropThumbnail();
    }
    // Raising the limit avoids a full scan after every batch when the spared rows alone use a lot:
    // 80 MiB kept gives a limit of 160 MiB, 30 MiB kept gives 96.
    m_mostThumbnailBytes = qMax(enoughThumbnailBytes, 2 * m_thumbnailBytes);
}
