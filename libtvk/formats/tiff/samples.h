// Converts samples as TIFF files store them into rows of 8-bit channels.
#pragma once

#include <cstddef>
#include <cstdint>

#include "libtvk/formats/shared/levels.h"

struct TiffSamples {
    int bits;
    bool isFloat, isSigned, bigEndian;
    int predictor;
    int shift;  // right shift that reduces 16-bit samples to 8 bits
    int step;   // samples from one pixel to the next; 1 when each plane has rows of its own
    bool separate;

    int channels;          // of the rows that come out; 0 when the stored bits are passed on as they are
    int places[4];         // which sample of the pixel, or which plane, each channel is
    bool hasAlpha;         // the last channel
    bool alphaMultiplied;  // the colours have been multiplied by it

    int colours() const { return channels - hasAlpha; }
    bool isWhole() const;  // every sample becomes a channel, in the same order
};

// Undoes the predictor in one stored row, and converts it to the processor's byte order.
void TiffApplyPredictor(unsigned char* row, size_t rowBytes, const TiffSamples& samples);

// Adds the colours of a stored row, or of one row of each plane, planeBytes apart. Samples that equal noData
// are no measurements.
void tvkMeasureTiffRow(const unsigned char* stored, size_t planeBytes, int pixels, const TiffSamples& samples,
                       double noData, SampleMeasurements* found);

// Converts the output of TiffApplyPredictor to 8-bit channels. `stored` is one row, or one row of each plane,
// planeBytes apart.
void tvkConvertTiffRow(const unsigned char* stored, size_t planeBytes, unsigned char* row, int pixels,
                       const TiffSamples& samples, const SampleLevels& levels);

// Subsampled YCbCr: each block of across x down luma samples is followed by one Cb and one Cr.
struct TiffColourBlocks {
    int across, down;
    double red, green, blue;               // luma coefficients
    double black, lumaScale, colourScale;  // video levels are narrower than 0 to 255

    int samplesInRow(int width) const { return (width + across - 1) / across * (across * down + 2); }
};
// Converts one row of blocks into `down` rows of RGB.
void TiffYCbCrToRgb(const unsigned char* blocks, unsigned char* rows, int width,
                    const TiffColourBlocks& coding);
