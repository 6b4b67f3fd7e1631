#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// The SHA-256 of bytes that may come piece by piece.
class Sha256 {
public:
    Sha256& add(std::string_view bytes);
    std::string text();                          // 64 small letters and digits; nothing is added after that

private:
    std::array<uint32_t, 8> _sum = {0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};
    std::string _rest;                           // less than a block
    uint64_t _size = 0;
};
