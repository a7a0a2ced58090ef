// PostScript files with one picture, for pages and for insertion into documents. Their own procedures read
// the pixels, so they print on every device, on old ones in grey.
#include "libtvk/formats/postscript/pswriter.h"

#include <charconv>
#include <cmath>
#include <ctime>

#include "libtvk/core/asciitext.h"

namespace {

// DisplayImage reads the lines of pageHead and pixelHead by their order alone, so a change there
// needs one here. Class 0 means true colour. Otherwise PseudoClassImage reads a second class:
// above 0, the depth of grey pixels follows; at 0, the size of a colour map and the map itself.
// With compression 0, no count follows a pixel. The 768 bytes of the pixel buffer hold 256
// coloured pixels, the longest run that a count byte can state.
const char prolog[] = R"(%%BeginProlog
%
% A picture with procedures that show it. Devices that know the operator
% colorimage show it in colour, all others in grey. Runs of equal pixels
% may be stored as one pixel and a count.
%

/DirectClassPacket
{
  % One colour, as often as it repeats.
  currentfile color_packet readhexstring pop pop
  compression 0 eq
  { /pixel_count 1 def }
  { currentfile byte readhexstring pop 0 get 1 add /pixel_count exch def }
  ifelse
  0 3 pixel_count 3 mul 1 sub { pixels exch color_packet putinterval } for
  pixels 0 pixel_count 3 mul getinterval
} bind def

/DirectClassImage
{
  systemdict /colorimage known
  {
    columns rows 8 [columns 0 0 rows neg 0 rows]
    { DirectClassPacket } false 3 colorimage
  }
  {
    columns rows 8 [columns 0 0 rows neg 0 rows]
    { GrayDirectClassPacket } image
  }
  ifelse
} bind def

/GrayDirectClassPacket
{
  % One colour as grey, as often as it repeats.
  currentfile color_packet readhexstring pop pop
  color_packet 0 get 0.299 mul
  color_packet 1 get 0.587 mul add
  color_packet 2 get 0.114 mul add cvi
  /gray_level exch def
  compression 0 eq
  { /pixel_count 1 def }
  { currentfile byte readhexstring pop 0 get 1 add /pixel_count exch def }
  ifelse
  0 1 pixel_count 1 sub { pixels exch gray_level put } for
  pixels 0 pixel_count getinterval
} bind def

/GrayPseudoClassPacket
{
  % One colour of the map as grey, as often as it repeats.
  currentfile byte readhexstring pop 0 get
  3 mul color_map exch 3 getinterval /color_packet exch def
  color_packet 0 get 0.299 mul
  color_packet 1 get 0.587 mul add
  color_packet 2 get 0.114 mul add cvi
  /gray_level exch def
  compression 0 eq
  { /pixel_count 1 def }
  { currentfile byte readhexstring pop 0 get 1 add /pixel_count exch def }
  ifelse
  0 1 pixel_count 1 sub { pixels exch gray_level put } for
  pixels 0 pixel_count getinterval
} bind def

/PseudoClassPacket
{
  % One colour of the map, as often as it repeats.
  currentfile byte readhexstring pop 0 get
  3 mul color_map exch 3 getinterval /color_packet exch def
  compression 0 eq
  { /pixel_count 1 def }
  { currentfile byte readhexstring pop 0 get 1 add /pixel_count exch def }
  ifelse
  0 3 pixel_count 3 mul 1 sub { pixels exch color_packet putinterval } for
  pixels 0 pixel_count 3 mul getinterval
} bind def

/PseudoClassImage
{
  % Grey levels, or places in a colour map.
  currentfile buffer readline pop token pop /class exch def pop
  class 0 gt
  {
    currentfile buffer readline pop token pop /depth exch def pop
    /grays columns 8 add depth sub depth mul 8 idiv string def
    columns rows depth [columns 0 0 rows neg 0 rows]
    { currentfile grays readhexstring pop } image
  }
  {
    currentfile buffer readline pop token pop /colors exch def pop
    /color_map colors 3 mul string def
    currentfile color_map readhexstring pop pop
    systemdict /colorimage known
    {
      columns rows 8 [columns 0 0 rows neg 0 rows]
      { PseudoClassPacket } false 3 colorimage
    }
    {
      columns rows 8 [columns 0 0 rows neg 0 rows]
      { GrayPseudoClassPacket } image
    }
    ifelse
  }
  ifelse
} bind def

/DisplayImage
{
  % Lines of numbers say where the picture stands, how large it is on the
  % page, how large its label is, and what its pixels are.
  gsave
  /buffer 512 string def
  /byte 1 string def
  /color_packet 3 string def
  /pixels 768 string def

  currentfile buffer readline pop
  token pop /x exch def
  token pop /y exch def pop
  x y translate
  currentfile buffer readline pop
  token pop /x exch def
  token pop /y exch def pop
  currentfile buffer readline pop
  token pop /pointsize exch def pop
  /Times-Roman findfont pointsize scalefont setfont
  x y scale
  currentfile buffer readline pop
  token pop /columns exch def
  token pop /rows exch def pop
  currentfile buffer readline pop
  token pop /class exch def pop
  currentfile buffer readline pop
  token pop /compression exch def pop
  class 0 gt { PseudoClassImage } { DirectClassImage } ifelse
  grestore
} bind def

%%EndProlog
)";

// In points.
struct Placement {
    // Both stay 0 when no page size is given.
    int x = 0, y = 0;
    double width, height;

    // Rounded to the nearest point for centring and for the page's box; the picture itself is
    // scaled by the exact size.
    int wholeWidth() const { return int(width + 0.5); }
    int wholeHeight() const { return int(height + 0.5); }
};

// Without a page size, the picture sits at the corner in its natural size. With one it is centred,
// and a percentage above 0 first fits it into that share of the page.
Placement place(const _sv_fileio& context)
{
    const double dpi = context.Xdpi > 0 ? context.Xdpi : 72;
    const double verticalDpi = context.Ydpi > 0 ? context.Ydpi : dpi;  // a fax has half as many lines
    const int pageWidth = context.Params.PsPageWidth, pageHeight = context.Params.PsPageHeight;
    const int percent = context.Params.PsPagePercent;
    Placement at;
    at.width = context.Width * 72 / dpi;
    at.height = context.Height * 72 / verticalDpi;
    if (pageWidth <= 0 || pageHeight <= 0)
        return at;
    if (percent > 0) {
        // On a page of 600 x 800 at 50 percent, a picture of 1000 x 2000 would get the width 300
        // and the height 600, above the limit of 400. So the height becomes 400 and the width 200.
        // The products are taken in 64 bits because large pictures could overflow an int.
        const int64_t most = int64_t(pageHeight) * percent / 100;
        int64_t width = int64_t(pageWidth) * percent / 100;
        int64_t height = width * context.Height / context.Width;
        if (height > most) {
            height = most;
            width = height * context.Width / context.Height;
        }
        at.width = double(width) * 72 / dpi;
        at.height = double(height) * 72 / dpi;
    }
    // Negative when the picture is larger than the page: a width of 700 on 600 gives -50, so it
    // hangs over both edges equally.
    at.x = (pageWidth - at.wholeWidth()) / 2;
    at.y = (pageHeight - at.wholeHeight()) / 2;
    return at;
}

// A line break would turn the rest of the name into PostScript code.
std::string titleOf(const char* path)
{
    std::string title = path;
    // Without a slash, rfind returns npos, and adding 1 wraps it to 0, so nothing is erased.
    title.erase(0, title.rfind('/') + 1);  // the user's folders are nobody's business
    // The cast keeps the bytes of non-ASCII letters, which a signed char would place below the
    // space.
    for (char& c : title)
        if ((unsigned char)c < ' ' || c == 127 || c == '"' || c == '\'')
            c = '_';
    return title;
}

std::string dateText()
{
    const time_t now = time(nullptr);
    tm parts;
    char text[26];
    localtime_r(&now, &parts);
    // The text of asctime_r ends with a line break, which would split the header comment, so only
    // the 24 characters before it are kept.
    return std::string(asctime_r(&parts, text), 24);
}

std::string boxText(int left, int bottom, double right, double top)
{
    return std::to_string(left) + ' ' + std::to_string(bottom) + ' ' + tvkNumberText(right) + ' ' +
           tvkNumberText(top) + '\n';
}

// The bounding box starts at the page's corner even if the picture is centred. Its right edge
// rounds halves down: with x at 0, a width of 100.5 gives 100, and 100.6 gives 101.
std::string headerOf(const char* path, const Placement& at)
{
    return "%!PS-Adobe-3.0 EPSF-3.0\n"
           "%%Creator: (Pexolt)\n"
           "%%Title: (" +
           titleOf(path) +
           ")\n"
           "%%CreationDate: (" +
           dateText() +
           ")\n"
           "%%BoundingBox: " +
           boxText(0, 0, std::ceil(at.x + at.width - 0.5), std::ceil(at.y + at.wholeHeight() - 0.5)) +
           "%%DocumentData: Clean7Bit\n"
           "%%LanguageLevel: 1\n"
           "%%Orientation: Portrait\n"
           "%%PageOrder: Ascend\n"
           "%%Pages: 1\n"
           "%%EndComments\n"
           "\n"
           "%%BeginDefaults\n"
           "%%EndDefaults\n"
           "\n";
}

// What follows the word DisplayImage is data that the procedure reads from the file: position,
// size, a label size of 0, then columns and rows. No line may be added or moved without changing
// the prolog. The dictionary opened by userdict begin is closed by the end in writePostscript.
std::string pageHead(const _sv_fileio& context, const Placement& at)
{
    const int right = at.x + at.wholeWidth(), top = at.y + at.wholeHeight();
    return "%%Page:  1 1\n"
           "%%PageBoundingBox: " +
           std::to_string(at.x) + ' ' + std::to_string(at.y) + ' ' + std::to_string(right) + ' ' +
           std::to_string(top) +
           "\n"
           "userdict begin\n"
           "DisplayImage\n" +
           std::to_string(at.x) + ' ' + std::to_string(at.y) + '\n' + tvkNumberText(at.width) + ' ' +
           tvkNumberText(at.height) + "\n0.000000\n" + std::to_string(context.Width) + ' ' +
           std::to_string(context.Height) + '\n';
}

// Writes bytes in hexadecimal, 72 digits per line.
class HexLines {
public:
    // Keeps count across calls, so one line can hold the end of a row and the start of the next.
    // This does no harm, since readhexstring skips line breaks.
    void add(const unsigned char* bytes, int count, ByteWriter& out)
    {
        const int bytesPerLine = 36;
        for (int i = 0; i < count; ++i) {
            addByte(bytes[i], out);
            if (++m_used == bytesPerLine) {
                out.u8('\n');
                m_used = 0;
            }
        }
    }
    // Does not count towards the line length, so pixelHead can break the line after each colour
    // instead.
    static void addByte(unsigned char byte, ByteWriter& out)
    {
        // High half first: 0x3C takes entries 3 and 12 of the digit table.
        const char text[2] = {hexDigits[byte >> 4], hexDigits[byte & 15]};
        out.put(text, sizeof text);
    }

private:
    int m_used = 0;
};

// The lines that tell the prolog the pixel class, compression, and depth or palette.
std::string pixelHead(const _sv_fileio& context, const _sv_info& info)
{
    // Class 0 and compression 0: each pixel follows as three bytes without a count.
    if (context.Type == tvkTrueColourTypes)
        return "0\n0\n";
    // Class 1, compression 1, the second class 1 for grey, then the depth. The compression has no
    // effect here, because the grey branch of the prolog reads whole rows.
    if (context.Type != tvkTypePalette)
        return "1\n1\n1\n" + std::to_string(info.BitsPerPlane) + '\n';
    ByteWriter colours;
    // Writes all 256 colours, even if the picture uses fewer, because the prolog reads as many as
    // the line before the map states, here 768 bytes.
    for (int i = 0; i < 256; ++i) {
        for (int c = 0; c < 3; ++c)
            HexLines::addByte(info.Palette[3 * i + c], colours);
        colours.u8('\n');
    }
    return "1\n0\n0\n256\n" + std::string(reinterpret_cast<const char*>(colours.data()), colours.size());
}

short writePixels(_tvk_iostream_* stream, _sv_fileio* context)
{
    _sv_info info;
    SaveInfoInit(&info);
    info.BitsPerPlane = context->Type == tvkTypeBit ? 1 : context->Type == tvkTrueColourTypes ? 24 : 8;
    // Rows must end on whole bytes, as in the prolog: for 10 pixels of one bit, its row string has
    // (10 + 8 - 1) * 1 / 8 = 2 bytes.
    info.BytesPerPlane = tvkPaddedBytes(context->Width, info.BitsPerPlane, 1);
    if (context->Type == tvkTypePalette) {
        info.PaletteKind = PaletteRgb | Palette256;
        info.PaletteBits = 8;
    }
    // Must come before pixelHead, which takes the palette from info.
    if (const short refusal = InitializeWriteBlock(context, &info))
        return refusal;
    tvkStreamWriteString(stream, pixelHead(*context, info).c_str());
    // One object serves the whole picture, because it carries the position in the line from row to
    // row.
    HexLines lines;
    return tvkWriteCodedRows(
        stream, context, info,
        [&lines](const unsigned char* row, int size, ByteWriter& out) { lines.add(row, size, out); });
}

short writePostscript(_tvk_iostream_* stream, _sv_fileio* context)
{
    const Placement at = place(*context);
    tvkStreamWriteString(stream, headerOf(context->Path, at).c_str());
    tvkStreamWriteString(stream, prolog);
    tvkStreamWriteString(stream, pageHead(*context, at).c_str());
    const short result = writePixels(stream, context);
    // Written even if the pixels failed; the result returned below still reports the failure.
    tvkStreamWriteString(stream, "\nend\n%%PageTrailer\n%%Trailer\n%%EOF\n");
    return result;
}

}  // namespace

// Gives six significant digits, and a decimal point whatever the locale, as PostScript and PDF
// need: 1000.0 / 3 becomes 333.333. The PDF writer uses it too.
std::string tvkNumberText(double value)
{
    char text[32];
    const int digits = 6;
    const std::to_chars_result end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits);
    // to_chars writes no terminating null, so only its end pointer tells where the text stops.
    return std::string(text, end.ptr);
}

// Leaves out the four-byte types that PdfGetFormat accepts, since the prolog reads only grey,
// mapped or three-byte pixels.
void PsGetFormat(_tvk_savetype* types)
{
    tvkAccept(types, {tvkThreeByteTypes, tvkTypePalette, tvkTypeGrey, tvkTypeBit});
}

short SavePs(const char* path, _sv_fileio* context)
{
    return tvkWriteFile(path, context, writePostscript);
}
