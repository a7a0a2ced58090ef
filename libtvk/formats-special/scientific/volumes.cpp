// Medical scanners and electron microscopes. Each slice of a volume is a page, stretched by its own range.
#include <algorithm>

#include "libtvk/formats-special/scientific/labels.h"
#include "libtvk/formats-special/shared/sidefile.h"
#include "libtvk/formats-special/shared/stretch.h"

namespace {

struct Volume {
    const char* description;
    int64_t width, height, slices, offset;
    SampleFormat format;

    double end() const
    {
        return double(offset) +
               double(width) * double(height) * double(std::max<int64_t>(slices, 1)) * format.bytes();
    }
};

short readSlice(_tvk_iostream_* stream, _ld_fileio* context, const Volume& volume)
{
    Raster raster(volume.description, volume.width, volume.height, 8);
    context->NumberOfImages = int(std::clamp<int64_t>(volume.slices, 1, INT32_MAX));
    const int wanted = context->Params.ImageWanted;
    const int64_t sliceBytes = raster.storedBytes() * volume.format.bytes();
    if (sliceBytes == 0 || wanted < 0 || wanted >= context->NumberOfImages ||
        wanted > stream->Size / sliceBytes)
        return tvkNotRecognised;
    if (volume.end() > double(stream->Size))
        context->PictureFlags |= tvkPictureIncomplete;
    const int64_t offset = volume.offset + wanted * sliceBytes;
    const short result = volume.format.bytes() == 1
                             ? readStoredRows(stream, context, raster, offset)
                             : readStretchedRows(stream, context, raster, offset, volume.format);
    // The other slices are not unused data.
    seekTo(stream, int64_t(std::min(volume.end(), double(stream->Size))));
    return result;
}

// The opened file holds the samples; the header is in a ".hdr" side file.
short readAnalyze(_tvk_iostream_* stream, _ld_fileio* context, const char* description, Endian order)
{
    const uint32_t headerSize = 348;
    const OwnedStream file = openSideFile(stream, "hdr");
    if (!file)
        return tvkNotRecognised;
    ByteReader head(file.get(), headerSize);
    if (head.size() < headerSize || (order == Endian::Big ? head.be32() : head.le32()) != headerSize)
        return tvkNotRecognised;
    const auto word = [&](size_t at) {
        return order == Endian::Big ? head.at(at).be16() : head.at(at).le16();
    };
    if (word(40) >= 4 && word(48) > 1)  // a series of volumes
        context->PictureFlags |= tvkPictureHoldsMore;
    const std::pair<int, SampleType> types[] = {{2, SampleType::U8},
                                                {4, SampleType::S16},
                                                {8, SampleType::S32},
                                                {16, SampleType::Float},
                                                {64, SampleType::Double}};
    for (const auto& [code, type] : types)
        if (code == word(70))
            return readSlice(stream, context, {description, word(42), word(44), word(46), 0, {type, order}});
    return tvkDecline(context, "Analyze: Data type is not supported !");
}

short LoadAnalyze7(_tvk_iostream_* stream, _ld_fileio* context)
{
    return readAnalyze(stream, context, "Analyze", Endian::Little);
}

short LoadNifti(_tvk_iostream_* stream, _ld_fileio* context)
{
    return readAnalyze(stream, context, "Nifti", Endian::Big);
}

short findAvwType(std::string_view name, SampleType& found, _ld_fileio* context)
{
    const std::pair<const char*, SampleType> types[] = {
        {"AVW_UNSIGNED_CHAR", SampleType::U8},   {"AVW_SIGNED_CHAR", SampleType::S8},
        {"AVW_UNSIGNED_SHORT", SampleType::U16}, {"AVW_SIGNED_SHORT", SampleType::S16},
        {"AVW_UNSIGNED_INT", SampleType::U32},   {"AVW_SIGNED_INT", SampleType::S32},
        {"AVW_FLOAT", SampleType::Float},        {"AVW_DOUBLE_FLOAT", SampleType::Double}};
    for (const auto& [text, type] : types)
        if (name == text) {
            found = type;
            return tvkOk;
        }
    return tvkDecline(context, name == "AVW_COMPLEX" ? "Analyze COMPLEX format not currently supported"
                               : name == "AVW_COLOR" ? "Analyze COLOR format not currently supported"
                                                     : "Unrecognized Analyze format");
}

short LoadAnalyze(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 64 << 10);
    const std::string_view versionAndOffset = keyAndValue(readLine(head)).second;
    Volume volume = {
        "Analyze", 1, 1, 1, decimalOf(keyAndValue(versionAndOffset).second), {SampleType::U8, Endian::Big}};
    if (volume.offset <= 0)
        return tvkDecline(context, "Malformed first line in AVW_ImageFile");
    std::string_view type;
    while (int64_t(head.position()) < volume.offset && !head.cut()) {
        const auto [key, value] = keyAndValue(readLine(head));
        if (key == "DataType")
            type = keyAndValue(value).first;
        else if (key == "Width")
            volume.width = decimalOf(value);
        else if (key == "Height")
            volume.height = decimalOf(value);
        else if (key == "Depth")
            volume.slices = decimalOf(value);
        else if (key == "Endian")
            volume.format.order = beginsWith(value, "Little") ? Endian::Little : Endian::Big;
        else if (key == "NumVols" && decimalOf(value) > 1)
            context->PictureFlags |= tvkPictureHoldsMore;
        else if (key == "MoreInformation" && decimalOf(value) == -1)
            break;
    }
    if (const short refusal = findAvwType(type, volume.format.type, context))
        return refusal;
    return readSlice(stream, context, volume);
}

// Old files do not state their byte order, so take the one in which the volume fits into the file.
short LoadMrc(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 1024);
    for (const Endian order : {Endian::Big, Endian::Little}) {
        const auto number = [&](size_t at) {
            return order == Endian::Big ? head.at(at).be32() : head.at(at).le32();
        };
        const uint32_t mode = number(12), extension = number(92);
        Volume volume = {"MRC (Medical Research Council)",
                         number(0),
                         number(4),
                         number(8),
                         1024,
                         {mode ? SampleType::S16 : SampleType::U8, order}};
        if (mode > 1 || volume.end() > double(stream->Size))
            continue;
        if (volume.end() + extension <= double(stream->Size))
            volume.offset += extension;
        else if (head.at(208).accept("MAP "))  // a newer file, so `extension` is reliable: truncated
            return tvkReadError;
        return readSlice(stream, context, volume);
    }
    return tvkNotRecognised;
}

short LoadIrisCT(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader head(stream, 266);
    const int width = head.at(12).le16(), height = head.le16();
    Raster raster("Iris CT", width, height, 32, 1, FlagCmyk);
    raster.ColorModel = ModelCmyk;
    return readRowsToEnd(stream, context, raster, head.at(266));
}

short LoadMri(_tvk_iostream_* stream, _ld_fileio* context)
{
    const uint32_t mriHeader = 7900, ctHeader = 3416;
    ByteReader head(stream, 20);
    const uint32_t offset = head.at(4).be32(), width = head.be32(), height = head.be32();
    if ((offset != mriHeader && offset != ctHeader) || head.be32() != 16)
        return tvkNotRecognised;
    Raster raster(offset == mriHeader ? "Male MRI" : "Male Normal CT", width, height, 8);
    return readStretchedRows(stream, context, raster, offset, {SampleType::U16, Endian::Big});
}

}  // namespace

extern const FormatRows volumeFormats = {
    formatRow("az7", "Analyze-7", "img").weak().reads(LoadAnalyze7).needsFile().alwaysPresent(),
    formatRow("avw", "Analyze", "avw").signature("AVW_ImageFile").reads(LoadAnalyze).alwaysPresent(),
    formatRow("nifti", "Nifti", "img").weak().reads(LoadNifti).needsFile().alwaysPresent(),
    formatRow("mrc", "MRC (Medical Research Council)", "mrc").weak().reads(LoadMrc).alwaysPresent(),
    formatRow("ct", "Iris CT", "ct").signature("\xF8\0\x82\0").reads(LoadIrisCT).byContent(),
    formatRow("pd", "Male MRI", "pd,t1,t2").signature("IMGF").reads(LoadMri).byContent(),
    formatRow("fre", "Male Normal CT", "fre").signature("IMGF").reads(LoadMri),
};
