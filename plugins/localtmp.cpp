// Preloaded into confined programs that call tmpfile(), which insists on /tmp: their file stays in their own
// folder instead.
#include <unistd.h>

#include <cstdio>
#include <cstdlib>

FILE* tmpfile()
{
    char name[] = "tmpXXXXXX";
    const int file = mkstemp(name);
    if (file < 0)
        return nullptr;
    unlink(name);
    return fdopen(file, "w+b");
}
