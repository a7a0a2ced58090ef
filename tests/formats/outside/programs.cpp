/*
 * Checks how the library runs outside programs: which arguments they get, what they may touch and
 * what remains after them. The fixture Programs puts shell scripts under the programs' names into
 * its own plug-in folder and has the library list its formats again. Tests then go through loading
 * and saving, or start a script directly with Program::run. Many scripts judge the confinement
 * themselves: a forbidden action that succeeds makes them fail or leave out their result. Other
 * tests compare files, processes or the time taken from outside.
 */
#include <dirent.h>
#include <sched.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "libtvk/api/library.h"
#include "libtvk/core/bitmap/memory.h"
#include "libtvk/core/process/confinement.h"
#include "tests/formats/cases.h"
#include "tests/formats/exchange.h"

namespace {

const Colour red = {255, 0, 0, 255};

// A red field of 2000 by 1000 units, 1440 of which are an inch, drawn beyond its edges.
std::string metafile()
{
    const int noOutline = 5;
    // The size of a record is counted in words of 16 bits and includes itself and the function, 3
    // words. One parameter thus gives 4; words must have an even length.
    const auto record = [](int function, const std::string& words) {
        return le32(uint32_t(3 + words.size() / 2)) + le16(function) + words;
    };
    // Parameters stand in reverse: height before width, and for the rectangle bottom, right, top,
    // left. It reaches from (-100, -100) to (2100, 1100) and has no outline, so the edge pixels
    // are red as well. Objects are numbered as they are created, the brush 0 and the pen 1.
    const std::string records =
        record(0x103, le16(8)) + record(0x20B, le32(0)) + record(0x20C, le16(1000) + le16(2000)) +
        record(0x2FC, le16(0) + le16(0xFF) + le32(0)) + record(0x12D, le16(0)) +
        record(0x2FA, le16(noOutline) + le32(0) + le32(0)) + record(0x12D, le16(1)) +
        record(0x41B, le16(1100) + le16(2100) + le16(-100) + le16(-100)) + record(0, "");
    std::string head = le32(0x9AC6CDD7) + le16(0) + le32(0) + le16(2000) + le16(1000) + le16(1440) + le32(0);
    int check = 0;
    // The checksum is the exclusive or of the ten words before it, low byte first, so it has to be
    // computed before anything else is added.
    for (size_t i = 0; i < head.size(); i += 2)
        check ^= (unsigned char)head[i] | (unsigned char)head[i + 1] << 8;
    head += le16(check) + le16(1) + le16(9) + le16(0x300) + le32(uint32_t(9 + records.size() / 2)) + le16(2) +
            le32(10) + le16(0);
    return head + records;
}

// The size follows from 96 pixels per inch, rounded down: 2000 / 1440 * 96 = 133.3 and 1000 / 1440
// * 96 = 66.7.
const CaseRows rows({}, {
                            {"wmf", "red field", metafile(), tvkTypeRgb, 133, 66,
                             std::vector<Colour>(133 * 66, red), true, tvkPictureFiner | tvkPictureHoldsMore},
                        });

// Entries of the folder in which this process has its temporary files.
std::vector<std::string> leftovers()
{
    char name[1024];
    // A temporary name is requested merely for its folder; the part from the last slash on is cut
    // off.
    tvkGetTemporaryFilenameA(name, sizeof name);
    *strrchr(name, '/') = 0;
    std::vector<std::string> found;
    DIR* const folder = opendir(name);
    // A folder that cannot be opened counts as empty, and names that begin with a dot are passed
    // over.
    while (const dirent* entry = folder ? readdir(folder) : nullptr)
        if (*entry->d_name != '.')
            found.push_back(entry->d_name);
    if (folder)
        closedir(folder);
    return found;
}

// Shell scripts in place of the programs.
class Programs : public testing::Test {
protected:
    // The space in the folder's name makes each start of a program cope with one.
    Programs() { tvkSetPluginsPathname(plugins().c_str()), mkdir(plugins().c_str(), 0700); }
    // The member folder is destroyed after this body, so the library has let go of the plug-in
    // folder by then.
    ~Programs() override
    {
        tvkSetPluginsPathname(nullptr);
        listFormats();
    }

    std::string plugins() const { return folder.file("Plug ins"); }
    // Programs are looked for when the library starts, so a newly installed one needs this
    // restart.
    static void listFormats()
    {
        tvkExitLibrary();
        tvkInitLibraryEx(true);
    }
    void install(const char* name, const std::string& script)
    {
        const std::string path = plugins() + '/' + name;
        // The temporary stream is closed at the end of the statement. That matters, as the system
        // refuses to execute a file that is still open for writing.
        std::ofstream(path) << "#!/bin/sh\n" << script;
        chmod(path.c_str(), 0700);
        listFormats();
    }
    std::string create(const std::string& name, const std::string& content) const
    {
        std::ofstream(folder.file(name.c_str())) << content;
        return folder.file(name.c_str());
    }

    const ExchangeFolder folder;
};

TEST_F(Programs, ConvertFilesOfAnyName)
{
    Picture expected;
    paint(&expected, tvkTypeGrey, 16, 16);
    const std::string png = saved({"png", tvkTypeGrey, 16, 16}), jpeg = saved({"jpeg", tvkTypeGrey, 16, 16});
    // The scripts insist on the exact arguments of the real programs and then copy input to
    // output. So the content is already in the format that the program would produce.
    const struct {
        const char *format, *program, *script;
        const std::string& content;
    } cases[] = {
        {"bpg", "bpgdec", "[ $# = 3 ] && [ $1 = -o ] && cp \"$3\" \"$2\"", png},
        {"lep", "lepton", "[ $# = 2 ] && cp \"$1\" \"$2\"", jpeg},
        {"pjg", "packJPG", "[ $# = 2 ] && [ $1 = -np ] && cp \"$2\" \"${2%.pjg}.jpg\"", jpeg},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.format);
        // The format must be unknown until its program is there.
        EXPECT_EQ(tvkFormatGetIndex(row.format), -1);
        install(row.program, row.script);
        // Spaces, quotes, a command substitution, a line break and a wildcard: a name that passed
        // through a shell would come out changed.
        const std::string path = create("-o 'a' \"$(exit)\"\n;*." + std::string(row.format), row.content);
        const size_t before = leftovers().size();
        Picture found;
        load(path, row.format, &found);
        EXPECT_EQ(difference(expected, found, 20), "");
        EXPECT_EQ(leftovers().size(), before);
    }
}

TEST_F(Programs, FailWithoutTraces)
{
    // Leaves half a result, a second file, nested folders and a file in the temporary folder, then
    // fails.
    install("bpgdec", "echo half > \"$2\"; echo more > other; mkdir -p a/b; echo > \"$TMPDIR/c\"; exit 1");
    const std::string path = create("picture.bpg", "x");
    const size_t before = leftovers().size();
    Picture found;
    EXPECT_EQ(tvkLoad(path.c_str(), &found, nullptr, nullptr), tvkNotRecognised);
    EXPECT_EQ(leftovers().size(), before);
}

TEST_F(Programs, EndWithAllThatTheyHaveStarted)
{
    // The loop in the background outlives a shell that is ended alone, and its growing file tells
    // whether it still runs.
    install("slow", "(while sleep 0.1; do echo >> alive; done) & sleep 60");
    const auto writes = [this] {  // within half a second
        // A missing file gives -1, so its first appearance counts as a change too.
        const auto size = [this] { return std::ifstream(folder.file("alive"), std::ios::ate).tellg(); };
        const auto before = size();
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
        return size() != before;
    };
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(Program("slow").run({}, folder, [] { return true; }), tvkStopped);
    EXPECT_EQ(Program("slow").run({}, folder, never, 1), tvkCodecFailed);
    // The script itself would take 60 seconds, so this shows that neither run waited for its end.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(20));
    EXPECT_FALSE(writes());

    for (const bool hasNamespaces : {true, false}) {
        SCOPED_TRACE(hasNamespaces);
        const pid_t host = fork();
        if (host == 0) {
            // With a limit of 0 in a user namespace of its own, the host can create no process
            // namespaces and has to manage without them.
            if (!hasNamespaces && !unshare(CLONE_NEWUSER))
                std::ofstream("/proc/sys/user/max_pid_namespaces") << 0;
            Program("slow").run({}, folder, never);
            // Leaves without running the rest of the test a second time in the child.
            _exit(0);
        }
        // The loop must be running before the host is killed, or the check after it would prove
        // nothing.
        while (!writes()) {
        }
        // This signal cannot be caught, so the host gets no chance to end its programs itself.
        kill(host, SIGKILL);
        waitpid(host, nullptr, 0);
        EXPECT_FALSE(writes());
    }
}

TEST_F(Programs, ReachNoOtherProcessAndChangeNoFileFromOutside)
{
    const std::string other = create("other", "private");
    struct stat before, after;
    ASSERT_EQ(stat(other.c_str(), &before), 0);
    const pid_t neighbour = fork();
    // The child stays in this loop until it is killed, and never reaches the test's own steps.
    while (neighbour == 0)
        pause();
    // The script fails if setsid, the fcntl call or the creation of a socket succeeds. The results
    // of chmod, touch, kill and truncate are checked from outside, below.
    install("curious",
            "chmod 777 \"$1\"; touch -d 2001-01-01 \"$1\"; kill -9 $2; setsid true && exit 1\n"
            "perl -MFcntl -e 'truncate($ARGV[0], 0); sysopen(F, $ARGV[0], O_TRUNC | 3)' \"$1\"\n"
            "perl -e 'exit !!fcntl(STDIN, 8, 0 + $$)' || exit 1\n"  // F_SETOWN, which sends signals
            "perl -MSocket -e 'exit !!socket(S, AF_UNIX, SOCK_STREAM, 0)'");
    // The program works in a folder other than the one that holds the file.
    const ExchangeFolder place;
    EXPECT_EQ(Program("curious").run({other, std::to_string(neighbour)}, place, never), tvkOk);
    ASSERT_EQ(stat(other.c_str(), &after), 0);
    EXPECT_EQ(before.st_mode, after.st_mode);
    EXPECT_EQ(before.st_mtime, after.st_mtime);
    EXPECT_EQ(before.st_size, after.st_size);
    // Zero means that the neighbour is still running.
    EXPECT_EQ(waitpid(neighbour, nullptr, WNOHANG), 0);
    kill(neighbour, SIGKILL);
    waitpid(neighbour, nullptr, 0);
}

TEST_F(Programs, CannotFillTheDisk)
{
    // The limit becomes 8 MiB. The first two attempts write 20 MiB, once in five files and once in
    // a file already deleted; the third makes 20000 files without content.
    const int64_t usualLimit = std::exchange(tvkMemoryLimit, 8 << 20);
    const char* const attempts[] = {
        "for i in 1 2 3 4 5; do head -c 4M /dev/zero > $i; done",
        "exec 4> a; rm a; head -c 20M /dev/zero >&4",
        "seq 20000 | xargs touch",
    };
    for (const char* const attempt : attempts) {
        SCOPED_TRACE(attempt);
        // After its attempt the script would sleep for a minute, so a quick return means that it
        // was ended.
        install("greedy", attempt + std::string("; sleep 60"));
        const ExchangeFolder disk;
        const auto begin = std::chrono::steady_clock::now();
        EXPECT_EQ(Program("greedy").run({}, disk, never), tvkCodecFailed);
        EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(30));
    }
    tvkMemoryLimit = usualLimit;
}

TEST_F(Programs, GetNothingButTheirArguments)
{
    const std::string open = create("open", "");
    // Stays open while the program runs, so that an inherited descriptor would show up in the
    // script's list.
    const std::ifstream file(open);
    install("curious", "cat > input; ls -l /proc/$$/fd | grep -c open > files; [ ! -s input ]");
    EXPECT_EQ(Program("curious").run({}, folder, never), tvkOk);
    // Remains -1 if the script leaves no number, and the test then fails.
    int count = -1;
    std::ifstream(folder.file("files")) >> count;
    EXPECT_EQ(count, 0);
}

TEST_F(Programs, CanOnlyReadTheOnePicture)
{
    if (!tvkCanConfine())
        GTEST_SKIP();
    const std::string png = saved({"png", tvkTypeGrey, 16, 16});
    const std::string path = create("picture.bpg", png), other = create("other", "private");
    const char* const attempts[] = {"cat $d/other",    "ls $d",
                                    "echo > $d/other", "rm $d/other",
                                    "touch $d/new",    "echo >> $3",
                                    "mv $3 moved",     "ln $d/other",
                                    "ln -s $d/other",  "mkdir below && touch below/a && ln below/a a"};
    for (const char* const attempt : attempts) {
        SCOPED_TRACE(attempt);
        // The third argument is the picture, so d is its folder. The copy is made only if the
        // attempt fails; otherwise there is no result to load.
        install("bpgdec", std::string("d=${3%/*}; (") + attempt + ") || cp $3 $2");
        Picture found;
        load(path, "bpg", &found);
    }
}

TEST_F(Programs, TakeTheUsersSettings)
{
    // The user's own file makes the page red.
    const std::string own = create("own.ps", "/paint { 1 0 0 setrgbcolor clippath fill } def");
    // Each line applies to the format before the colon. The document calls paint without defining
    // it, so a red page needs the user's file to be read first.
    create("gs.config", "PDF: -dNODISPLAY\nPS: -dOne  " + own + '\n');
    Picture found;
    load(create("a.ps", "%!\n%%BoundingBox: 0 0 9 9\npaint showpage"), "ps", &found);
    ASSERT_TRUE(found.Data);
    EXPECT_EQ(colourAt(found, 4, 4), red);
}

TEST_F(Programs, KeepDocumentsFromStartingOthers)
{
    // The document asks the interpreter to start a program through a pipe. That has to end in an
    // error before showpage delivers a page.
    const std::string path = create("a.ps", "%!\n(%pipe%true) (r) file closefile showpage");
    Picture found;
    EXPECT_EQ(tvkLoad(path.c_str(), &found, nullptr, nullptr), tvkNotRecognised);
}

TEST_F(Programs, ReportAFailedEncoder)
{
    // The fifth argument is the output. A result that exists but is incomplete must not pass for
    // success.
    install("guetzli", "echo half > \"$5\"; exit 1");
    Picture picture;
    paint(&picture, tvkTypeRgb, 16, 16);
    TVK_SAVE_PARAMS params;
    tvkDefaultSaveParams(&params);
    params.Format = int16_t(tvkFormatGetIndex("guetzli"));
    EXPECT_EQ(tvkSave(folder.file("a.jpg").c_str(), &picture, &params), tvkWriteError);
}

TEST(Guetzli, WritesJpegFiles)
{
    for (const int type : {int(tvkTypeGrey), int(tvkTypeRgb), int(tvkTypeCmyk)}) {
        SCOPED_TRACE(type);
        const std::string file = saved({"guetzli", type, 16, 16});
        const ExchangeFolder folder;
        std::ofstream(folder.file("a")) << file;
        Picture expected, found;
        paint(&expected, type, 16, 16);
        // The result is an ordinary JPEG file and is read as such. The encoder is lossy, hence the
        // wide tolerance of 60.
        load(folder.file("a"), "jpeg", &found);
        EXPECT_EQ(difference(expected, found, 60), "");
    }
}

}  // namespace
