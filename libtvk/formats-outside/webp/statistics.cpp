// Encoder statistics, in the wording of libwebp's own tools.
#include <string>

#include "libtvk/formats-outside/webp/webp.h"

namespace {

// Collects the lines first, so that the reports of concurrent saves do not interleave.
struct Report {
    // Grows with each add() and goes out in a single write at the end.
    std::string text;

    // The format is argument 2 in the attribute, as the hidden object pointer counts as argument
    // 1.
    void add(const char* format, ...) __attribute__((format(printf, 2, 3)))
    {
        // A piece longer than 255 characters is cut, so long passages must be split over several
        // calls.
        char line[256];
        va_list values;
        va_start(values, format);
        vsnprintf(line, sizeof line, format, values);
        va_end(values);
        text += line;
    }
};

// A whole of 0 gives 0 instead of a division by zero; 90 of 120 gives 75.
double percent(double part, double whole)
{
    return whole > 0 ? 100 * part / whole : 0;
}

// Serves both a lossless picture and the losslessly packed alpha plane of a lossy one; the
// parameter "what" tells them apart in the text.
void addLossless(const WebPAuxStats& facts, const char* what, Report* report)
{
    // The index is the bit number in lossless_features, so the order must not change: a value of 5
    // has bits 0 and 2 and prints PREDICTION and SUBTRACT-GREEN.
    static const char* const features[] = {" PREDICTION", " CROSS-COLOR-TRANSFORM", " SUBTRACT-GREEN",
                                           " PALETTE"};
    report->add("Lossless-%s compressed size: %d bytes\n", what, facts.lossless_size);
    if (facts.lossless_features) {
        report->add("  * Lossless features used:");
        for (int i = 0; i < 4; ++i)
            if (facts.lossless_features >> i & 1)
                report->add("%s", features[i]);
        report->add("\n");
    }
    report->add("  * Precision Bits: histogram=%d transform=%d cache=%d\n", facts.histogram_bits,
                facts.transform_bits, facts.cache_bits);
    if (facts.palette_size > 0)
        report->add("  * Palette size:   %d\n", facts.palette_size);
}

void addBlocks(const WebPAuxStats& facts, Report* report)
{
    // Skipped blocks, block_count[2], are not added to the total, but are shown as a share of it.
    // With small = 30 and large = 90 the total is 120, and intra16 gets 75.00%.
    const int small = facts.block_count[0], large = facts.block_count[1], total = small + large;
    report->add("block count:  intra4: %d\n              intra16: %d  (-> %.2f%%)\n", small, large,
                percent(large, total));
    report->add("              skipped block: %d (%.2f%%)\n", facts.block_count[2],
                percent(facts.block_count[2], total));
    report->add("bytes used:  header:         %6d  (%.1f%%)\n             mode-partition: %6d  (%.1f%%)\n",
                facts.header_bytes[0], percent(facts.header_bytes[0], facts.coded_size),
                facts.header_bytes[1], percent(facts.header_bytes[1], facts.coded_size));
    if (facts.alpha_data_size > 0)
        report->add("             transparency:   %6d (%.1f dB)\n", facts.alpha_data_size,
                    double(facts.PSNR[4]));
    if (facts.layer_data_size > 0)
        report->add("             enhancement:    %6d\n", facts.layer_data_size);
    // Starts a table that the next calls fill cell by cell, one column for each segment; the field
    // widths keep the columns under their titles.
    report->add(" Residuals bytes  |segment 1|segment 2|segment 3|segment 4|  total\n    macroblocks:  ");
    // The conversion to int cuts off the fraction: 2 of 3 blocks show as 66%, so the row can add
    // up to less than 100.
    for (const int size : facts.segment_size)
        report->add("|      %2d%%", int(percent(size, total)));
    report->add("| %7d\n      quantizer:  ", total);
    for (const int quantiser : facts.segment_quant)
        report->add("| %7d ", quantiser);
    report->add("|\n   filter level:  ");
    for (const int level : facts.segment_level)
        report->add("| %7d ", level);
    report->add("|\n");
}

}  // namespace

// The picture must have its stats set, and the encoder must have filled them: the pointer is used
// unchecked.
void webpPrintStatistics(const WebPConfig& config, const WebPPicture& picture)
{
    const WebPAuxStats& facts = *picture.stats;
    Report report;
    report.add("File:      %s\n", "");
    const char* const alpha = !config.lossless && facts.alpha_data_size > 0 ? " (with alpha)" : "";
    report.add("Dimension: %d x %d%s\n", picture.width, picture.height, alpha);
    // Without a line end, since the lossy branch continues this line with the PSNR values and the
    // lossless one just closes it.
    report.add("Output:    %d bytes", facts.coded_size);
    if (config.lossless) {
        report.add("\n");
        addLossless(facts, "ARGB", &report);
    } else {
        report.add(" Y-U-V-All-PSNR %2.2f %2.2f %2.2f   %2.2f dB\n", double(facts.PSNR[0]),
                   double(facts.PSNR[1]), double(facts.PSNR[2]), double(facts.PSNR[3]));
        if (facts.block_count[0] + facts.block_count[1] > 0)
            addBlocks(facts, &report);
        // In a lossy file this size belongs to the alpha plane; 0 means that it was not packed
        // losslessly.
        if (facts.lossless_size > 0)
            addLossless(facts, "alpha", &report);
    }
    fwrite(report.text.data(), 1, report.text.size(), stderr);
}
