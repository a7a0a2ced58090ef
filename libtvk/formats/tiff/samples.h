// Samples as TIFF files store them, on their way to rows of 8-bit channels.
#pragma once

#include <cstddef>
#include <cstdint>

struct TiffSamples {
    int bits;
    bool isFloat, bigEndian;
    int predictor;
    int shift;  // of 16 bits, down to the 8 that are shown
    int step;   // samples from one pixel to the next; 1 when each plane has rows of its own
    bool separate;

    int channels;          // of the rows that come out; 0 when the stored bits are passed on as they are
    int places[4];         // which sample of the pixel, or which plane, each channel is
    bool alphaMultiplied;  // the colours have been multiplied by the last channel

    bool isWhole() const;  // every sample becomes a channel, in the same order
};

// Makes one stored row plain numbers in the processor's byte order: undoes the predictor and swaps bytes.
void TiffApplyPredictor(unsigned char* row, size_t rowBytes, const TiffSamples& samples);

// The darkest and the brightest sample of a picture that is shown with all its contrast.
struct TiffLevels {
    bool known;
    double low, high;  // nothing is stretched when they are the same
};
void tvkFindTiffLevels(const unsigned char* row, int count, const TiffSamples& samples, TiffLevels* levels);

// Fills a row with channels from what TiffApplyPredictor has left: one row, or one of each plane, planeBytes
// apart.
void tvkConvertTiffRow(const unsigned char* stored, size_t planeBytes, unsigned char* row, int pixels,
                       const TiffSamples& samples, const TiffLevels& levels);

// Subsampled YCbCr: each block of across x down luma samples is followed by one Cb and one Cr.
struct TiffColourBlocks {
    int across, down;
    double red, green, blue;  // luma coefficients

    int samplesInRow(int width) const { return (width + across - 1) / across * (across * down + 2); }
};
// One row of blocks as rows of red, green and blue.
void TiffYCbCrToRgb(const unsigned char* blocks, unsigned char* rows, int width,
                    const TiffColourBlocks& coding);
