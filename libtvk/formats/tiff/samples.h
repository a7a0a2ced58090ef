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
    bool areIndexes;       // with alpha beside them, so that colours must come out

    int colours() const { return channels - hasAlpha; }
    bool isWhole() const;  // every sample becomes a channel, in the same order
};

// Undoes the predictor in one stored row, and converts it to the processor's byte order.
void TiffApplyPredictor(unsigned char* row, size_t rowBytes, const TiffSamples& samples);

// Adds the colours of a stored row, or of one row of each plane, planeBytes apart. Samples that equal noData
// are no measurements.
void tvkMeasureTiffRow(const unsigned char* stored, size_t planeBytes, int pixels, const TiffSamples& samples,
                       double noData, SampleMeasurements* found);

// Many files call their samples signed although they are ordinary greys. Read wrongly, neighbours lie far
// apart where a picture passes from one half of the numbers to the other.
struct TiffSigns {
    int64_t samples = 0, white = 0, black = 0;  // as ordinary greys
    int64_t acrossZero = 0, acrossEnds = 0;  // neighbours that are close only as signed, or as ordinary ones
    bool meetAtZero = false;

    bool areWrong(int bits) const
    {
        if (white + black == samples)
            return true;
        if (acrossEnds == 0)
            return bits == 8 && !meetAtZero;
        return acrossEnds > acrossZero || 4 * white > samples;  // a page with black letters has few greys
    }
};
void tvkCompareTiffSigns(const unsigned char* stored, size_t planeBytes, int pixels,
                         const TiffSamples& samples, TiffSigns* found);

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
