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

[[noreturn]] void fail(const char* reason)
{
    perror(reason);
    exit(2);
}

// Only sockets of the machine itself can be made, and none of its services is known.
void denyNetwork()
{
    sock_filter program[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_socket, 0, 3),
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[0])),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, AF_UNIX, 1, 0),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EACCES),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter = {std::size(program), program};
    if (prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) || prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter))
        fail("The network can't be denied");
}

void enter(const PictureFolder& place)
{
    tvkInitLibraryEx(false);
    for (const char* const picture :
         {"a.png=3", "b.jpg=40", "Grüße 50%.jpg=5", "pages.png=6(3)", "cut.png=7(!)", "photo.tif=8(raw)",
          "sub/c.png=300", "sub/deep/d.jpg=10"})
        place.add(picture);
    tvkExitLibrary();
    writeFile(place.path("notes.txt"), "no picture");
    mkdir(QFile::encodeName(place.path(".tmp")), 0700);
    QDir::setCurrent(place.path());

    const QByteArray folder = QFile::encodeName(place.path());
    qputenv("HOME", folder);
    qputenv("TMPDIR", folder + "/.tmp");
    qputenv("XDG_RUNTIME_DIR", folder + "/.tmp");
    qputenv("PATH", "/none");
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");
    for (const char* const name : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"})
        qunsetenv(name);

    Confinement places;
    places.allowWriting(place.path().toStdString());
    places.allowReading(QFileInfo("/proc/self/exe").canonicalPath().toStdString());
    if (!tvkCanConfine() || !places.enter())
        fail("This kernel can't keep the program in its folder");
    denyNetwork();
}

}  // namespace

int inIsolation(const std::function<void()>& play)
{
    const PictureFolder folder;  // nobody in it could remove it
    const pid_t child = fork();
    if (child < 0)
        fail("fork");
    if (child == 0) {
        enter(folder);
        play();
        exit(0);
    }
    signal(SIGINT, SIG_IGN);  // it ends the child
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}
