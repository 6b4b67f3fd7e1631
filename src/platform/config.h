#pragma once
#include "platform/files.h"

// A settings file that people can read: [section], then lines of  key = value, with values as JSON.
// Unknown sections and keys stay. Whoever calls get or set includes platform/json.h.
class Config {
public:
    enum State { READ, MISSING, UNREADABLE };
    State load(std::string_view path);
    State parse(std::string_view text);                       // plain values up to 1 MB: text from outside is safe
    template <class T> T get(std::string_view section, std::string_view key, T absent) const;
    void set(std::string_view section, std::string_view key, const Json& value);
    bool save(std::string_view path) const;
    std::string text() const;
};
