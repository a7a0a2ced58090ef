// The part of the Rawzor API that is used here. The functions return 0 on success.
#pragma once

extern "C" {

// Gets the unpacked size of the camera raw file.
int m_rwz_check(const void* data, int size, int* rawSize);
int m_rwz_decompress(const void* data, int size, void* raw, int rawSize);
// Unpacks only as much of the raw file as its preview needs.
int m_rwz_get_meta_and_thumbnail(const void* data, int size, void* raw, int rawSize);
}
