// Stubs for the LuraWave and LuraDocument codecs. A page is the letter 'L', one byte each for width, height
// and bits, then the raw rows. Encoding fails for pictures that are one pixel wide.
#include "plugins/interfaces/lura.h"

#include <map>
#include <vector>

namespace {

// Read from and written to files as it lies in memory. It must therefore stay four single bytes in
// this order, without padding.
struct Page {
    unsigned char mark = 'L', width = 0, height = 0, bits = 0;

    // Rounds up to whole bytes: 5 pixels take 1 byte at one bit each and 15 bytes at 24 bits.
    size_t rowBytes() const { return (size_t(width) * bits + 7) / 8; }
    size_t size() const { return rowBytes() * height; }
};

// The state behind the ILD, JP2 and JPM handles, for reading as well as writing. page and place
// describe the current page and its offset in the file. While decoding, rows holds a single row;
// while encoding, the whole page.
struct Codec {
    std::map<int, intptr_t> values;  // properties, and callbacks under their negative number
    LuraRead read = nullptr;
    void* file = nullptr;
    Page page;
    size_t place = 0;
    std::vector<unsigned char> rows;

    template <class Type>
    Type get(int number)
    {
        // A number that was not set is added with the value 0, so a missing callback comes back as
        // a null pointer.
        return reinterpret_cast<Type>(values[number]);
    }
    // Moves to the wanted page, or to the end. Returns the number of pages seen, including that one.
    int seek(int wanted)
    {
        int count = 0;
        // A 5 x 2 page at 24 bits takes 4 + 30 bytes, so the next one is looked for at 34. A short
        // read or another mark ends the search. With -1 no page matches, and place ends up just
        // behind the last page, where a new one can be appended.
        for (place = 0; read(&page, place, sizeof page, file) == sizeof page && page.mark == 'L';
             place += sizeof page + page.size())
            if (count++ == wanted)
                break;
        // A page that was found gives wanted + 1; a smaller number means that the file ended
        // first.
        return count;
    }
    // Reads the current page row by row and calls take after each. Returns 1 on a short read or as
    // soon as take gives false, else 0. For a 5 x 2 page at 24 bits and place 0, the rows are read
    // from offsets 4 and 19.
    template <class Take>
    int eachRow(const Take& take)
    {
        // From here on rows.size() is the length of one row, which the offsets and the check for
        // short reads depend on.
        rows.resize(page.rowBytes());
        for (int y = 0; y < page.height; ++y)
            if (read(rows.data(), place + sizeof page + size_t(y) * rows.size(), rows.size(), file) !=
                    rows.size() ||
                !take(y))
                return 1;
        return 0;
    }
    // Returns nonzero on failure, whereas the callback must return nonzero on success. A page one
    // pixel wide fails before anything is written. Otherwise the header goes to place and the rows
    // right behind it.
    int write(LuraWrite to, void* output) const
    {
        return page.width == 1 || !to(&page, place, sizeof page, output) ||
               !to(rows.data(), place + sizeof page, rows.size(), output);
    }
};

Codec& of(void* handle)
{
    return *static_cast<Codec*>(handle);
}

int start(void** handle)
{
    *handle = new Codec;
    return 0;
}

int end(void* handle)
{
    delete &of(handle);
    return 0;
}

int open(void** handle, LuraRead read, void* file)
{
    start(handle);
    of(*handle).read = read;
    of(*handle).file = file;
    // The read callback and its file have to be set before seek can run. Without a first page the
    // codec is deleted and the result is 0 + 1, so the handle must not be used or closed after a
    // failure.
    return of(*handle).seek(0) ? 0 : end(*handle) + 1;
}

thread_local intptr_t lastValues[100];  // by property; for a wavelet request, 1 is the size and 2 the quality

int set(void* handle, int property, intptr_t value)
{
    // Callbacks have negative numbers and 0 is for internal use, so neither is recorded. Positive
    // numbers must stay below 100, the length of lastValues.
    if (property > 0)
        lastValues[property] = value;
    of(handle).values[property] = value;
    return 0;
}

Page pageOf(intptr_t width, intptr_t height, intptr_t bits)
{
    // Each value is cut to one byte, so sides may not exceed 255: a width of 300 would become 44.
    return {'L', (unsigned char)width, (unsigned char)height, (unsigned char)bits};
}

}  // namespace

// The values outlive the codec they were set on, but must be asked for on the thread that set
// them.
extern "C" intptr_t lastValueOf(int property)
{
    return lastValues[property];
}

int LwfGetDecoHeaderMemoryRequirements(LwfMemory* memory)
{
    // The caller provides a block of this size, and LwfGetImageInfo then reads the page header
    // into it.
    memory->Header.Size = sizeof(Page);
    return 0;
}
int LwfGetImageInfo(LwfImageInfo* info, LwfReader* reader, LwfMemory* memory)
{
    // Refers to the caller's block, so the fields hold the header only after the Read below.
    const Page& page = *static_cast<Page*>(memory->Header.Bytes);
    reader->Read(memory->Header.Bytes, sizeof page, reader->File);
    *info = {page.width, page.height, page.bits == 24 ? LwfColour : page.bits == 8 ? LwfGrey : 3, 72, 72};
    return page.mark != 'L';
}
int LwfGetDecoMemoryRequirements(LwfDecoRequest*, LwfReader*, LwfMemory* memory)
{
    // Asks for one work block. LwfDecompressLuRaImage fails if the caller has not supplied it.
    memory->Work[3].Size = 9;
    return 0;
}
int LwfDecompressLuRaImage(LwfDecoRequest* request, LwfReader* reader, LwfMemory* memory)
{
    // The size follows the caller's picture, not the page header. Read takes no offset, so the
    // reader must already stand behind the four header bytes.
    const size_t size = size_t(request->Picture.RowBytes) * size_t(request->Picture.Height);
    return !memory->Work[3].Bytes || reader->Read(request->Picture.Rows, size, reader->File) != size;
}
int LwfGetCompMemoryRequirements(LwfCompRequest*, LwfWriter*, LwfMemory*, int)
{
    return 0;
}
int LwfCompressLuRaImage(LwfCompRequest* request, LwfWriter* writer, LwfMemory*)
{
    // Recorded before anything can fail, so a test can see the values of a failed request as well.
    lastValues[1] = intptr_t(request->TargetSize);
    lastValues[2] = request->Quality;
    const LwfPicture& picture = request->Picture;
    const Page page = pageOf(picture.Width, picture.Height, picture.PixelKind == LwfColourPixels ? 24 : 8);
    // This writer returns 0 on success, the opposite of the callback in Codec::write. The rows are
    // taken as one run of page.size() bytes, so they must have no padding.
    return page.width == 1 || writer->Write(&page, sizeof page, writer->File) ||
           writer->Write(picture.Rows, page.size(), writer->File);
}

int ILD_Decompress_StartProcess(void** handle, LuraAllocate, LuraFree, void*)
{
    return start(handle);
}
int ILD_Decompress_SetCallback(void* handle, int which, void* value)
{
    set(handle, -which, reinterpret_cast<intptr_t>(value));
    // seek and eachRow use these two fields, not the map. Refreshing both after each call lets the
    // callbacks be set in any order.
    of(handle).read = of(handle).get<LuraRead>(-LdfRead);
    of(handle).file = of(handle).get<void*>(-LdfReadFile);
    return 0;
}
int ILD_Decompress_GetNumberPages(void* handle, int* pages)
{
    // Counting leaves the codec behind the last page, so a page must be set again before its
    // properties or rows are read. A file without pages is an error.
    return !(*pages = of(handle).seek(-1));
}
int ILD_Decompress_SetPage(void* handle, int page)
{
    // Pages count from 0. Page 1 of two makes seek return 2, which is success; in a file with one
    // page it returns 1, and the call fails.
    return of(handle).seek(page) != page + 1;
}
int ILD_Decompress_GetProp(void* handle, int property, int* value)
{
    const Page& page = of(handle).page;
    const int colours = page.bits == 1 ? LdfBit : page.bits == 8 ? LdfGrey : LdfRgb;
    *value = property == LdfGetWidth ? page.width : property == LdfGetHeight ? page.height : colours;
    return 0;
}
int ILD_Decompress_SetProp(void* handle, int property, int value)
{
    return set(handle, property, value);
}
int ILD_Decompress_Merge(void* handle, int, int, int, int, int, int)
{
    Codec& c = of(handle);
    // Area and scale are ignored: the sink gets each full row, and a result of 0 from it stops the
    // page with an error.
    return c.eachRow([&](int) {
        return c.get<LdfSink>(-LdfRowSink)(c.rows.data(), c.rows.size(), c.get<void*>(-LdfRowSinkData));
    });
}
int ILD_Decompress_Thumbnail(void*)
{
    return 1;
}
int ILD_Decompress_EndProcess(void* handle)
{
    return end(handle);
}
int ILD_Compress_StartProcess(void** handle)
{
    return start(handle);
}
int ILD_Compress_AppendPage(void* handle)
{
    // Number 0 serves as a flag that tells ILD_Compress_Compress to append.
    return set(handle, 0, 1);
}
int ILD_Compress_SetProp(void* handle, int property, int value)
{
    return set(handle, property, value);
}
int ILD_Compress_SetCallback(void* handle, int which, void* value)
{
    return ILD_Decompress_SetCallback(handle, which, value);
}
int ILD_Compress_Compress(void* handle, const unsigned char* rows, const void*, const void*)
{
    Codec& c = of(handle);
    // Moves place to the end of the existing pages, which needs the read callback. It must come
    // before c.page is filled, since seek overwrites that. Without the flag place stays 0 and the
    // page is written at the start.
    if (c.values[0])
        c.seek(-1);
    const intptr_t colours = c.values[LdfPutColours];
    c.page = pageOf(c.values[LdfPutWidth], c.values[LdfPutHeight],
                    colours == LdfBit    ? 1
                    : colours == LdfGrey ? 8
                                         : 24);
    c.rows.assign(rows, rows + c.page.size());
    return c.write(c.get<LuraWrite>(-LdfWrite), c.get<void*>(-LdfWriteFile));
}
int ILD_Compress_EndProcess(void* handle)
{
    return end(handle);
}

int JP2_Decompress_Start(void** handle, LuraAllocate, LuraFree, LuraRead read, void* file)
{
    return open(handle, read, file);
}
int JP2_Decompress_GetProp(void* handle, int property, int* value)
{
    const Page& page = of(handle).page;
    // The order of this list must match consecutive property numbers from Jp2Width on. A page of
    // 24 bits reports three components of 8 bits.
    const int values[] = {page.width, page.height, page.bits / 8, 8};
    *value = values[property - Jp2Width];
    return 0;
}
int JP2_Decompress_SetProp(void* handle, int property, intptr_t value)
{
    return set(handle, property, value);
}
// Pixel by pixel, whatever reduction was asked for.
int JP2_Decompress_Image(void* handle)
{
    Codec& c = of(handle);
    const int components = c.page.bits / 8;
    return c.eachRow([&](int y) {
        // i counts samples, not pixels: with three components, i = 4 is component 1 of pixel 1. A
        // nonzero answer from the sink stops the decoding.
        for (int i = 0; i < c.page.width * components; ++i)
            if (c.get<Jp2Sink>(Jp2Rows)(&c.rows[size_t(i)], i % components, y, i / components, 1,
                                        c.get<void*>(Jp2RowsData)))
                return false;
        return true;
    });
}
int JP2_Decompress_End(void* handle)
{
    return end(handle);
}
int JP2_Compress_Start(void** handle, LuraAllocate, LuraFree, Jp2Write write, void* file)
{
    start(handle);
    of(*handle).file = file;
    // The writer has another type than the one Codec::write expects, so it is kept under number 0
    // and fetched from there by JP2_Compress_Image.
    return set(*handle, 0, reinterpret_cast<intptr_t>(write));
}
int JP2_Compress_SetProp(void* handle, int property, intptr_t value)
{
    return set(handle, property, value);
}
int JP2_Compress_Image(void* handle)
{
    Codec& c = of(handle);
    const int components = int(c.values[Jp2Components]);
    const Page page = pageOf(c.values[Jp2Width], c.values[Jp2Height], 8 * components);
    c.rows.resize(page.size());
    // Large enough for any row, since the width of a Page is at most 255.
    unsigned char samples[256];
    // The source delivers one component of one row per call: with three components, i = 4 asks for
    // component 1 of row 1. The loop below interleaves them; at width 5, its sample x = 2 goes to
    // (1 * 5 + 2) * 3 + 1 = 22.
    for (int i = 0; i < page.height * components; ++i) {
        if (c.get<Jp2Source>(Jp2Rows)(samples, i % components, i / components, c.get<void*>(Jp2RowsData)))
            return 1;
        for (int x = 0; x < page.width; ++x)
            c.rows[size_t((i / components * page.width + x) * components + i % components)] = samples[x];
    }
    const Jp2Write write = c.get<Jp2Write>(0);
    // A nonzero answer means failure here. The header goes to offset 0 and the rows to offset 4.
    return page.width == 1 || write(&page, 0, sizeof page, c.file) ||
           write(c.rows.data(), sizeof page, c.rows.size(), c.file);
}
int JP2_Compress_End(void* handle)
{
    return end(handle);
}

int JPM_Document_Start(void** document, LuraAllocate, void*, LuraFree, void*, LuraRead read, void* file)
{
    return open(document, read, file);
}
int JPM_Document_Get_Property(void* document, int, int* value)
{
    // Whatever property is asked for, the answer is the number of pages. JPM_Document_Set_Page has
    // to follow before a page is read.
    return ILD_Decompress_GetNumberPages(document, value);
}
int JPM_Document_Set_Page(void* document, int page)
{
    return ILD_Decompress_SetPage(document, page);
}
int JPM_Document_Get_Page_Property(void* document, int property, int* value)
{
    const Page& page = of(document).page;
    *value = property == JpmWidth    ? page.width
             : property == JpmHeight ? page.height
             : page.bits == 8        ? int(JpmGrey)
                                     : int(JpmRgb);
    return 0;
}
int JPM_Document_Decompress_Page(void* document, int, const int[4], JpmSink sink, void* data)
{
    Codec& c = of(document);
    // This sink returns 0 to go on, hence the negation for eachRow.
    return c.eachRow([&](int) { return !sink(c.rows.data(), c.rows.size(), data); });
}
// Appends the other page's header and rows to this document's rows, so that the export writes both
// pages in a row: two of 34 bytes give 68. The data is copied, and the other document must still
// be ended by its owner.
int JPM_Document_Add_External_Page_As_Copy(void* document, void* other)
{
    std::vector<unsigned char>& bytes = of(document).rows;
    const Codec& added = of(other);
    bytes.insert(bytes.end(), {added.page.mark, added.page.width, added.page.height, added.page.bits});
    bytes.insert(bytes.end(), added.rows.begin(), added.rows.end());
    return added.page.width == 1;
}
int JPM_Document_Export_Document(void* document, LuraWrite write, void* file)
{
    return of(document).write(write, file);
}
int JPM_Document_End(void* document)
{
    return end(document);
}
int JPM_Compress_Start(void** handle, LuraAllocate, LuraFree, LuraRead)
{
    return start(handle);
}
int JPM_Compress_Set_Property(void* handle, int property, int64_t value)
{
    return set(handle, property, value);
}
int JPM_Compress_Set_Resolution(void*, int, int)
{
    return 0;
}
int JPM_Compress_Page(void* handle, void** document, JpmSource source, void* data)
{
    // The new document belongs to the caller, who must end it even if the source fails halfway.
    start(document);
    Codec &c = of(handle), &made = of(*document);
    made.page = pageOf(c.values[JpmWidth], c.values[JpmHeight], c.values[JpmColours] == JpmRgb ? 24 : 8);
    made.rows.resize(made.page.size());
    // The source fills one row per call, and a nonzero answer from it ends the page with an error.
    for (size_t at = 0; at < made.rows.size(); at += made.page.rowBytes())
        if (source(&made.rows[at], made.page.rowBytes(), data))
            return 1;
    return 0;
}
int JPM_Compress_End(void* handle)
{
    return end(handle);
}
