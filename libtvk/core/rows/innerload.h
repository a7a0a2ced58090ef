#pragma once

#include "libtvk/core/bitmap/ownedbitmap.h"
#include "libtvk/core/module.h"

// A picture inside a file, loaded into a bitmap of its own: at full size and without metadata.
class InnerLoad : public _ld_fileio {
public:
    explicit InnerLoad(_tvk_iostream_* stream);
    ~InnerLoad();
    InnerLoad(const InnerLoad&) = delete;
    InnerLoad& operator=(const InnerLoad&) = delete;

    // Returns the reader's result. After tvkReadError, `picture` may hold the rows that could be read.
    short run(const std::function<short(_ld_fileio*)>& read);
    // Its texts, coding and resolution, to be delivered with a bitmap made from it.
    _ld_info toDeliver() const;

    OwnedBitmap picture;
    TVK_FILEINFO facts = {};
};

// Delivers a bitmap that a reader has put together. `info` supplies the texts and the resolution.
short tvkDeliverBitmap(_ld_fileio* context, _ld_info* info, const TVK_BITMAP& bitmap);
