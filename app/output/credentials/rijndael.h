// The Rijndael block cipher with keys and blocks of 16, 24 or 32 bytes. With blocks of 16 it is AES.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

class CRijndael {
public:
    enum Mode { ECB, CBC, CFB };  // any other value works as ECB
    static constexpr int maxBlockSize = 32;
    static constexpr char sm_chain0[maxBlockSize] = {};

    // Must be called first. Lengths are in bytes; "chain" is the initialisation vector, one block long.
    void MakeKey(const char* key, const char* chain, int keyLength, int blockLength);

    void EncryptBlock(const char* in, char* out) const;
    void DecryptBlock(const char* in, char* out) const;

    // Whole blocks only: a remainder stays untouched. The chain block carries over from call to call.
    void Encrypt(const char* in, char* out, size_t size, int mode = ECB);
    void Decrypt(const char* in, char* out, size_t size, int mode = ECB);

private:
    typedef std::array<uint8_t, maxBlockSize> State;  // column by column
    static constexpr int maxRounds = 14;

    void addRoundKey(State& state, int round) const;
    int shiftedPosition(int position) const;
    void mixColumns(State& state, const std::array<uint8_t, 4>& factors) const;
    void addBlock(const char* from, char* to) const;

    std::array<uint8_t, (maxRounds + 1)* maxBlockSize> m_roundKeys = {};
    std::array<char, maxBlockSize> m_chain = {};
    int m_blockLength = 16;
    int m_rounds = 0;
};
