// Sigma's X3F files, of cameras with a Foveon sensor. LibRaw does not know them.
#pragma once

struct RAW;
struct _tvk_iostream_;

// False when it is no such file. RAW::raw_decoder stays null for sensor data of a newer kind.
bool identifyX3f(_tvk_iostream_* stream, RAW& raw);
