/*
 * Makes, loads and inspects ICC profiles as strings of bytes. Profiles created by Little CMS pass
 * through closeToBytes, which takes over the handle, while those from a path pass the checks of
 * readProfile; namedProfile chooses between the two.
 */
#include "libtvk/core/colour/iccdata.h"

#include <lcms2.h>
#include <sys/stat.h>

#include <fstream>
#include <memory>

#include "libtvk/core/module.h"

namespace {

// Byte offsets within the fixed ICC header.
const size_t headerSize = 128, modelPlace = 16, datePlace = 24, signaturePlace = 36;

cmsHPROFILE createGrey(double gamma)
{
    cmsToneCurve* const curve = cmsBuildGamma(nullptr, gamma);
    const cmsHPROFILE profile = cmsCreateGrayProfile(cmsD50_xyY(), curve);
    cmsFreeToneCurve(curve);
    return profile;
}

cmsHPROFILE createLab(double kelvin)
{
    cmsCIExyY white;
    cmsWhitePointFromTemp(&white, kelvin);
    return cmsCreateLab4Profile(&white);
}

std::string readProfile(const char* path)
{
    struct stat facts;
    // The lower limit also guarantees that the signature compared below lies inside the string, as
    // compare would throw for a start beyond its end.
    if (stat(path, &facts) || !S_ISREG(facts.st_mode) || facts.st_size < off_t(headerSize) ||
        facts.st_size > tvkMaxMetadataSize)
        return {};
    std::string bytes(size_t(facts.st_size), '\0');
    const bool isRead = bool(std::ifstream(path, std::ios::binary).read(bytes.data(), facts.st_size));
    return isRead && !bytes.compare(signaturePlace, 4, "acsp") ? bytes : std::string();
}

}  // namespace

std::string closeToBytes(void* profile)
{
    // Six big-endian 16-bit numbers from year to second: 0x07D0 is 2000, then month 1 and day 1.
    // The rest are zeros.
    static const char date[12] = {0x07, char(0xD0), 0, 1, 0, 1};  // 2000-01-01
    if (!profile)
        return {};
    // Closes the profile on every way out, even if allocating the string throws.
    const std::unique_ptr<void, decltype(&cmsCloseProfile)> owner(profile, cmsCloseProfile);
    cmsUInt32Number size = 0;
    // Without a buffer the call only reports the size needed; the second call writes the bytes.
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    const bool isSaved = size >= headerSize && cmsSaveProfileToMem(profile, bytes.data(), &size);
    return isSaved ? bytes.replace(datePlace, sizeof date, date, sizeof date) : std::string();
}

IccModel iccModelOf(std::string_view profile)
{
    const std::string_view name = profile.size() < headerSize ? "" : profile.substr(modelPlace, 4);
    if (name == "GRAY")
        return IccModel::Grey;
    if (name == "RGB ")
        return IccModel::Rgb;
    return name == "CMYK" ? IccModel::Cmyk : IccModel::Other;
}

std::string_view srgbProfile()
{
    // Built on first use and kept until the program ends, so the returned view stays valid.
    static const std::string bytes = closeToBytes(cmsCreate_sRGBProfile());
    return bytes;
}

std::string_view embeddedProfile(const _tvk_metadatentry* list)
{
    const _tvk_metadatentry* const icc = tvkHasIccProfile(list);
    // The view points into the metadata entry and must not outlive it.
    return icc ? std::string_view(reinterpret_cast<const char*>(icc->Data), size_t(icc->Size)) : "";
}

std::string namedProfile(const char* name)
{
    const std::string_view text = name ? name : "";
    if (text.empty() || text == "*srgb")
        return std::string(srgbProfile());
    if (text == "*LabD65")
        return closeToBytes(createLab(6504));
    if (text == "*XYZ")
        return closeToBytes(cmsCreateXYZProfile());
    if (text == "*Gray22")
        return closeToBytes(createGrey(2.2));
    if (text == "*null")
        return closeToBytes(cmsCreateNULLProfile());
    return readProfile(name);
}
