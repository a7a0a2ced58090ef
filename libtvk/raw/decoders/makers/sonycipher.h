// The key stream with which Sony's first raw files are scrambled. The file itself holds the key.
#pragma once

#include <cstddef>
#include <cstdint>

class SonyCipher {
public:
    explicit SonyCipher(uint32_t key);

    // Decrypts (or encrypts) `words` four-byte words in place, continuing the key stream of the previous
    // call.
    void sony_decrypt(void* data, size_t words);

private:
    uint32_t m_pad[128] = {};
    uint32_t m_index = 127;
};
