/*
 * Reads and writes settings as lines of `key = value` in named sections, where each value is JSON
 * kept as text. Reading is all or nothing: one bad line empties the whole. Sections and lines keep
 * their order, so text and save give back what was read, without its comments.
 */
#include "platform/json.h"
#include "platform/print.h"

namespace {

constexpr size_t LONGEST = 1 << 20;    // bytes of a whole text

// Takes \r too, for lines that end in \r\n. A blank line must return early, as it has no last
// character to find.
std::string_view trimmed(std::string_view text) {
    const size_t from = text.find_first_not_of(" \t\r");
    return from == text.npos ? "" : text.substr(from, text.find_last_not_of(" \t\r") - from + 1);
}

}  // namespace

// Whatever was held before is gone even if the file is missing. That case gives no warning.
Config::State Config::load(std::string_view path) {
    _sections.clear();
    if (!files::exists(path)) return MISSING;
    const auto text = files::read(path);
    const State state = text ? parse(*text) : UNREADABLE;
    if (state == UNREADABLE) warn("%s can't be read, nothing is taken from it", std::string(path).c_str());
    return state;
}

Config::State Config::parse(std::string_view text) {
    _sections.clear();
    // Clears what was taken from earlier lines, so a caller never sees half a file.
    const auto refuse = [&] { return _sections.clear(), UNREADABLE; };
    if (text.size() > LONGEST) return refuse();

    std::string section;
    while (!text.empty()) {
        // The last line may lack its \n; both bounds keep the steps within the text.
        const size_t end = std::min(text.find('\n'), text.size());
        const std::string_view line = trimmed(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
        if (line.empty() || line[0] == ';' || line[0] == '#') continue;
        if (line[0] == '[') {
            // Also refuses a lone `[`, so the length below can't drop under zero.
            if (line.back() != ']') return refuse();
            section = line.substr(1, line.size() - 2);
            _section(section);
            continue;
        }
        // Only the first = divides, so values may contain more of them.
        const size_t equals = line.find('=');
        if (equals == line.npos || equals == 0) return refuse();
        const std::string_view key = trimmed(line.substr(0, equals)), value = trimmed(line.substr(equals + 1));
        // Only checks; the text is stored as written. An empty value isn't JSON and is refused.
        if (!Json::accept(value)) return refuse();
        _put(section, key, std::string(value));
    }
    return READ;
}

void Config::set(std::string_view section, std::string_view key, const Json& value) {
    // Without indentation the value stays on one line, as parse needs. Broken UTF-8 is replaced
    // instead of throwing.
    _put(section, key, value.dump(-1, ' ', false, Json::error_handler_t::replace));
}

// Adds only what is missing and keeps existing values. True means that something was added.
bool Config::complete_with(const Config& other) {
    bool lacked = false;
    for (const Section& section : other._sections)
        for (const Line& line : section.lines)
            if (!_value(section.name, line.key)) _put(section.name, line.key, line.value), lacked = true;
    return lacked;
}

std::string Config::text() const {
    std::string text;
    for (const Section& section : _sections) {
        if (!section.name.empty()) text += (text.empty() ? "[" : "\n[") + section.name + "]\n";
        for (const Line& line : section.lines) text += line.key + " = " + line.value + "\n";
    }
    return text;
}

bool Config::save(std::string_view path) const { return files::write(path, text()); }

Config::Section& Config::_section(std::string_view name) {
    for (Section& section : _sections)
        if (section.name == name) return section;
    const auto at = name.empty() ? _sections.begin() : _sections.end();    // only the first section can do without a name
    return *_sections.insert(at, Section{std::string(name), {}});
}

void Config::_put(std::string_view section, std::string_view key, std::string value) {
    auto& lines = _section(section).lines;
    // A key given twice keeps its first place and takes the last value.
    for (Line& line : lines)
        if (line.key == key) return void(line.value = std::move(value));
    lines.push_back({std::string(key), std::move(value)});
}

// Points into the stored line, so it's for use at once, not for keeping across changes.
const std::string* Config::_value(std::string_view section, std::string_view key) const {
    for (const Section& one : _sections)
        for (const Line& line : one.lines)
            if (one.name == section && line.key == key) return &line.value;
    return nullptr;
}
