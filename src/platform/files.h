#pragma once
#include <cstdint>
#include <map>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

using Json = nlohmann::json;    // who reads one includes platform/json.h

// One way to a file, whether it is shipped, packed, the player's own or named on the command line:
// "data/qk/map.png" is shipped, "user:settings.cfg" the player's, anything else a plain path.
namespace files {
    std::optional<std::string> read(std::string_view path);              // null when missing
    bool write(std::string_view path, std::string_view bytes);           // makes the folders; aside, then renamed: never half a file
    bool rename(std::string_view from, std::string_view to);
    bool copy(std::string_view from, std::string_view to);
    bool exists(std::string_view path);
    bool remove(std::string_view path);
    int64_t modified(std::string_view path);                             // Unix seconds; 0 when missing
    Json json(std::string_view path);                                    // null, and a warning, when missing or broken
    bool mount(std::string_view pack);                                   // its files win over older ones of the same path
    bool mount(std::string_view name, std::string pack, int64_t made);   // the same with bytes that came from elsewhere
    std::string pack(const std::map<std::string, std::string>& held);    // the bytes of one: files by their paths
    int pack_of(std::string_view path);                                  // 0: on the disk; else the how manieth pack holds it
    std::string sha256(std::string_view bytes);                          // 64 small letters and digits
    std::string sha256_of(std::string_view path);                        // of a file, read in pieces; "" when missing
}
