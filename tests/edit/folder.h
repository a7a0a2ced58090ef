// The fixture of the editing tests: a folder with one picture, and external programs to create and check it.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "libtvk/edit/edit.h"
#include "libtvk/formats/png/chunks.h"
#include "tests/support/exifcamera.h"
#include "tests/support/files.h"

class Editing : public testing::Test {
protected:
    void write(const std::string& content) const { writeFile(file, content); }
    std::string read(const std::string& name = "picture") const { return readFile(temporary.file(name)); }

    // Runs a shell command with the given standard input, and returns its output.
    std::string run(const std::string& command, const std::string& input) const
    {
        writeFile(folder + "/in", input);
        EXPECT_EQ(system(("cd " + folder + " && (" + command + ") <in >out").c_str()), 0) << command;
        const std::string output = read("out");
        for (const char* const name : {"/in", "/out"})
            std::filesystem::remove(folder + name);
        return output;
    }
    // The values of the named tags, one per line.
    std::string tags(const std::string& names) const
    {
        return run("exiftool -n -s3 " + names + " -", read());
    }
    std::string pixels(const std::string& jpeg) const { return run("djpeg", jpeg); }

    // A JPEG file of random pixels, so that every block differs.
    std::string noise(int width, int height, const std::string& options = "") const
    {
        std::string ppm = "P6 " + std::to_string(width) + ' ' + std::to_string(height) + " 255\n";
        std::generate_n(std::back_inserter(ppm), width * height * 3, std::mt19937(1));
        return run("cjpeg " + options, ppm);
    }

    const TemporaryFolder temporary;
    const std::string folder = temporary.path(), file = temporary.file("picture");
    const char* const path = file.c_str();
};

inline std::string section(int code, const std::string& payload)
{
    const size_t length = payload.size() + 2;
    return std::string{'\xFF', char(code), char(length >> 8), char(length)} + payload;
}

// The sections take the place of the JFIF header.
inline std::string with(const std::string& sections, std::string jpeg)
{
    return jpeg.replace(2, jpeg[3] == '\xE0' ? 18 : 0, sections);
}

inline std::string exifSection(int orientation = 6, const std::string& thumbnail = makeJpeg({16, 8}))
{
    std::string block = Camera(false, thumbnail).block();
    block[6 + 8 + 2 + 2 * 12 + 8] = char(orientation);
    return section(0xE1, block);
}

const std::string xmpName("http://ns.adobe.com/xap/1.0/", 29), iccName("ICC_PROFILE\0\1\1", 14);
const std::string iptcName("Photoshop 3.0", 14);
const std::string iptcBlock = iptcName + std::string("8BIM\4\4\0\0\0\0\0\x08\x1c\2\x19\0\3sea", 20);
const std::string xmpPacket =
    "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
    "<rdf:Description xmlns:xmp='http://ns.adobe.com/xap/1.0/' xmp:Rating='4'/></rdf:RDF></x:xmpmeta>";

// Two pictures in one file, as stereo cameras write them; both have an EXIF block.
inline std::string twoPictures(const std::string& first, const std::string& second)
{
    const auto number = [](size_t value) {
        return std::string{char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
    };
    const std::string exif = exifSection(), other = with(exif, second);
    const auto indexed = [&](size_t size) {
        const std::string index = std::string("MPF\0MM\0*\0\0\0\x08\0\2", 14) + number(0xB0010004) +
                                  number(1) + number(2) + number(0xB0020007) + number(32) + number(38) +
                                  number(0) + number(0x20020002) + number(size) + number(0) + number(0) +
                                  number(0x20002) + number(other.size()) + number(size - exif.size() - 10) +
                                  number(0);
        return with(exif + section(0xE2, index), first);
    };
    return indexed(indexed(0).size()) + other;
}

inline std::string pngChunk(const char (&type)[5], const std::string& data)
{
    PngBytes chunk;
    pngAddChunk(&chunk, be32Of(type), data.data(), data.size());
    return {chunk.begin(), chunk.end()};
}

// A PNG file of one black pixel, with extra chunks before and after the image data.
inline std::string pngFile(const std::string& early, const std::string& late)
{
    return "\x89PNG\r\n\x1A\n" + pngChunk("IHDR", {"\0\0\0\1\0\0\0\1\x08\0\0\0\0", 13}) + early +
           pngChunk("IDAT", {"\x78\x9C\x63\x60\0\0\0\2\0\1", 10}) + late + pngChunk("IEND", "");
}
