#pragma once
#include <any>
#include <map>
#include <string>
#include <string_view>
#include <type_traits>

// Free notes on a thing, by which parts of the game tell each other about it:
//   car->mark("dyn");    if (car->marked("dyn")) ...    hum->marked("hip", 0.95f)
class Marks {
public:
    void mark(std::string_view key, std::any value = true);
    void unmark(std::string_view key);
    bool has_mark(std::string_view key) const { return _marks.find(key) != _marks.end(); }

    // An absent mark reads as the default given, and numbers convert into each other.
    template <class T = bool> T marked(std::string_view key, T absent = {}) const {
        const auto found = _marks.find(key);
        if (found == _marks.end()) return absent;
        if (const T* exact = std::any_cast<T>(&found->second)) return *exact;
        if constexpr (std::is_arithmetic_v<T>)
            if (double number; _as_number(found->second, number)) return T(number);
        if constexpr (std::is_same_v<T, std::string>)
            if (const auto* text = std::any_cast<const char*>(&found->second)) return *text;
        if constexpr (std::is_same_v<T, bool>) return true;      // whatever it is, it is there
        return absent;
    }

    const std::map<std::string, std::any, std::less<>>& marks() const { return _marks; }

private:
    static bool _as_number(const std::any& value, double& number);
    std::map<std::string, std::any, std::less<>> _marks;
};
