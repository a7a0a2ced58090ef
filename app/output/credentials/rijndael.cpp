// Follows FIPS-197 step by step. It only encrypts a few passwords, so it needs no combined round tables.
#include "app/output/credentials/rijndael.h"

#include <algorithm>
#include <cstring>

namespace {

// In GF(2^8), modulo x^8 + x^4 + x^3 + x + 1.
constexpr uint8_t multiply(uint8_t a, uint8_t b)
{
    uint8_t product = 0;
    for (; b; b >>= 1) {
        if (b & 1)
            product ^= a;
        a = uint8_t(a << 1 ^ (a & 0x80 ? 0x1b : 0));
    }
    return product;
}

struct SBox {
    uint8_t forward[256] = {}, inverse[256] = {};

    // The powers of 3 run through the whole field; those of its inverse 0xf6 give their inverses.
    constexpr SBox()
    {
        enter(0, 0);
        uint8_t value = 1, reciprocal = 1;
        do {
            enter(value, reciprocal);
            value = multiply(value, 3);
            reciprocal = multiply(reciprocal, 0xf6);
        } while (value != 1);
    }

    constexpr void enter(uint8_t value, uint8_t reciprocal)
    {
        const int spread = multiplyWithoutCarry(reciprocal);
        forward[value] = uint8_t(spread ^ spread >> 8 ^ 0x63);
        inverse[forward[value]] = value;
    }

    static constexpr int multiplyWithoutCarry(int b) { return b ^ b << 1 ^ b << 2 ^ b << 3 ^ b << 4; }
};

constexpr SBox sBox;
constexpr std::array<uint8_t, 4> mixFactors = {2, 3, 1, 1}, unmixFactors = {14, 11, 13, 9};

}  // namespace

void CRijndael::MakeKey(const char* key, const char* chain, int keyLength, int blockLength)
{
    m_blockLength = blockLength;
    m_rounds = std::max(keyLength, blockLength) / 4 + 6;
    std::copy_n(chain, blockLength, m_chain.begin());

    std::copy_n(key, keyLength, m_roundKeys.begin());
    uint8_t roundConstant = 1;
    for (int at = keyLength; at < (m_rounds + 1) * blockLength; at += 4) {
        uint8_t word[4];
        std::copy_n(&m_roundKeys[at - 4], 4, word);
        const bool beginsKey = at % keyLength == 0;
        if (beginsKey || (keyLength == 32 && at % keyLength == 16)) {
            for (uint8_t& byte : word)
                byte = sBox.forward[byte];
        }
        if (beginsKey) {
            std::rotate(word, word + 1, word + 4);
            word[0] ^= roundConstant;
            roundConstant = multiply(roundConstant, 2);
        }
        for (int i = 0; i < 4; ++i)
            m_roundKeys[at + i] = m_roundKeys[at + i - keyLength] ^ word[i];
    }
}

void CRijndael::addRoundKey(State& state, int round) const
{
    for (int i = 0; i < m_blockLength; ++i)
        state[i] ^= m_roundKeys[round * m_blockLength + i];
}

// The position from which ShiftRows takes the byte for this position.
int CRijndael::shiftedPosition(int position) const
{
    const int row = position % 4;
    const int columns = m_blockLength == 32 && row > 1 ? row + 1 : row;
    return (position + 4 * columns) % m_blockLength;
}

void CRijndael::mixColumns(State& state, const std::array<uint8_t, 4>& factors) const
{
    State mixed = {};
    for (int i = 0; i < m_blockLength; ++i) {
        for (int n = 0; n < 4; ++n)
            mixed[i] ^= multiply(state[i / 4 * 4 + (i + n) % 4], factors[n]);
    }
    state = mixed;
}

void CRijndael::EncryptBlock(const char* in, char* out) const
{
    State state = {};
    memcpy(state.data(), in, size_t(m_blockLength));
    addRoundKey(state, 0);
    for (int round = 1; round <= m_rounds; ++round) {
        const State before = state;
        for (int i = 0; i < m_blockLength; ++i)
            state[i] = sBox.forward[before[shiftedPosition(i)]];
        if (round < m_rounds)
            mixColumns(state, mixFactors);
        addRoundKey(state, round);
    }
    memcpy(out, state.data(), size_t(m_blockLength));
}

void CRijndael::DecryptBlock(const char* in, char* out) const
{
    State state = {};
    memcpy(state.data(), in, size_t(m_blockLength));
    for (int round = m_rounds; round >= 1; --round) {
        addRoundKey(state, round);
        if (round < m_rounds)
            mixColumns(state, unmixFactors);
        const State before = state;
        for (int i = 0; i < m_blockLength; ++i)
            state[shiftedPosition(i)] = sBox.inverse[before[i]];
    }
    addRoundKey(state, 0);
    memcpy(out, state.data(), size_t(m_blockLength));
}

void CRijndael::addBlock(const char* from, char* to) const
{
    for (int i = 0; i < m_blockLength; ++i)
        to[i] ^= from[i];
}

void CRijndael::Encrypt(const char* in, char* out, size_t size, int mode)
{
    const size_t length = size_t(m_blockLength);
    char* const chain = m_chain.data();
    for (size_t at = 0; size - at >= length; at += length) {
        if (mode == CBC) {
            addBlock(in + at, chain);
            EncryptBlock(chain, chain);
        } else if (mode == CFB) {
            EncryptBlock(chain, chain);
            addBlock(in + at, chain);
        } else {
            EncryptBlock(in + at, out + at);
            continue;
        }
        memcpy(out + at, chain, length);
    }
}

void CRijndael::Decrypt(const char* in, char* out, size_t size, int mode)
{
    const size_t length = size_t(m_blockLength);
    for (size_t at = 0; size - at >= length; at += length) {
        std::array<char, maxBlockSize> block = {};  // a copy: input and output may be the same
        memcpy(block.data(), in + at, length);
        if (mode == CFB) {
            EncryptBlock(m_chain.data(), out + at);
            addBlock(block.data(), out + at);
        } else {
            DecryptBlock(block.data(), out + at);
        }
        if (mode == CBC)
            addBlock(m_chain.data(), out + at);
        if (mode == CBC || mode == CFB)
            m_chain = block;
    }
}
