// A picture's way from its source to a complete file: loads the pages of an output, applies the actions and
// saves them. The output has no name yet, and the source is only read: see OutputCommit.
#pragma once

#include <atomic>

#include "app/convert/convertplan.h"

class ConvertListener;
struct TvkSaveParams;

class OutputWriter {
public:
    OutputWriter(const ConvertJob& job, const std::atomic<bool>& stop, ConvertListener& listener)
        : m_job(job), m_stop(stop), m_listener(listener)
    {
    }

    // Returns false if the output is not to be committed; the listener knows why. May run on several threads.
    bool write(const ConvertItem& item, SafeWrite& output, int& pagesLoaded) const;

private:
    struct Page;

    short writePages(const ConvertItem& item, SafeWrite& output, int& pagesLoaded) const;
    bool loadPage(const ConvertItem& item, int number, Page& page) const;
    bool isAtRisk(const ConvertItem& item) const;  // the source may be deleted or replaced
    void noteLoss(const ConvertItem& item, const Page& page, uint32_t lost) const;
    bool applyActions(const ConvertItem& item, Page& page) const;
    void leaveOutPaths(const ConvertItem& item, Page& page) const;
    TvkSaveParams saveParams(const ConvertSource& source, const Page& page) const;

    const ConvertJob& m_job;
    const std::atomic<bool>& m_stop;
    ConvertListener& m_listener;
};
