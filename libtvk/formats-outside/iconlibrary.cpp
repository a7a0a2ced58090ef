// Icons in the resources of Windows modules: 32-bit and 64-bit PE files, and the older NE files. The module
// is only parsed, never loaded or run. Icon groups refer to their images by number.
#include <algorithm>
#include <map>

#include "libtvk/formats-outside/shared/host.h"
#include "libtvk/formats-outside/shared/onwhite.h"
#include "libtvk/formats/ico/reader.h"

namespace {

// The numbers Windows gives to resource types: RT_ICON is a single image, RT_GROUP_ICON a list of
// the images that make up one icon.
const uint32_t imageType = 3, groupType = 14;
const size_t mostResources = 1 << 16;  // tables can point at each other any number of times

// The constructor collects all groups and images, and icons() then joins them. Only pointers into
// the file's bytes are kept, so those must outlive the module and its icons. For data that is not
// a module both collections stay empty.
class Module {
public:
    Module(const uint8_t* data, size_t size) : m_data(data), m_size(size)
    {
        if (!from(0).accept("MZ"))
            return;
        // Offset 60 of the MZ header tells where the newer header begins. If that is beyond the
        // end, from() returns an empty reader and neither signature matches.
        const uint64_t header = from(60).le32();
        if (from(header).accept("PE\0\0"))
            readPe(header);
        else if (from(header).accept("NE"))
            readNe(header);
    }

    // The images in the order of their groups, up to the first missing one.
    std::vector<IconImage> icons() const
    {
        std::vector<IconImage> found;
        for (const IconImage& group : m_groups) {
            ByteReader in(group.data, group.size);
            // A group starts with 6 bytes whose last two are the count, followed by 14 bytes per
            // image, the number being the last two. Two images thus take 6 + 2 * 14 = 34 bytes.
            for (int left = in.at(4).le16(); left > 0; --left) {
                in.skip(12);
                const auto image = m_images.find(in.le16());
                // Groups may share images, so the result can be longer than m_images; the limit
                // keeps it finite.
                if (in.cut() || image == m_images.end() || found.size() == mostResources)
                    return found;
                found.push_back(image->second);
            }
        }
        return found;
    }
    // True if some images are not reached through any group, or come after the point where icons()
    // stopped.
    bool holdsMoreThan(size_t icons) const { return m_images.size() > icons; }

private:
    struct Section {
        uint32_t address, size, place;
    };

    // A place beyond the end becomes the end itself, so the result is a reader without bytes and
    // never a pointer outside the file.
    ByteReader from(uint64_t place) const
    {
        place = std::min<uint64_t>(place, m_size);
        return ByteReader(m_data + place, m_size - place);
    }

    // Lengths in NE files are rounded up and may reach beyond the end of the file.
    void add(uint32_t type, uint32_t number, uint64_t place, uint64_t size)
    {
        const ByteReader in = from(place);
        const IconImage bytes = {in.data(), std::min<size_t>(size, in.left())};
        // Groups keep the order of the file. For images emplace keeps the first one if a number
        // occurs again.
        if (type == groupType)
            m_groups.push_back(bytes);
        else if (type == imageType)
            m_images.emplace(number, bytes);
    }

    void readNe(uint64_t header)
    {
        const int isNumber = 0x8000;
        ByteReader in = from(header + from(header + 36).le16());
        // Places and sizes are counted in units of 1 << shift bytes: with a shift of 4, place 32
        // means byte 512. Larger shifts than 16 are taken as damage and end the reading.
        const int shift = in.le16();
        for (int type; shift <= 16 && (type = in.le16()) != 0;) {
            int left = in.le16();
            for (in.skip(4); left > 0 && !in.cut(); --left, in.skip(4)) {
                const uint64_t place = in.le16(), size = in.le16();
                in.skip(2);
                // The top bit marks a number as opposed to a name. Flipping it turns 0x8003 into
                // 3, while a name's offset 0x0003 becomes 0x8003 and matches neither type.
                add(uint32_t(type ^ isNumber), uint32_t(in.le16() ^ isNumber), place << shift, size << shift);
            }
        }
    }

    // Converts an address in the loaded module to a place in the file. With a section at address
    // 0x1000 and place 0x400, address 0x1010 gives 0x410. An address in no section gives the end
    // of the file, where from() finds nothing.
    uint64_t placeOf(uint32_t address) const
    {
        for (const Section& section : m_sections)
            if (address >= section.address && address - section.address < section.size)
                return uint64_t(section.place) + (address - section.address);
        return m_size;
    }

    // Visits the entries of a resource directory: a name or number, and an offset relative to the root.
    template <class Visit>
    void eachEntry(uint64_t directory, const Visit& visit)
    {
        const uint32_t isDirectory = 0x80000000;
        ByteReader in = from(directory + 12);
        const int named = in.le16();
        // m_visited counts over all directories of the module, so tables that refer to each other
        // in circles still come to an end.
        for (int left = named + in.le16(); left > 0 && m_visited < 4 * mostResources; --left, ++m_visited) {
            // The top bit tells a subdirectory from a leaf. It is cleared because the callers know
            // from the depth which of the two to expect.
            const uint32_t name = in.le32(), place = in.le32() & ~isDirectory;
            if (in.cut() || !visit(name, place))
                return;
        }
    }

    void readPe(uint64_t header)
    {
        const int magic64 = 0x20B, mostSections = 96;
        const uint64_t optional = header + 24;
        ByteReader table = from(optional + from(header + 20).le16());
        for (int left = std::min<int>(from(header + 6).le16(), mostSections); left > 0; --left) {
            table.skip(12);
            // Braces evaluate from left to right, so the three reads fill address, size and place
            // in file order. With the skips around them, each section header takes 12 + 12 + 16 =
            // 40 bytes.
            m_sections.push_back({table.le32(), table.le32(), table.le32()});
            table.skip(16);
        }
        // The entry for resources is the third of 8 bytes each in the data directories, which
        // start at 96 in 32-bit files and at 112 in 64-bit ones: 96 + 16 = 112 and 112 + 16 = 128.
        const uint64_t root = placeOf(from(optional + (from(optional).le16() == magic64 ? 128 : 112)).le32());
        eachEntry(root, [&](uint32_t type, uint32_t names) {
            if (type == imageType || type == groupType)
                readPeType(root, type, names);
            return true;
        });
    }

    // Takes only the first language of each resource.
    void readPeType(uint64_t root, uint32_t type, uint32_t names)
    {
        eachEntry(root + names, [&](uint32_t number, uint32_t languages) {
            eachEntry(root + languages, [&](uint32_t, uint32_t leaf) {
                // A leaf holds an address and a size. Unlike the offsets in the directories, the
                // address is not relative to the root, so it goes through placeOf.
                add(type, number, placeOf(from(root + leaf).le32()), from(root + leaf + 4).le32());
                return false;
            });
            return true;
        });
    }

    const uint8_t* m_data;
    size_t m_size, m_visited = 0;
    std::vector<Section> m_sections;
    std::vector<IconImage> m_groups;
    std::map<uint32_t, IconImage> m_images;
};

short LoadIcl(_tvk_iostream_* stream, _ld_fileio* context)
{
    ByteReader file(stream);
    const Module module(file.data(), file.size());
    std::vector<IconImage> icons = module.icons();
    // A file without usable icon groups may still be a plain icon file under this extension.
    if (icons.empty())
        icons = tvkIconFileImages(file);
    if (icons.empty())
        return tvkNotRecognised;
    context->NumberOfImages = int(icons.size());
    if (module.holdsMoreThan(icons.size()))
        context->PictureFlags |= tvkPictureHoldsMore;
    context->PictureFlags |= tvkPictureFiner;  // the icons lose their transparency
    int& wanted = context->Params.ImageWanted;
    // The cast turns a negative number into a huge one, so this one test catches both ends, and
    // the first icon is loaded instead.
    if (size_t(wanted) >= icons.size())
        wanted = 0;
    _ld_info info = tvkInfoNamed("Icon Library");
    return tvkLoadOnWhite(context, &info, [&](_ld_fileio* inner) {
        return tvkLoadIconImage(icons[size_t(wanted)], inner, info.Description);
    });
}

}  // namespace

extern const FormatRows iconLibraryFormats = {
    formatRow("icl", "Icon Library", "icl").reads(LoadIcl),
};
