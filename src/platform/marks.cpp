/*
 * Writes and removes marks, and turns a stored number of several kinds into a double for marked()
 * in the header.
 */
#include "platform/marks.h"

#include <cstdint>

void Marks::mark(std::string_view key, std::any value) {
    // Looking up by string_view builds no std::string; one is made only for a new key.
    const auto found = _marks.find(key);
    if (found != _marks.end()) found->second = std::move(value);
    else _marks.emplace(key, std::move(value));
}

void Marks::unmark(std::string_view key) {
    const auto found = _marks.find(key);
    if (found != _marks.end()) _marks.erase(found);
}

// Tries the kinds in turn and stops at the first that fits. `number` stays untouched when none
// does.
bool Marks::_as_number(const std::any& value, double& number) {
    const auto is = [&]<class... Kinds>() {
        return ((std::any_cast<Kinds>(&value) ? (number = double(*std::any_cast<Kinds>(&value)), true) : false) || ...);
    };
    return is.template operator()<bool, int, float, double, int64_t, uint32_t, uint64_t>();
}
