// Stubs for the import libraries, and for a plug-in that writes pictures. A file's first letter selects the
// behaviour: 'g' gives a red picture, 'o' a one-bit picture whose palette begins with white, 's' truncated
// data; anything else is rejected.
#include "plugins/interfaces/importers.h"

#include <unistd.h>

#include <cstring>
#include <string>

#include "plugins/interfaces/susie.h"
#include "plugins/interfaces/userplugin.h"
#include "plugins/wholefile.h"
#include "tests/support/bytes.h"

namespace {

const int width = 5, height = 2;

// 0 if the file is rejected.
char modeOf(int letter)
{
    return letter == 'g' || letter == 'o' || letter == 's' ? char(letter) : 0;
}

// Only the first byte counts, but the whole file is read. An empty file is rejected like one with
// an unknown letter.
char modeOf(const char* path)
{
    const std::vector<uint8_t> file = readWholeFile(path);
    return file.empty() ? 0 : modeOf(file[0]);
}

tvkHandle handleOf(const std::string& content)
{
    const tvkHandle handle = tvkHandleAlloc(content.size());
    memcpy(tvkHandleBytes(handle), content.data(), content.size());
    return handle;
}

// A bitmap header of 40 bytes: 16 written field by field, then 24 zeros. Mode 'o' adds two palette
// entries, white and black, which makes 48.
std::string header(char mode, int w = width, int h = height)
{
    return le32(40) + le32(w) + le32(h) + le16(1) + le16(mode == 'o' ? 1 : 24) + std::string(24, 0) +
           (mode == 'o' ? le32(0xFFFFFF) + le32(0) : "");
}

std::string repeated(const std::string& part, int count)
{
    std::string all;
    while (count-- > 0)
        all += part;
    return all;
}

// Rows are padded to a multiple of four bytes: five red pixels take 15 bytes and 5 % 4 = 1 more,
// so 16. Mode 's' leaves out one row while header() still announces the full height.
std::string rows(char mode, int w = width, int h = height)
{
    const std::string row = mode == 'o' ? le32(0) : repeated(bytes({0, 0, 255}), w) + std::string(w % 4, 0);
    return repeated(row, h - (mode == 's'));
}

// The state behind a Photo CD handle, from PCDopen to PCDclose. The step chosen in
// PCDsetResolution sets the size that PCDloadImage delivers.
struct PhotoCd {
    char mode;
    int step;
};

}  // namespace

int GetPluginInfo(int number, char* text, int size)
{
    static const char* const texts[] = {"00IN", "susie", "*.ONE;*.Two;three", "Type"};
    // Numbers from 4 on give 0. Below that the result is the length of the whole text, even if
    // size cut it short.
    return number < 4 ? snprintf(text, size_t(size), "%s", texts[number]) : 0;
}
int IsSupported(const char*, int descriptor)
{
    char letter = 0;
    // Judges by the byte at the descriptor's current position and moves that position by one. If
    // nothing can be read, the answer is 0.
    return read(descriptor, &letter, 1) == 1 && modeOf(letter) ? 0xFFFF : 0;
}
int GetPictureInfo(const char*, long, unsigned, SusiePictureInfo* info)
{
    *info = {0, 0, width, height, 300, 300, 0, nullptr};
    return 0;
}
// Header and pixels go into separate handles, whereas ReadCAD joins them in one. A rejected letter
// is not reported here: it gives the same red picture as 'g'.
int GetPicture(const char* path, long, unsigned, tvkHandle* head, tvkHandle* pixels, int (*)(int, int, long),
               long)
{
    *head = handleOf(header(modeOf(path)));
    *pixels = handleOf(rows(modeOf(path)));
    return 0;
}

void SetBMSize(int) {}
void DrawCADtoDIB() {}
tvkHandle ReadCAD(const char* path, char*)
{
    const char mode = modeOf(path);
    return mode ? handleOf(header(mode) + rows(mode)) : nullptr;
}
tvkHandle ReadDXF(const char* path, int*)
{
    return ReadCAD(path, nullptr);
}

void LoadPaintNetFile(const char* path, int* w, int* h, tvkHandle* pixels)
{
    *w = width;
    *h = height;
    // For a rejected file the handle is left as it was, so the caller has to set it beforehand.
    // Mode 's' gives 9 of the 10 four-byte pixels, 36 bytes instead of 40.
    if (const char mode = modeOf(path))
        *pixels = handleOf(repeated(le32(0xFFFF0000), width * height - (mode == 's')));
}

int DCOpenDriver(DCDriver* driver, void** handle)
{
    *handle = new int;
    return driver->Size != 340;
}
int DCOpenCamera(DCCamera* camera)
{
    return !camera->Driver;
}
int DCGetNativeCameraType(DCCamera*, const DCBuffer*, int*)
{
    return 0;
}
int DCGetNativePictInfo(DCCamera*, const DCBuffer* file, int, DCPictInfo* info, int)
{
    *info = {width, height, {}};
    // The size is tested first because an empty file has no first byte to look at. The picture
    // info is filled in either way.
    return !file->Size || !modeOf(*static_cast<char*>(file->Bytes));
}
int DCProcNativePicture(DCCamera*, DCPictInfo*, const DCBuffer* file, DCBuffer* pixels, int*)
{
    // Ten pixels of three bytes, 30 in all, without the row padding that rows() adds. No more than
    // the caller's buffer size is copied.
    repeated(bytes({0, 0, 255}), width * height).copy(static_cast<char*>(pixels->Bytes), pixels->Size);
    // For 's' the failure is reported after the pixels have been delivered.
    return *static_cast<char*>(file->Bytes) == 's';
}
int DCCloseCamera(DCCamera*)
{
    return 0;
}
int DCCloseDriver(void* handle)
{
    delete static_cast<int*>(handle);
    return 0;
}

// Each plane ends with its highest or lowest sample.
void LoadCPA(const char* path, CpaRecord*, CpaRecord*, int*, int* w, int* h, int* kind, void** planes,
             int* count, int* error)
{
    // In the last column red reaches its highest sample, 1100, while the other two planes fall to
    // their lowest, 100.
    static const int16_t rising[width] = {100, 0, 0, 0, 1100}, falling[width] = {1100, 500, 500, 500, 100};
    // Each plane is a list of row pointers, and both rows share one array. In cut the second row
    // is missing, which is how 's' shows truncated data in the third plane.
    static const int16_t *const red[] = {rising, rising}, *const other[] = {falling, falling},
                                *const cut[] = {falling, nullptr};
    static const int16_t *const *whole[] = {red, other, other}, *const * part[] = {red, other, cut};
    *w = width;
    *h = height;
    *kind = *count = 3;
    *planes = modeOf(path) == 's' ? part : whole;
    *error = !modeOf(path);
}
void ReleaseMemory(int, int, int, void*, int) {}

// A rejected file gives a null handle and the result 1; otherwise PCDclose must free the handle.
int PCDopen(const char* path, void** handle)
{
    *handle = modeOf(path) ? new PhotoCd{modeOf(path), 0} : nullptr;
    return !*handle;
}
int PCDsetResolution(void* handle, int step)
{
    static_cast<PhotoCd*>(handle)->step = step;
    return 0;
}
int PCDsetFormat(void*, int format)
{
    return format != pcdBitmapFormat;
}
int PCDgetRotation(void*, int* rotation)
{
    *rotation = pcdUpright;
    return 0;
}
int PCDloadImage(void* handle, const void*, tvkHandle* bitmap)
{
    // Each step doubles both sides: step 0 is 64 x 96, step 2 is 256 x 384.
    const auto [mode, step] = *static_cast<PhotoCd*>(handle);
    *bitmap = handleOf(header(mode, 64 << step, 96 << step) + rows(mode, 64 << step, 96 << step));
    return 0;
}
int PCDclose(void* handle)
{
    delete static_cast<PhotoCd*>(handle);
    return 0;
}

// Writes the first pixel of each row as B,G,R, and fails at the fourth row.
int tvpGetPluginInfo(char* name, int, char* extensions, int, int* abilities)
{
    // The buffer sizes are ignored: the name needs room for 5 bytes and the extensions for 8, with
    // the closing zeros.
    strcpy(name, "user");
    strcpy(extensions, "USE;usf");
    *abilities = tvpWrites;
    return 1;
}
int tvpSavePictureIsSupported(int, int, int bitsPerPixel, int)
{
    return bitsPerPixel == 24;
}
void* tvpSavePictureInit(const char* path, int, int, int, int, int* pictureType, char*, int)
{
    *pictureType = tvpBgr;
    // If the file can't be opened the handle is null, which tells the caller that saving failed.
    return fopen(path, "wb");
}
int tvpSavePicturePutLine(void* handle, int row, const unsigned char* pixels)
{
    // Rows 0 to 2 add three bytes each. Row 3 gives 0, which means failure here, and writes
    // nothing.
    return row < 3 && fwrite(pixels, 3, 1, static_cast<FILE*>(handle));
}
void tvpSavePictureExit(void* handle)
{
    fclose(static_cast<FILE*>(handle));
}
