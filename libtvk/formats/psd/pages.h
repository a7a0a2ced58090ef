// The channels of a page and their rows. A page is the merged picture, a layer or a mask.
#pragma once

#include "libtvk/formats/psd/document.h"
#include "libtvk/formats/psd/rows.h"

struct PsdPage {
    PsdPage(const PsdDocument& document, int width, int height);

    // For each plane of the picture, the channel that it comes from. Grey with alpha becomes RGBA.
    std::vector<int> planes() const;
    // Keeps only a part, before any row is read. Samples must have 8 bits or more.
    void crop(int left, int top, int partWidth, int partHeight);

    int width, height;
    int storedBytes;  // of a channel's row
    int rowBytes;     // the same when samples of 16 bits are reduced to 8
    int firstColumn = 0;
    std::vector<PsdRows> channels;
    bool onWhite = false;  // the last channel is alpha, and the others are mixed with white
};

// Reads the next row of each channel, with 8 bits a sample or fewer.
class PsdPageRows {
public:
    explicit PsdPageRows(const PsdPage& page);

    // A channel's missing row (usually of the last channel) is filled with 0; the other channels are
    // unaffected.
    bool read();
    unsigned char* channel(size_t index) { return m_row.data() + index * m_rowBytes; }

private:
    bool readChannel(PsdRows& rows, unsigned char* row);

    std::vector<PsdRows> m_channels;
    const size_t m_rowBytes;
    std::vector<unsigned char> m_stored, m_row;
};

// Opens the first channels of the merged picture.
short tvkOpenPsdMerged(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document, int channels,
                       PsdPage* page);
// Finds a layer's channels by their ids. A layer may lack transparency.
short tvkOpenPsdChannels(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                         const PsdLayer& layer, const std::vector<int>& wanted, PsdPage* page);

// Opens a layer's colours, and its transparency if it has some.
short tvkOpenPsdLayer(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                      const PsdLayer& layer, PsdPage* page);

void tvkDescribePsdPage(const PsdDocument& document, const PsdPage& page, _ld_info* info);
short tvkReadPsdPage(_ld_fileio* context, const PsdDocument& document, const PsdPage& page);
short tvkReadPsdLayer(_tvk_iostream_* stream, _ld_fileio* context, const PsdDocument& document,
                      const PsdLayer& layer);
