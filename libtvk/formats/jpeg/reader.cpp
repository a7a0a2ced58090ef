// JPEG files. When a reduced picture is wanted, the reader delivers the embedded EXIF thumbnail or decodes at
// a fraction of the size.
#include <algorithm>
#include <memory>
#include <string_view>
#include <utility>

#include <jerror.h>

#include "libtvk/core/rows/bombs.h"
#include "libtvk/formats/jpeg/jpeg.h"
#include "libtvk/formats/jpeg/thumbnail.h"
#include "libtvk/formats/psd/psd.h"

namespace {

// The length is compared first, so memcmp never reads past the end of a short marker.
bool begins(const jpeg_marker_struct& marker, const void* text, size_t length)
{
    return marker.data_length >= length && !memcmp(marker.data, text, length);
}

// Another program's data can share the marker number, so the name decides. A MarkerIptc segment
// without it is passed on unjoined by addMarker.
bool isResources(const jpeg_marker_struct& marker)
{
    return marker.marker == MarkerIptc && begins(marker, jpegResourcesName.data(), jpegResourcesName.size());
}

// Some programs leave an empty IPTC resource before the one that counts.
std::string withoutEmptyIptc(const std::string& block)
{
    // Copies the block range by range. The name at the front is kept, and `start` is where the
    // next resource begins; it moves on after a dropped resource too, which leaves a gap in the
    // copy.
    ByteReader in(block.data(), block.size());
    in.skip(jpegResourcesName.size());
    size_t start = in.position();
    std::string kept = block.substr(0, start);
    for (PsdResource resource; tvkReadResource(in, &resource); start = in.position())
        if (resource.id != PsdIptc || resource.size > 0)
            kept.append(block, start, in.position() - start);
    // When no further resource can be read, `start` still points behind the last good one, so
    // whatever is left, damaged or not, is appended unchanged.
    return kept.append(block, start);
}

// The parts in this marker and in all after it, as one block.
void addResources(const jpeg_marker_struct* marker, _ld_fileio* context)
{
    // `marker` is the first resource marker of the file. One large resource may be spread over
    // several markers, so they are joined before the block is parsed; parsing each by itself would
    // break at the seams.
    std::string block;
    for (; marker; marker = marker->next)
        if (marker->marker == MarkerIptc)
            jpegJoinResources(&block, {reinterpret_cast<const char*>(marker->data), marker->data_length});
    block = withoutEmptyIptc(block);
    AddMetadata(context, tvkMetaIptc, block.data(), int(block.size()));
}

void keepMarkers(jpeg_decompress_struct* jpeg, const TVK_LOAD_PARAMS& params)
{
    // A marker's length field has 16 bits, so with this limit libjpeg cuts no marker short.
    const unsigned whole = 0xFFFF;
    const bool metadata = params.Flags & tvkLoadMetadata;
    if (params.Flags & tvkLoadComments)
        jpeg_save_markers(jpeg, JPEG_COM, whole);
    // loadThumbnail searches the saved markers, so a wanted thumbnail needs the EXIF marker even
    // when the caller did not ask for metadata. XMP arrives under the same marker number.
    if (metadata || (params.Flags & tvkLoadReduced && params.UseEmbeddedThumbnail))
        jpeg_save_markers(jpeg, MarkerExif, whole);
    if (metadata)
        for (const int marker : {MarkerIcc, MarkerApp6, MarkerIptc})
            jpeg_save_markers(jpeg, marker, whole);
}

// Maps libjpeg's error to a result code, which tells the caller whether to try other readers.
short refusal(const JpegDecoder& decoder)
{
    switch (decoder.error()) {
        case JERR_INPUT_EMPTY:
        case JERR_SOF_UNSUPPORTED:
        case JERR_UNKNOWN_MARKER:
        case JERR_EOI_EXPECTED:  // too many scans or markers
            return tvkCorrupt;
        case JERR_OUT_OF_MEMORY:
        case JERR_NO_BACKING_STORE:  // above the memory limit
            return tvkNoMemory;
        // For instance, a file without a JPEG start marker ends here, and another reader may still
        // know it.
        default:
            return tvkNotRecognised;
    }
}

// Opens the decoder and reads up to the first scan. The markers to keep must be named before
// jpeg_read_header, because libjpeg skips the others while it reads and they cannot be fetched
// later.
short readHeader(JpegDecoder* decoder, _tvk_iostream_* stream, _ld_fileio* context)
{
    jpeg_decompress_struct& jpeg = decoder->jpeg;
    decoder->open(stream->File);
    const bool read = decoder->run([&] {
        keepMarkers(&jpeg, context->Params);
        jpeg_read_header(&jpeg, TRUE);
    });
    if (!read)
        return refusal(*decoder);
    // Metadata and comments are handed over before it is decided what will be decoded, so they
    // accompany an embedded thumbnail as well as the main picture.
    tvkAddJpegMarkers(jpeg, context, false);
    return tvkOk;
}

// False when there is no usable thumbnail; otherwise `result` is the result of the whole load.
bool loadThumbnail(const jpeg_decompress_struct& jpeg, _ld_fileio* context, short* result)
{
    if (!(context->Params.Flags & tvkLoadReduced) || !context->Params.UseEmbeddedThumbnail)
        return false;
    for (const jpeg_marker_struct* marker = jpeg.marker_list; marker; marker = marker->next) {
        uint32_t offset, length;
        if (marker->marker != MarkerExif ||
            !EXIFThumbSearch(marker->data, int(marker->data_length), &offset, &length))
            continue;
        *result = ExifThumbLoad(marker->data + offset, length, jpeg, context);
        // Once the pipeline has started, rows may have been delivered, so even an error is final.
        // Before that, a failure only leads to the next EXIF marker and in the end to the main
        // picture.
        if (context->Started)
            return true;
    }
    return false;
}

// libjpeg decodes much faster at a reduced scale, which it rounds up to eighths.
void chooseScale(jpeg_decompress_struct* jpeg, const TVK_LOAD_PARAMS& params)
{
    if (!(params.Flags & tvkLoadReduced))
        return;
    // Picks the side that limits the reduction, mostly the shorter one, so that the decoded
    // picture does not fall below the wanted size on that side. A 4000 x 3000 picture wanted as
    // 200 x 200 goes by its height, 3000 / 200 = 15; wanted as 200 x 150 it goes by its width,
    // 4000 / 200 = 20.
    const int width = int(jpeg->image_width), height = int(jpeg->image_height);
    const bool byWidth = width < height || (width > height && params.WantedWidth > params.WantedHeight);
    const int size = byWidth ? width : height;
    const int wanted = byWidth ? params.WantedWidth : params.WantedHeight;
    jpeg->scale_num = 1;
    // The division rounds down, so the scale is rather too large than too small: 600 / 200 gives
    // 1/3, which libjpeg raises to 3/8, or 225 pixels. A picture smaller than wanted, or no wanted
    // size, gives 1, full size.
    jpeg->scale_denom = wanted > 0 ? unsigned(std::max(size / wanted, 1)) : 1;
}

// Looks only at the sampling factors of the first component, which is the luma in YCbCr files, and
// takes the others to be 1 x 1. Factors that have no constant here, such as 4 x 1, are reported as
// tvkChroma1x1.
int chromaSubsampling(const jpeg_component_info& first)
{
    if (first.h_samp_factor == 2 && first.v_samp_factor == 2)
        return tvkChroma2x2;
    if (first.h_samp_factor == 2 && first.v_samp_factor == 1)
        return tvkChroma2x1;
    return first.h_samp_factor == 1 && first.v_samp_factor == 2 ? tvkChroma1x2 : tvkChroma1x1;
}

// Does everything that comes before the first row.
short startRows(JpegLoad* load, int64_t fileSize)
{
    _ld_fileio* const context = load->Context;
    jpeg_decompress_struct& jpeg = load->Decoder.jpeg;
    // Speed and scale must be set before jpeg_calc_output_dimensions, which derives the output
    // size from the scale. tvkDescribeJpeg then reads that size.
    tvkSetJpegSpeed(&jpeg, context->Params);
    chooseScale(&jpeg, context->Params);
    if (!load->Decoder.run([&] { jpeg_calc_output_dimensions(&jpeg); }) ||
        !tvkDescribeJpeg(jpeg, jpeg, &load->Info) || tvkCheckForJpegBomb(jpeg, context, fileSize))
        return tvkNotRecognised;
    // Set only now, since tvkDescribeJpeg resets the whole structure.
    load->Info.RowsPerBlock = tvkJpegRowsPerBlock;
    if (context->Params.Flags & tvkLoadJpegQuality)
        context->JpegQuality = JpegEstimateQuality(jpeg);
    if (jpeg.progressive_mode)
        context->PictureFlags |= tvkPictureProgressive;
    context->ChromaSubsampling = chromaSubsampling(jpeg.comp_info[0]);
    if (const short stop = InitializeReadBlock(context, &load->Info))
        return stop;
    // This reads a progressive file to its end, so it is put off until the rows are known to be wanted.
    return load->Decoder.run([&] { jpeg_start_decompress(&jpeg); }) ? short(tvkOk) : refusal(load->Decoder);
}

// Decodes straight into the pipeline's own place for rows and then passes the block on. The last
// block may be shorter: with 16 rows at once, a height of 100 gives six blocks of 16 and one of 4.
short readRows(JpegLoad* load)
{
    const int height = load->Info.Height, atOnce = load->Info.RowsPerBlock;
    for (int y = 0; y < height; y += atOnce) {
        const int count = std::min(atOnce, height - y);
        size_t step;
        unsigned char* const rows = tvkRowPlace(load->Context, &step);
        if (!load->Decoder.readRows(rows, step, count))
            return tvkCorrupt;
        // A nonzero result from the pipeline ends the load and is returned as it is, unlike a
        // decoding error, which becomes tvkCorrupt.
        if (const short stop = ReadBlock(load->Context, -1, -1, count))
            return stop;
    }
    return tvkOk;
}

// After the last row, read only up to the next marker: that shows whether coded data were left over. Errors
// there are ignored, since in real files the end marker may be missing, or another file may begin.
short finish(JpegLoad* load)
{
    JpegDecoder& decoder = load->Decoder;
    decoder.run([&] { jpeg_consume_input(&decoder.jpeg); });
    if (decoder.dataMissing())
        load->Context->PictureFlags |= tvkPictureIncomplete;
    // After LoadJpegEnd this also catches a caller that has fetched fewer rows than the picture
    // has.
    return decoder.jpeg.output_scanline == decoder.jpeg.output_height ? tvkOk : tvkCorrupt;
}

// Goes by the colour space that libjpeg will deliver, not by the one in the file: YCbCr files
// count as RGB. 0 means that the picture cannot be described, and tvkDescribeJpeg then refuses it.
int channelsOf(const jpeg_decompress_struct& jpeg)
{
    switch (jpeg.out_color_space) {
        case JCS_GRAYSCALE:
            return 1;
        case JCS_RGB:
            return 3;
        case JCS_CMYK:
            return 4;
        default:
            return 0;
    }
}

void setResolution(const jpeg_decompress_struct& jpeg, _ld_info* info)
{
    // A density of 0 or 1 is taken as unknown, since files without a real resolution often store 1
    // x 1 as a mere aspect ratio. If only the vertical value is missing, the horizontal one serves
    // for both.
    if (jpeg.X_density < 2)
        return;
    const int x = jpeg.X_density, y = jpeg.Y_density < 2 ? x : jpeg.Y_density;
    const bool perCentimetre = jpeg.density_unit == 2;
    // Rounds to the nearest whole number: 118 dots per centimetre give 299.72, stored as 300.
    info->Xdpi = perCentimetre ? int(x * 2.54 + 0.5) : x;
    info->Ydpi = perCentimetre ? int(y * 2.54 + 0.5) : y;
}

// The XMP packet behind a damaged name, as in pictures of some agencies.
size_t findPacket(const jpeg_marker_struct& marker)
{
    // The whole text searched for must lie within these first bytes, so a packet mentioned deep
    // inside other data is not taken for XMP. npos means that there is none.
    const size_t longestName = 40;
    const std::string_view data(reinterpret_cast<const char*>(marker.data), marker.data_length);
    return marker.marker == MarkerExif ? data.substr(0, longestName).find("<?xpacket") : data.npos;
}

void addMarker(const jpeg_marker_struct& marker, _ld_fileio* context)
{
    static const char iccName[] = "ICC_PROFILE";
    // The name takes 12 bytes with its final zero, so the profile's data begin at byte 14.
    const int iccHead = sizeof iccName + 2;  // with the chunk's number and the count of chunks
    const int size = int(marker.data_length);
    // The order matters, because EXIF and XMP share one marker number: the proper names are tried
    // first, and the search for a packet only sees what they leave. EXIF and properly named XMP
    // are passed with their names, damaged XMP from its packet on, and each ICC chunk without its
    // head.
    if (marker.marker == JPEG_COM && size > 0)
        AddComment(context, reinterpret_cast<const char*>(marker.data), size);
    else if (marker.marker == MarkerExif && size >= 6 && begins(marker, "Exif", 4))
        AddMetadata(context, tvkMetaExif, marker.data, size);
    else if (marker.marker == MarkerExif && size >= 7 && begins(marker, "http:", 5))
        AddMetadata(context, tvkMetaXmp, marker.data, size);
    else if (const size_t packet = findPacket(marker); packet != std::string_view::npos)
        AddMetadata(context, tvkMetaXmp, marker.data + packet, size - int(packet));
    else if (marker.marker == MarkerIcc && begins(marker, iccName, sizeof iccName))
        AddMetadata(context, tvkMetaIcc, marker.data + iccHead, size - iccHead);
    else if (marker.marker == MarkerApp6)
        AddMetadata(context, tvkMetaJpegApp6, marker.data, size);
    else if (marker.marker == MarkerIptc)
        AddMetadata(context, tvkMetaIptc, marker.data, size);
}

}  // namespace

// Walks the saved markers in file order. Resource markers are the exception: the first one brings
// in all that follow, and the later ones are skipped when the loop reaches them.
void tvkAddJpegMarkers(const jpeg_decompress_struct& jpeg, _ld_fileio* context, bool onlyFirstComment)
{
    bool hasComment = false, hasResources = false;
    for (const jpeg_marker_struct* marker = jpeg.marker_list; marker; marker = marker->next) {
        // std::exchange returns the old value, so the first comment is always kept. It must stand
        // before onlyFirstComment, or the flag would not be set for each comment seen.
        if (marker->marker == JPEG_COM && std::exchange(hasComment, true) && onlyFirstComment)
            continue;
        if (!isResources(*marker))
            addMarker(*marker, context);
        else if (!std::exchange(hasResources, true))
            addResources(marker, context);
    }
}

short tvkReadJpegRows(JpegLoad* load)
{
    const short result = readRows(load);
    // The read block is closed whether or not the rows could be read. Only a complete run goes on
    // to finish(), whose check of the end would mean nothing after an error.
    ExitReadBlock(load->Context, 0, 0, nullptr);
    return result ? result : finish(load);
}

// `rows` is the decoder that delivers the pixels, `file` the one of the main picture; they differ
// only when a thumbnail stands in for it. The output size of `rows` must already be calculated. A
// 4000 x 3000 colour file decoded at 1/8 gets Width 500, BytesPerPlane 1500 and FileWidth 4000. On
// false, `info` is untouched.
bool tvkDescribeJpeg(const jpeg_decompress_struct& rows, const jpeg_decompress_struct& file, _ld_info* info)
{
    const int channels = channelsOf(rows), fileChannels = channelsOf(file);
    if (!channels || !fileChannels)
        return false;
    LoadInfoInit(info);
    info->Width = int(rows.output_width);
    info->Height = int(rows.output_height);
    info->BitsPerPlane = int16_t(8 * channels);
    info->BytesPerPlane = info->Width * channels;
    if (channels == 4) {  // Adobe's programs store inverted CMYK, and all others follow them
        info->Flags = FlagInvertedCmyk;
        info->ColorModel = ModelCmyk;
    }
    info->Compression = CompressionJpeg;
    info->FileWidth = int(file.image_width);
    info->FileHeight = int(file.image_height);
    info->FileBytesPerPlane = info->FileWidth * fileChannels;
    info->FileNumberOfPlanes = fileChannels;
    setResolution(file, info);
    const char* const name = fileChannels == 4   ? "JPEG CMYK"
                             : fileChannels == 3 ? "JPEG TrueColor"
                                                 : "JPEG Grayscale";
    snprintf(info->Description, sizeof info->Description, "%s (v%d.%d)", name, rows.JFIF_major_version,
             rows.JFIF_minor_version);
    return true;
}

short tvkCheckForJpegBomb(const jpeg_decompress_struct& jpeg, _ld_fileio* context, int64_t fileSize)
{
    _ld_info whole;  // also a reduced picture may need the coefficients of all blocks
    LoadInfoInit(&whole);
    // Takes the size in the file, not the output size, so the chosen scale has no influence on the
    // check.
    whole.Width = int(jpeg.image_width);
    whole.Height = int(jpeg.image_height);
    whole.BitsPerPlane = int16_t(8 * jpeg.num_components);
    // Arithmetic coding needs almost no bytes for a uniform area, so the file's size proves nothing.
    return jpeg.arith_code ? short(tvkOk) : tvkCheckForBomb(context, whole, fileSize);
}

// Call it after jpeg_read_header, which sets the defaults that are changed here, and before
// jpeg_start_decompress, which builds the decoder from them.
void tvkSetJpegSpeed(jpeg_decompress_struct* jpeg, const TVK_LOAD_PARAMS& params)
{
    if (!(params.Flags & (tvkLoadReduced | tvkLoadFast)))
        return;
    jpeg->dct_method = JDCT_IFAST;
    jpeg->do_fancy_upsampling = FALSE;
}

// Tries the thumbnail before anything of the main picture is decoded. Only when that has not
// started the pipeline do startRows and tvkReadJpegRows handle the main picture.
short LoadJpeg(_tvk_iostream_* stream, _ld_fileio* context)
{
    JpegLoad load(context);
    if (const short refused = readHeader(&load.Decoder, stream, context))
        return refused;
    short result;
    if (loadThumbnail(load.Decoder.jpeg, context, &result))
        return result;
    if (const short stop = startRows(&load, stream->Size))
        return stop;
    result = tvkReadJpegRows(&load);
    // The decoder has read one marker past the picture, which may be the next picture's first.
    const int64_t markerSize = 2;
    // The file position is ahead of the decoder by what is still in its buffer. With the file at
    // 4096 and 1000 bytes unread, the stream goes back to 3094, the start of that last marker, so
    // a caller can go on reading there.
    tvkStreamSeekFromCurrent(stream, -int64_t(load.Decoder.jpeg.src->bytes_in_buffer) - markerSize);
    return result;
}

short LoadJpegBegin(_tvk_iostream_* stream, _ld_fileio* context, JpegLoad** handle)
{
    // Owns the decoder until everything has succeeded, so each early return frees it. Afterwards
    // it belongs to the caller, who must give it to LoadJpegEnd. The embedded thumbnail is not
    // tried on this path.
    std::unique_ptr<JpegLoad> load(new JpegLoad(context));
    *handle = nullptr;
    if (const short refused = readHeader(&load->Decoder, stream, context))
        return refused;
    if (const short stop = startRows(load.get(), stream->Size)) {
        // The handle stays null and LoadJpegEnd will not be called, so the read block is closed
        // here.
        ExitReadBlock(context, 0, 0, nullptr);
        return stop;
    }
    *handle = load.release();
    return tvkOk;
}

// Decodes the next row directly into the caller's memory, past the pipeline's ReadBlock. `row`
// needs room for Info.BytesPerPlane bytes.
short LoadJpegRead(JpegLoad* load, unsigned char* row)
{
    return load->Decoder.readRows(row, size_t(load->Info.BytesPerPlane), 1) ? tvkOk : tvkCorrupt;
}

// Takes the handle back and frees it on return, also when it reports tvkCorrupt because rows were
// left unread.
short LoadJpegEnd(JpegLoad* handle)
{
    const std::unique_ptr<JpegLoad> load(handle);
    ExitReadBlock(load->Context, 0, 0, nullptr);
    return finish(load.get());
}

// All these formats are plain JPEG data to LoadJpeg and differ in name and extension. Only the
// first row can write.
extern const FormatRows jpegFormats = {
    formatRow("jpeg", "JPEG / JFIF", "jpg,jpeg,jif,jfif,J,jpe")
        .reads(LoadJpeg)
        .looksBeside(jpegBeside)
        .writes(SaveJpeg, JpegGetFormat)
        .holdsSidesUpTo(JPEG_MAX_DIMENSION)
        .holds(tvkPartsMetadata)
        .holdsBlocksUpTo(jpegLargestMarker)
        .byContent(),
    formatRow("insp", "Insta 360", "insp").reads(LoadJpeg).looksBeside(jpegBeside),
    formatRow("pqd", "Pexolt Frame", "pqd").reads(LoadJpeg).looksBeside(jpegBeside).byContent(),
    formatRow("fsy", "PhotoFantasy Image", "fsy").reads(LoadJpeg).looksBeside(jpegBeside),
    formatRow("jps", "Stereo Image", "jps").reads(LoadJpeg).looksBeside(jpegBeside),
    formatRow("frm", "PhotoFrame", "frm").reads(LoadJpeg).looksBeside(jpegBeside),
    formatRow("ncy", "FlashCam Frame", "ncy").reads(LoadJpeg).looksBeside(jpegBeside),
    formatRow("ncy", "FlashCam frame", "ncy").reads(LoadJpeg).looksBeside(jpegBeside),
    formatRow("mph", "MonkeyPhoto", "mph").reads(LoadJpeg).looksBeside(jpegBeside),
};
