/*
 * Hashes bytes that come in pieces of whatever size. add() counts them, completes the block left
 * over from before, mixes whole blocks straight from the caller's memory and keeps the tail in
 * _rest; text() pads through add() and prints the sum. The mixing goes through mix_blocks, which
 * is chosen once to suit the processor. Since text() changes the state, it is called once, after
 * the last add().
 */
#include "platform/sha256.h"

#include "platform/print.h"

#include <bit>

#ifdef __x86_64__
#include <cpuid.h>
#include <immintrin.h>
#endif

namespace {

constexpr size_t BLOCK = 64;

// Aligned because mix_by_processor loads four constants at a time with _mm_load_si128, which needs
// an address that is a multiple of 16.
alignas(16) constexpr uint32_t K[64] = {
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5, 0xd807aa98, 0x12835b01, 0x243185be,
    0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174, 0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa,
    0x5cb0a9dc, 0x76f988da, 0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967, 0x27b70a85,
    0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85, 0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3,
    0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070, 0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f,
    0x682e6ff3, 0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};

using Sum = std::array<uint32_t, 8>;

void mix(Sum& sum, const char* bytes, size_t blocks) {
    for (const auto* block = reinterpret_cast<const unsigned char*>(bytes); blocks > 0; --blocks, block += BLOCK) {
        uint32_t w[64];
        for (int i = 0; i < 16; ++i)
            w[i] = uint32_t(block[i * 4]) << 24 | uint32_t(block[i * 4 + 1]) << 16 | uint32_t(block[i * 4 + 2]) << 8 | block[i * 4 + 3];
        for (int i = 16; i < 64; ++i)
            w[i] = w[i - 16] + w[i - 7] + (std::rotr(w[i - 15], 7) ^ std::rotr(w[i - 15], 18) ^ w[i - 15] >> 3)
                 + (std::rotr(w[i - 2], 17) ^ std::rotr(w[i - 2], 19) ^ w[i - 2] >> 10);
        auto [a, b, c, d, e, f, g, h] = sum;
        for (int i = 0; i < 64; ++i) {
            const uint32_t one = h + (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25)) + ((e & f) ^ (~e & g)) + K[i] + w[i];
            const uint32_t two = (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22)) + ((a & b) ^ (a & c) ^ (b & c));
            // Runs from left to right: each letter takes its neighbour's old value before that one
            // is overwritten, and `one` has already used the old h.
            h = g, g = f, f = e, e = d + one, d = c, c = b, b = a, a = one + two;
        }
        const uint32_t more[] = {a, b, c, d, e, f, g, h};
        for (int i = 0; i < 8; ++i) sum[i] += more[i];
    }
}

#ifdef __x86_64__
// The same by the processor's own instructions, several times as fast. They hold the sum as a, b, e, f and c, d, g, h.
__attribute__((target("sha,sse4.1"))) void mix_by_processor(Sum& sum, const char* bytes, size_t blocks) {
    const __m128i swapped = _mm_set_epi8(12, 13, 14, 15, 8, 9, 10, 11, 4, 5, 6, 7, 0, 1, 2, 3);
    __m128i abef = _mm_set_epi32(int(sum[0]), int(sum[1]), int(sum[4]), int(sum[5]));
    __m128i cdgh = _mm_set_epi32(int(sum[2]), int(sum[3]), int(sum[6]), int(sum[7]));
    for (; blocks > 0; --blocks, bytes += BLOCK) {
        const __m128i abef_before = abef, cdgh_before = cdgh;
        __m128i w[4];                            // the last 16 words
#pragma GCC unroll 16
        for (int i = 0; i < 16; ++i) {
            // Four vectors serve as a ring: at step i, `now` still holds the words of step i - 4.
            // At i = 4 words 0 to 3 become 16 to 19, and the alignr picks words 9 to 12, seven
            // back from each.
            __m128i& now = w[i % 4];
            const __m128i last = w[(i + 3) % 4];
            if (i < 4) now = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(bytes) + i), swapped);
            else now = _mm_sha256msg2_epu32(_mm_add_epi32(_mm_sha256msg1_epu32(now, w[(i + 1) % 4]), _mm_alignr_epi8(last, w[(i + 2) % 4], 4)), last);
            const __m128i keyed = _mm_add_epi32(now, _mm_load_si128(reinterpret_cast<const __m128i*>(K) + i));
            // Each instruction does two rounds and returns the new a, b, e, f, while the old ones
            // become c, d, g, h. So the two variables swap roles here and are back in place after
            // the second.
            cdgh = _mm_sha256rnds2_epu32(cdgh, abef, keyed);
            abef = _mm_sha256rnds2_epu32(abef, cdgh, _mm_shuffle_epi32(keyed, 0x0E));
        }
        abef = _mm_add_epi32(abef, abef_before), cdgh = _mm_add_epi32(cdgh, cdgh_before);
    }
    alignas(16) uint32_t feba[4], hgdc[4];
    _mm_store_si128(reinterpret_cast<__m128i*>(feba), abef), _mm_store_si128(reinterpret_cast<__m128i*>(hgdc), cdgh);
    sum = {feba[3], feba[2], hgdc[3], hgdc[2], feba[1], feba[0], hgdc[1], hgdc[0]};
}

bool processor_can() {
    unsigned a, b, c, d;
    return __get_cpuid_count(7, 0, &a, &b, &c, &d) && b & bit_SHA;
}
const auto mix_blocks = processor_can() ? mix_by_processor : mix;
#else
const auto mix_blocks = mix;
#endif

}  // namespace

Sha256& Sha256::add(std::string_view bytes) {
    _size += bytes.size();
    // After 100 bytes 64 are mixed and 36 wait in _rest; 30 more give 28 to complete that block
    // and leave 2.
    if (!_rest.empty()) {
        const size_t more = std::min(BLOCK - _rest.size(), bytes.size());
        _rest += bytes.substr(0, more);
        bytes.remove_prefix(more);
        if (_rest.size() < BLOCK) return *this;
        mix_blocks(_sum, _rest.data(), 1);
    }
    mix_blocks(_sum, bytes.data(), bytes.size() / BLOCK);
    _rest = bytes.substr(bytes.size() / BLOCK * BLOCK);
    return *this;
}

std::string Sha256::text() {
    // Taken before add(end), which counts the padding into _size too.
    const uint64_t bits = _size * 8;                                      // at the very end, after a mark and nothing
    // The zeros bring rest, mark and 8 length bytes to whole blocks: with 3 bytes left 3 + 1 + 52
    // + 8 = 64, with 60 left 60 + 1 + 59 + 8 = 128.
    std::string end = "\x80" + std::string((2 * BLOCK - 9 - _rest.size()) % BLOCK, '\0');
    for (int shift = 56; shift >= 0; shift -= 8) end += char(bits >> shift);
    add(end);
    std::string text;
    for (const uint32_t word : _sum) text += format("%08x", word);
    return text;
}
