// Prints the formats that the library knows.
#include <cstdio>

#include "../../libtvk/tvk.h"

int main(int, char** argv)
{
    tvkSetExeArg(argv[0]);
    tvkInitLibraryEx(true);
    for (int i = 0; i < tvkCount(); ++i) {
        TVK_FORMATINFO info;
        tvkFormatGetInfo(i, &info);
        printf("%-8s  %c%c  %s\n", info.Name, info.Readable ? 'r' : '-', info.Writable ? 'w' : '-',
               info.Description);
    }
    tvkExitLibrary();
}
