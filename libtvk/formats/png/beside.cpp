// What PNG files hold beside their picture: layers of paint programs, animations of office programs, and what
// was put behind the end.
#include "libtvk/core/beside/beside.h"
#include "libtvk/formats/png/parts.h"

// The chunks of the picture, those that its reader hands over, and notes of programs.
static const char harmless[] =
    "IHDR PLTE IDAT IEND tRNS cHRM gAMA iCCP sBIT sRGB cICP mDCV mDCv cLLI cLLi bKGD hIST pHYs sPLT tIME "
    "tEXt zTXt iTXt eXIf acTL fcTL fdAT oFFs pCAL sCAL sTER gIFg gIFx "
    "CgBI iDOT "        // Apple
    "npTc npOl npLb "   // Android's stretchable pictures
    "vpAg caNv orNT "   // ImageMagick
    "prVW caBX dSIG ";  // a smaller copy, and where the picture comes from

uint32_t pngBeside(FileBytes& file)
{
    const int64_t longestNote = 256, chunkFrame = 12;
    int64_t at = pngSignatureSize, foreign = 0;
    uint32_t found = 0;
    for (uint32_t type = 0; at < file.size() && type != be32Of("IEND");) {
        const int64_t size = file.u32(at);
        type = file.u32(at + 4);
        if (tvkIsListed(type, "gmAP gdAT"))  // a gain map
            found |= besideFiner;
        else if (!tvkIsListed(type, harmless))
            foreign += size;
        at += size + chunkFrame;
    }
    return found | (foreign > longestNote ? besideMore : tvkBehindPicture(file, at));
}
