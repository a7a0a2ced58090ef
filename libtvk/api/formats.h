// Queries about the supported formats.
#pragma once

#include <cstdint>

const int tvkMaxExtensions = 31;

struct TVK_FORMATINFO {
    char Name[9];
    int16_t Index;
    bool Readable, Writable;
    char Description[65];
    char Extensions[tvkMaxExtensions + 1][10];  // the first is the writer's; an empty one ends the list
    int Types[11];                              // pixel types and groups that the writer takes, ended by -1
};

int tvkCount();
int tvkFormatGetIndex(const char* shortName);                             // -1 when absent
int tvkFormatGetInfo(int index, TVK_FORMATINFO* info, int reserved = 0);  // -1 outside the table
const char* tvkFormatGetName(int index);
const char* tvkFormatGetDefaultSuffix(int index);
bool tvkFormatIsReadable(int index);
bool tvkFormatIsWritable(int index);
bool tvkFormatIsSupported(const char* shortName);
int tvkFormatSupportAlpha(int index);
int tvkSupportMultiPage(int index);

// Whether PostScript and PDF files can be rendered on this machine.
int GSCheck();
