/*
 * Turns stored bytes of a DNG image into linear 16-bit levels, and evens out black levels that
 * differ by row or column. The DngTones constructor gathers the linearization curve, the black and
 * white levels and the tone curves from the file. level() then applies them in that order, with
 * values from 0 to 1 between the steps. subtractBlackOfLines works separately, on samples that are
 * already decoded, and changes them in place.
 */
#include "libtvk/raw/decoders/shared/dngtones.h"

#include <cmath>
#include <numeric>
#include <utility>

#include "libtvk/core/exif/walk.h"

namespace {

const char* const damagedLevels = "The black or white level is damaged";
const double white = 0xFFFF;

// Also for what is no number.
double withinRange(double level)
{
    return level > 0 ? std::min(level, 1.0) : 0;
}

std::vector<double> readNumbers(RAW& raw, const RAW::StoredNumbers& field)
{
    // The clamp turns a negative count into an empty list and keeps a damaged one from reserving
    // much memory.
    std::vector<double> numbers(size_t(std::clamp(field.count, 0, 0xFFFF)));
    raw.seek(field.place);
    for (double& number : numbers) {
        number = raw.getreal(field.type);
        RAW::require(std::isfinite(number), damagedLevels);
    }
    return numbers;
}

double largest(const std::vector<double>& numbers)
{
    return numbers.empty() ? 0 : *std::max_element(numbers.begin(), numbers.end());
}

std::vector<double> readBlackOfLines(RAW& raw, const RAW::StoredNumbers& field)
{
    const std::vector<double> levels = readNumbers(raw, field);
    // This bound keeps the later conversions to int in subtractBlackOfLines within range.
    for (const double level : levels)
        RAW::require(std::abs(level) <= white, damagedLevels);
    return levels;
}

double roundedMean(const std::vector<double>& numbers)
{
    const double sum = std::accumulate(numbers.begin(), numbers.end(), 0.0);
    return numbers.empty() ? 0 : std::floor(sum / double(numbers.size()) + 0.5);
}

double ofLine(const std::vector<double>& levels, int line)
{
    return size_t(line) < levels.size() ? levels[size_t(line)] : 0;
}

std::function<double(double)> throughTable(std::vector<uint16_t> table)
{
    return [table = std::move(table)](double level) {
        // Levels beyond a short table get its last entry: with 256 entries, 0.5 becomes place
        // 32768 and is cut to 255. The table must not be empty, and the level must not be
        // negative, which withinRange sees to in level().
        return table[std::min(size_t(level * white + 0.5), table.size() - 1)] / white;
    };
}

std::function<double(double)> readTable(RAW& raw, uint32_t opcodeBytes)
{
    // A damaged count can't ask for much more than the opcode's own bytes could hold. The lower
    // limit of 1 keeps the table from being empty.
    const uint32_t most = std::min(opcodeBytes / 2 + 1, 0x10000u);
    std::vector<uint16_t> table(std::clamp(raw.get4(), 1u, most));
    raw.read_shorts(table.data(), table.size());
    return throughTable(std::move(table));
}

std::function<double(double)> readPolynomial(RAW& raw)
{
    const uint32_t highestDegree = 8;
    // A degree of 2 means three factors, the constant first. Adding 1 after the limit keeps a huge
    // stored degree from wrapping to 0.
    std::vector<double> factors(std::min(raw.get4(), highestDegree) + 1);
    for (double& factor : factors)
        factor = raw.getreal(ExifDouble);
    return [factors = std::move(factors)](double level) {
        double sum = 0, power = 1;
        for (const double factor : factors) {
            sum += factor * power;
            power *= level;
        }
        return sum;
    };
}

}  // namespace

DngTones::DngTones(RAW& raw) : m_samples(int(raw.samples_per_pixel)), m_tones(raw.samples_per_pixel)
{
    std::copy_n(raw.curve, m_linear.size(), m_linear.begin());
    // The order matters: readWhite needs the black levels for its ranges, and assumeSrgb fills in
    // only the samples for which readOpcodes found no tone.
    readBlack(raw);
    readWhite(raw);
    readOpcodes(raw);
    assumeSrgb(raw);
    // level() already subtracts black and stretches to the full 16 bits, so later steps must not
    // do so again.
    raw.black = 0;
    std::fill(std::begin(raw.channel_black), std::end(raw.channel_black), 0);
    raw.maximum = uint32_t(white);

    // One curve per sample is enough only if black is the same at every place. Otherwise m_curves
    // stays empty.
    if (m_patternRows * m_patternColumns > 1 || !m_blackOfRow.empty() || !m_blackOfColumn.empty())
        return;
    m_curves.resize(size_t(m_samples));
    for (int sample = 0; sample < m_samples; ++sample)
        for (int byte = 0; byte < 256; ++byte)
            m_curves[size_t(sample)][size_t(byte)] = level(byte, 0, 0, sample);
}

uint16_t DngTones::level(int byte, int row, int col, int sample) const
{
    const int place = row % m_patternRows * m_patternColumns + col % m_patternColumns;
    const double black =
        patternBlack(place, sample) + ofLine(m_blackOfRow, row) + ofLine(m_blackOfColumn, col);
    // For example, a linear value of 33000 with black 1000 and range 64000 gives 0.5, and without
    // tones the result is 32767.
    double level = withinRange((m_linear[size_t(byte)] - black) / m_range[size_t(sample)]);
    for (const Tone& tone : m_tones[size_t(sample)])
        level = withinRange(tone(level));
    return uint16_t(level * white);
}

double DngTones::patternBlack(int place, int sample) const
{
    // The remainder lets a short list repeat, so a single black level serves all samples and
    // places.
    return m_black[size_t(place * m_samples + sample) % m_black.size()];
}

void DngTones::readBlack(RAW& raw)
{
    const Numbers size = readNumbers(raw, raw.dng_levels.black_pattern);
    if (size.size() == 2) {
        const double most = 64;
        // A size of 0 would make level() divide by zero when it takes the remainder.
        RAW::require(std::min(size[0], size[1]) >= 1 && std::max(size[0], size[1]) <= most, damagedLevels);
        m_patternRows = int(size[0]);
        m_patternColumns = int(size[1]);
    }
    m_black = readNumbers(raw, raw.dng_levels.black);
    if (m_black.empty())
        m_black = {0};
    m_blackOfRow = readNumbers(raw, raw.dng_levels.black_of_row);
    m_blackOfColumn = readNumbers(raw, raw.dng_levels.black_of_column);
}

// All places share the range of the one with the greatest black level.
void DngTones::readWhite(RAW& raw)
{
    Numbers whites = readNumbers(raw, raw.dng_levels.white);
    if (whites.empty())
        whites = {double(m_linear.back())};
    for (int sample = 0; sample < m_samples; ++sample) {
        Numbers blacks;
        for (int place = 0; place < m_patternRows * m_patternColumns; ++place)
            blacks.push_back(patternBlack(place, sample));
        // With white 4095, pattern blacks 250 and 256 and a largest row black of 3, the range is
        // 3836. Places with less black then go past 1 at white and are clipped, so white is even
        // everywhere.
        m_range.push_back(whites[size_t(sample) % whites.size()] - largest(blacks) - largest(m_blackOfRow) -
                          largest(m_blackOfColumn));
        RAW::require(m_range.back() > 0, damagedLevels);
    }
}

void DngTones::readOpcodes(RAW& raw)
{
    // The opcode list is big-endian whatever the byte order of the file, which is restored at the
    // end.
    const uint16_t fileOrder = std::exchange(raw.byte_order, RAW::bigEndian);
    raw.seek(raw.maker_data_offset);
    for (uint32_t left = raw.maker_data_offset ? raw.get4() : 0; left > 0 && !raw.ran_out; --left) {
        const uint32_t opcode = raw.get4();
        raw.skip(8);
        const uint32_t length = raw.get4();
        // Reading resumes here after each opcode, however much of it was used, so unknown ones are
        // passed over.
        const int64_t next = raw.tell() + length;
        if (opcode == DngMapTable || opcode == DngMapPolynomial) {
            raw.skip(16);
            const uint32_t first = raw.get4(), count = raw.get4();
            raw.skip(8);
            const Tone tone = opcode == DngMapTable ? readTable(raw, length) : readPolynomial(raw);
            // Comparing the distance from `first` avoids the sum first + count, which could wrap
            // in 32 bits. Several tones for a plane run in file order.
            for (size_t plane = first; plane < m_tones.size() && plane - first < count; ++plane)
                m_tones[plane].push_back(tone);
        }
        raw.seek(next);
    }
    raw.byte_order = fileOrder;
}

// Bytes without any curve would have too few dark levels to be linear.
void DngTones::assumeSrgb(RAW& raw)
{
    for (size_t byte = 0; byte < m_linear.size(); ++byte)
        if (m_linear[byte] != byte)
            return;
    // The new curve is read back from raw.curve. m_linear is a copy made earlier and keeps the
    // identity.
    raw.gamma_curve(1 / 2.4, 12.92, RAW::Gamma::ToLinear, 0xFFFF);
    for (std::vector<Tone>& tones : m_tones)
        if (tones.empty())
            tones.push_back(throughTable({std::begin(raw.curve), std::end(raw.curve)}));
}

void subtractBlackOfLines(RAW& raw)
{
    const std::vector<double> ofRow = readBlackOfLines(raw, raw.dng_levels.black_of_row),
                              ofColumn = readBlackOfLines(raw, raw.dng_levels.black_of_column);
    if (ofRow.empty() && ofColumn.empty())
        return;
    // Only the deviation from the mean is removed. Row levels 10 and 14 have the mean 12, so their
    // cells change by +2 and -2, and both rows keep a black of 12.
    const double mean = roundedMean(ofRow) + roundedMean(ofColumn);
    std::vector<int> excess(size_t(raw.width));
    for (int col = 0; col < raw.width; ++col)
        excess[size_t(col)] = int(lround(ofLine(ofColumn, col) - mean));
    raw.share_rows(0, raw.height, [&](int row) {
        // Without a raw image, pixels are four values apart, of which only the first
        // samples_per_pixel are changed.
        const int channels = raw.raw_image ? 1 : int(raw.samples_per_pixel), step = raw.raw_image ? 1 : 4;
        uint16_t* value =
            raw.raw_image ? raw.raw_row(raw.top_margin + row) + raw.left_margin : raw.image_row(row)->data();
        const int excessOfRow = int(lround(ofLine(ofRow, row)));
        for (int col = 0; col < raw.width; ++col, value += step)
            for (int c = 0; c < channels; ++c)
                value[c] = clip16(value[c] - excessOfRow - excess[size_t(col)]);
    });
    // Where the black level is highest, clipped cells end up lowest.
    const double highest = largest(ofRow) + largest(ofColumn);
    // In the example of 10 and 14, a maximum of 1000 becomes 1000 + 12 - 14 = 998. The lower limit
    // keeps a negative result from being converted to unsigned.
    raw.maximum = uint32_t(std::max(raw.maximum + mean - highest, 0.0));
}
