#pragma once
#include "platform/files.h"

#include <vector>

// A settings file that people can read: [section], then lines of  key = value, with values as JSON.
// Unknown sections and keys stay. Whoever calls get or set includes platform/json.h.
class Config {
public:
    enum State { READ, MISSING, UNREADABLE };                 // UNREADABLE: warned about, and nothing is taken from it
    State load(std::string_view path);
    State parse(std::string_view text);                       // plain values up to 1 MB: text from outside is safe
    template <class T> T get(std::string_view section, std::string_view key, T absent) const;
    void set(std::string_view section, std::string_view key, const Json& value);
    bool complete_with(const Config& other);                  // takes the keys that it lacks; true: there were some
    bool save(std::string_view path) const;
    std::string text() const;

private:
    struct Line { std::string key, value; };
    struct Section { std::string name; std::vector<Line> lines; };
    Section& _section(std::string_view name);
    void _put(std::string_view section, std::string_view key, std::string value);
    const std::string* _value(std::string_view section, std::string_view key) const;

    std::vector<Section> _sections;                           // in the file's order
};
