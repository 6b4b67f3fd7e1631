#pragma once
#include "platform/config.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <nlohmann/json.hpp>

// The whole of JSON, for sources that read it. Headers get by with the name alone.

// What a setting holds, as the kind of value that the game asks for. Null when it is of another kind.
template <class T> std::optional<T> value_as(const Json& value) {
    if constexpr (std::is_same_v<T, bool>) {
        return value.is_boolean() ? std::optional(value.get<bool>()) : value.is_number() ? std::optional(value.get<double>() != 0) : std::nullopt;
    } else if constexpr (std::is_arithmetic_v<T>) {
        using Limits = std::numeric_limits<T>;
        if (value.is_boolean()) return T(value.get<bool>());
        if (!value.is_number()) return std::nullopt;
        const double number = value.get<double>();
        if (number <= double(Limits::lowest())) return Limits::lowest();
        if (number >= double(Limits::max())) return Limits::max();
        return value.get<T>();
    } else if constexpr (requires { typename T::mapped_type; }) {
        // Whole numbers as keys: JSON has them as text, or as a list of pairs.
        T all;
        using Key = typename T::key_type;
        if (!value.is_object() && !(value.is_array() && std::is_integral_v<Key>)) return std::nullopt;
        for (const auto& [name, inner] : value.items()) {
            const bool pair = value.is_array();
            if (pair && (!inner.is_array() || inner.size() != 2 || !inner[0].is_number_integer())) return std::nullopt;
            const auto one = value_as<typename T::mapped_type>(pair ? inner[1] : inner);
            if (!one) return std::nullopt;
            if constexpr (std::is_integral_v<Key>) all[pair ? inner[0].template get<Key>() : Key(std::atoll(name.c_str()))] = *one;
            else all[name] = *one;
        }
        return all;
    } else if constexpr (requires { typename T::value_type; } && !std::is_same_v<T, std::string> && !std::is_same_v<T, Json>) {
        if (!value.is_array()) return std::nullopt;
        T all;
        for (const Json& inner : value) {
            const auto one = value_as<typename T::value_type>(inner);
            if (!one) return std::nullopt;
            all.push_back(*one);
        }
        return all;
    } else if constexpr (std::is_same_v<T, std::string>) {
        return value.is_string() ? std::optional(value.get<std::string>()) : std::nullopt;
    } else {
        return value;
    }
}

template <class T> T Config::get(std::string_view section, std::string_view key, T absent) const {
    const std::string* text = _value(section, key);
    return text ? value_as<T>(Json::parse(*text, nullptr, false)).value_or(std::move(absent)) : absent;
}
