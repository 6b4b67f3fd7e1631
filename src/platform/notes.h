/*
 * Turns values into a string of raw bytes and fills them again from it, through one set of
 * functions that looks at _writes in the few places where the directions differ. _pass picks a way
 * by type and calls itself for what lies inside, until everything ends in _raw. Reading goes
 * forward through _at, and the first shortage clears _whole for good. The bytes carry no names or
 * types, so both sides must list the same members in the same order.
 */
#pragma once
#include <cstdint>
#include <string>
#include <tuple>
#include <type_traits>

// Plain data as one text and back: numbers, strings, lists, maps, and records whose members kept() names. One list of
// members serves both ways, so the two can't drift apart.
class Notes {
public:
    template <class... T> static std::string written(std::tuple<T&...> what) {
        Notes notes("", true);
        notes._members(what);
        return notes._bytes;
    }

    // False: they end too soon or too late. Then nothing in `into` can be relied on.
    template <class... T> static bool read(const std::string& text, std::tuple<T&...> into) {
        Notes notes(text, false);
        notes._members(into);
        return notes._whole && notes._at == text.size();
    }

private:
    Notes(std::string bytes, bool writes) : _writes(writes), _bytes(std::move(bytes)) {}

    template <class... T> void _members(std::tuple<T&...> all) {
        std::apply([this](T&... each) { (_pass(each), ...); }, all);
    }

    // The order of the cases matters: kept() goes first, so a record that names its members is
    // never copied whole. Strings have neither a pair's members nor a mapped_type and end up in
    // _list.
    template <class T> void _pass(T& value) {
        if constexpr (requires { kept(value); }) _members(kept(value));
        else if constexpr (std::is_trivially_copyable_v<T>) _raw(&value, sizeof value);
        else if constexpr (requires { value.first; }) _pass(value.first), _pass(value.second);
        else if constexpr (requires { typename T::mapped_type; }) _map(value);
        else _list(value);
    }

    template <class T> void _list(T& list) {
        using Value = typename T::value_type;
        // When writing, the count is the list's own size and the resize changes nothing.
        list.resize(_count(list.size()));
        if constexpr (std::is_trivially_copyable_v<Value>) _raw(list.data(), list.size() * sizeof(Value));
        else for (Value& one : list) _pass(one);
    }

    template <class T> void _map(T& map) {
        const size_t count = _count(map.size());
        if (_writes) {
            // Keys are const inside a map, but _pass wants a plain reference; when writing it only
            // reads through it.
            for (auto& [key, value] : map) _pass(const_cast<typename T::key_type&>(key)), _pass(value);
            return;
        }
        map.clear();
        for (size_t i = 0; i < count && _whole; ++i) {
            typename T::key_type key{};
            _pass(key);
            _pass(map[key]);
        }
    }

    size_t _count(size_t now) {
        uint64_t count = now;
        _raw(&count, sizeof count);
        // A count above the length of the whole text is refused here, before a list is resized to
        // it.
        if (!_writes && count > _bytes.size()) count = 0, _whole = false;
        return size_t(count);
    }

    void _raw(void* value, size_t size) {
        // _at never passes the end, so the subtraction can't wrap round, as _at + size could.
        if (_writes) _bytes.append(static_cast<const char*>(value), size);
        else if (size <= _bytes.size() - _at) _at += _bytes.copy(static_cast<char*>(value), size, _at);
        else _whole = false;
    }

    const bool _writes;
    bool _whole = true;
    std::string _bytes;
    size_t _at = 0;
};
