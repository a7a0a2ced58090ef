// The key stream with which Sony's first raw files are scrambled. The file itself holds the key.
#pragma once

#include <cstddef>
#include <cstdint>

class SonyCipher {
public:
    explicit SonyCipher(uint32_t key);

    // So many groups of four bytes, in place, going on where the last call ended. It enciphers as well.
    void sony_decrypt(void* data, size_t words);

private:
    uint32_t m_pad[128] = {};
    uint32_t m_index = 127;
};
