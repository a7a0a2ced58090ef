// Streams.
#include <gtest/gtest.h>

#include "libtvk/core/module.h"
#include "tests/support/memoryfile.h"

namespace {

typedef std::vector<unsigned char> Bytes;

TEST(PackBits, SurvivesARoundTripAndOtherWritersFiles)
{
    // In PackBits a first byte n below 128 announces n + 1 plain bytes, and one above 128 repeats
    // the next byte 257 - n times. So 0xFE gives 257 - 254 = 3 sevens, and 1 announces the two
    // bytes that fill the row.
    const MemoryFile file(std::string("\x80\xFE\x07\x01\x01\x02\x09", 7));  // 128 says nothing
    tvkStreamName name;
    const std::string path = file.path();
    tvkStreamNameSet(&name, path.c_str());
    _tvk_iostream_* stream = tvkStreamOpen(&name, tvkStreamRead);
    unsigned char row[5];
    EXPECT_EQ(PlaneUnPackbits(stream, row, 5), tvkOk);
    EXPECT_EQ(Bytes(row, row + 5), (Bytes{7, 7, 7, 1, 2}));
    EXPECT_EQ(getc(stream->File), 9);  // the next row begins right behind
    tvkStreamClose(stream);

    Bytes data;
    // Of every 300 bytes 200 are equal, more than the 128 that one run can hold, and 100 change
    // from each to the next, so both kinds of packets have to be split or joined.
    for (int i = 0; i < 1000; ++i)
        data.push_back((unsigned char)(i % 300 < 200 ? i / 300 : i * 7));
    stream = tvkStreamOpen(&name, tvkStreamWrite);
    int written = 0;
    EXPECT_EQ(PlanePackbits(stream, data.data(), 1000, &written), tvkOk);
    EXPECT_EQ(tvkStreamClose(stream), tvkOk);
    EXPECT_EQ(file.read().size(), size_t(written));
    stream = tvkStreamOpen(&name, tvkStreamRead);
    Bytes back(1000);
    EXPECT_EQ(PlaneUnPackbits(stream, back.data(), 1000), tvkOk);
    EXPECT_EQ(back, data);
    // Everything has been read, so another row has to fail.
    EXPECT_EQ(PlaneUnPackbits(stream, back.data(), 1000), tvkReadError);
    tvkStreamClose(stream);
}

TEST(Streams, SayWhenTheDiskIsFull)
{
    tvkStreamName name;
    tvkStreamNameSet(&name, "/dev/full");
    _tvk_iostream_* const stream = tvkStreamOpen(&name, tvkStreamWrite);
    // Every write to /dev/full fails, but this text stays in the buffer until the stream is
    // closed. Only tvkStreamClose() can tell.
    tvkStreamWriteString(stream, "small enough for the buffer");
    EXPECT_EQ(tvkStreamClose(stream), tvkWriteError);
    EXPECT_EQ(tvkStreamOpen(&name, tvkStreamRead), nullptr);  // reading devices would never end
}

TEST(Streams, NeverGoBackForTextsOfImpossibleLength)
{
    const std::string text = "one two";
    const MemoryStream stream(text.data(), text.size());
    TVK_FILEINFO info = {};
    _ld_fileio context = {};
    context.Info = &info;
    // With flags 0 the texts aren't wanted, but must be skipped all the same. Both rounds end at 4
    // + 3 = 7; the length -4 moves nothing.
    for (const uint32_t flags : {0u, uint32_t(tvkLoadComments | tvkLoadTexts)}) {
        context.Params.Flags = flags;
        rewind(static_cast<_tvk_iostream_*>(stream)->File);
        AddCommentFromStream(stream, &context, 4);
        AddCommentFromStream(stream, &context, -4);
        AddStringInfosFromStream(stream, &context, "Key", 3);
        EXPECT_EQ(ftell(static_cast<_tvk_iostream_*>(stream)->File), 7);
    }
    EXPECT_STREQ(info.Comment, "one ");
    EXPECT_STREQ(info.Infos[0], "Key: two");
    tvkFileInformationFree(&info);
}

}  // namespace
