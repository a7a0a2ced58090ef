/*
 * Runs a function in a forked child that has locked itself into a temporary folder, and returns
 * how the child ended. The parent owns the folder and removes it once the child is gone. The child
 * fills the folder, points its environment there and only then gives up its rights, for afterwards
 * it can't get them back. If a lock fails, the child ends with code 2 before anything is played.
 */
#include "fuzz/window/isolation.h"

#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstddef>

#include "libtvk/api/library.h"
#include "libtvk/core/process/confinement.h"
#include "tests/app/support/picturefolder.h"

namespace {

// Prints the text for errno too, so it has to follow the failed call directly.
[[noreturn]] void fail(const char* reason)
{
    perror(reason);
    exit(2);
}

// Only sockets of the machine itself can be made, and none of its services is known.
void denyNetwork()
{
    // Jumps count the instructions to skip. A call other than socket skips three, to ALLOW. For
    // socket the family is loaded: AF_UNIX skips one, also to ALLOW, and any other falls through
    // to EACCES. A line added in between changes these distances.
    sock_filter program[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_socket, 0, 3),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[0])),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AF_UNIX, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EACCES),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter = {std::size(program), program};
    // Without the first call the kernel refuses a filter from an ordinary user.
    if (prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) || prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter))
        fail("The network can't be denied");
}

// The only other programs: the desktop's that hand mails over to an e-mail program, which accepts them all.
void addMailProgram()
{
    // The paths are relative, so enter() must have changed to its folder before.
    mkdir(".programs", 0700);
    for (const auto& [path, action] :
         {std::pair(".programs/xdg-mime", "echo mail.desktop"), std::pair(".programs/xdg-email", "exit 0")}) {
        writeFile(QString(path), std::string("#!/bin/sh\n") + action + '\n');
        chmod(path, 0700);
    }
}

void enter(const PictureFolder& place)
{
    tvkInitLibraryEx(false);
    for (const char* const picture :
         {"a.png=3", "b.jpg=40", "Grüße 50%.jpg=5", "pages.png=6(3)", "cut.png=7(!)", "photo.tif=8(raw)",
          "sub/c.png=300", "sub/deep/d.jpg=10"})
        place.add(picture);
    tvkExitLibrary();
    QDir::setCurrent(place.path());
    mkdir(".tmp", 0700);
    // Moved below to test the kernel, it then lies beside the pictures as a file that is none.
    writeFile(QString(".tmp/notes.txt"), "no picture");
    addMailProgram();

    // Set before the play, as Qt and the program look these up when they start. Without the XDG
    // variables the defaults below HOME apply.
    const QByteArray folder = QFile::encodeName(place.path());
    qputenv("HOME", folder);
    qputenv("TMPDIR", folder + "/.tmp");
    qputenv("XDG_RUNTIME_DIR", folder + "/.tmp");
    qputenv("PATH", folder + "/.programs");
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    for (const char* const name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qunsetenv(name);

    Confinement places;
    places.allowMoving(place.path().toStdString());
    // The folder of the executable stays readable, for what is loaded from there later.
    places.allowReading(QFileInfo("/proc/self/exe").canonicalPath().toStdString());
    if (!tvkCanConfine() || !places.enter())
        fail("This kernel can't keep the program in its folder");
    // Outputs are moved like this, which Linux before 5.19 refuses to all that are kept in a folder.
    if (rename(".tmp/notes.txt", "notes.txt"))
        fail("This kernel doesn't let the program save pictures");
    denyNetwork();
}

}  // namespace

int inIsolation(const std::function<void()>& play, int output)
{
    int status = 0;
    {
        const PictureFolder folder;  // nobody in it could remove it
        const pid_t child = fork();
        if (child < 0)
            fail("fork");
        if (child == 0) {
            if (output >= 0 && (dup2(output, STDOUT_FILENO) < 0 || dup2(output, STDERR_FILENO) < 0))
                fail("dup2");
            enter(folder);
            play();
            // _exit flushes nothing, so printed text would be lost.
            fflush(stdout);
            _exit(0);  // the sanitizer takes long to unload a program
        }
        // Set after the fork, so that Ctrl+C still ends the child while the parent lives on to
        // remove the folder.
        signal(SIGINT, SIG_IGN);
        waitpid(child, &status, 0);
        signal(SIGINT, SIG_DFL);
    }
    // Only now, with the folder gone, does the parent end by the same signal.
    if (WIFSIGNALED(status) && WTERMSIG(status) == SIGINT)
        raise(SIGINT);
    // A child killed by a signal counts as 1, so it never looks like a sound end.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}
