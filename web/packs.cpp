#include "platform/files.h"
#include "platform/image.h"
#include "platform/json.h"
#include "platform/print.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <filesystem>
#include <map>
#include <set>
#include <thread>
#include <zlib.h>

// Packs all that the game reads for its page, and lists the packs for the game:  packs FOLDER
//
// start          comes before the program: what the title menu and the loading screen show, and the lists
// city, people, vehicles, sounds    are needed to play, and as small as nobody minds on a street
// fine           arrives while the game runs: pictures that stand in a smaller size until then, and the title's film
// hd             only for players who ask for it: models for near by, grounds and walls in full

namespace fs = std::filesystem;

namespace {

constexpr int SMALL = 256;                             // pixels: the longer side of a picture until the fine one is there
constexpr int BUMPS = 256;                             // the same of what makes cloth and skin uneven
constexpr int LAYER = 512;                             // the same of a fine layer: all of a texture are read in one frame
constexpr int WHOLE = 4096;
constexpr std::string_view NEAR = ".near.glb";
constexpr float QUALITY = 0.8f;                        // of pictures without see-through parts

// ---- pictures

bool solid(const Image& image) {
    for (int i = 0; i < image.width() * image.height(); ++i)
        if (image.bytes()[i * 4 + 3] != 255) return false;
    return true;
}

// The game tells pictures by what they hold, so a JPEG may keep the name of a PNG.
std::string smaller_picture(const std::string& path, const std::string& bytes, int longest) {
    Image image = read_image(bytes, path);
    const int side = std::max(image.width(), image.height());
    if (side > longest) image = image.resized(image.width() * longest / side, image.height() * longest / side);
    const std::string small = image.file(solid(image) ? "a.jpg" : "a.png", QUALITY);
    return small.empty() || (side <= longest && small.size() > bytes.size()) ? bytes : small;
}

// The same PNG in a tenth less to a third less: what writes pictures elsewhere is quick rather than thorough.
std::string denser(const std::string& png) {
    constexpr std::string_view MARK = "\x89PNG\r\n\x1a\n";
    if (!png.starts_with(MARK)) return png;
    const auto number = [](uint32_t n) { return std::string{char(n >> 24), char(n >> 16), char(n >> 8), char(n)}; };
    std::string head(MARK), lines, tail;
    for (size_t at = MARK.size(), size; at + 12 <= png.size(); at += size + 12) {
        const auto* const length = reinterpret_cast<const uint8_t*>(&png[at]);
        size = size_t(length[0]) << 24 | size_t(length[1]) << 16 | size_t(length[2]) << 8 | length[3];
        if (png.compare(at + 4, 4, "IDAT") == 0) lines += png.substr(at + 8, size);
        else (lines.empty() ? head : tail) += png.substr(at, size + 12);
    }
    const auto* const ihdr = reinterpret_cast<const uint8_t*>(&png[MARK.size() + 8]);
    const auto side = [&](int from) { return uLong(ihdr[from]) << 24 | uLong(ihdr[from + 1]) << 16 | uLong(ihdr[from + 2]) << 8 | ihdr[from + 3]; };
    uLong whole = (side(0) * 8 + 1) * side(4);         // four channels of two bytes at most
    std::string plain(whole, 0);
    if (uncompress(reinterpret_cast<Bytef*>(plain.data()), &whole, reinterpret_cast<const Bytef*>(lines.data()), lines.size()) != Z_OK) return png;
    uLong size = compressBound(whole);
    std::string dense = "IDAT" + std::string(size, 0);
    if (compress2(reinterpret_cast<Bytef*>(&dense[4]), &size, reinterpret_cast<const Bytef*>(plain.data()), whole, Z_BEST_COMPRESSION) != Z_OK) return png;
    dense.resize(size + 4);
    const std::string check = number(uint32_t(crc32(0, reinterpret_cast<const Bytef*>(dense.data()), uInt(dense.size()))));
    return size < lines.size() ? head + number(uint32_t(size)) + dense + check + tail : png;
}

// ---- models

// Numbers in models end in digits that nobody sees. What points somewhere fits into bytes, and lists whose neighbours lie
// close together compress best as steps from one row to the next.
struct Thrift { float grain = 0; int bytes_apart = 0; };    // of steps; or how far apart the bytes in use are

Thrift thrift_for(const std::string& attribute, bool house) {
    if (attribute == "POSITION") return {house ? 1 / 1024.0f : 1 / 4096.0f};      // m
    if (attribute.starts_with("TEXCOORD")) return {house ? 1 / 2048.0f : 1 / 4096.0f};
    if (attribute == "NORMAL") return {0, house ? 2 : 1};
    if (attribute == "TANGENT") return {0, 4};
    return {0, attribute == "WEIGHTS_0" ? 3 : 0};
}

class SmallerModel {
public:
    SmallerModel(const std::string& path, const std::string& bytes) {
        uint32_t text = 0;
        std::memcpy(&text, &bytes[12], 4);
        _json = Json::parse(bytes.begin() + 20, bytes.begin() + 20 + text);
        _numbers = bytes.substr(28 + text);
        const bool house = path.starts_with("assets/models/houses/") || path.ends_with("/far_city.glb");
        for (const Json& mesh : _json.value("meshes", Json::array()))
            for (const Json& surface : mesh["primitives"]) {
                for (const auto& [attribute, accessor] : surface["attributes"].items()) {
                    const Thrift thrift = thrift_for(attribute, house);
                    if (thrift.grain > 0) _as_steps(accessor, thrift.grain);
                    if (thrift.bytes_apart) _as_bytes(accessor, thrift.bytes_apart, attribute == "WEIGHTS_0");
                }
                if (surface.contains("indices")) _as_steps(surface["indices"], 1);
                for (const Json& level : surface.value("extras", Json::object()).value("coarser", Json::array())) _as_steps(level, 1);
            }
        for (const Json& material : _json.value("materials", Json::array()))
            if (material.contains("normalTexture")) {
                const size_t texture = material["normalTexture"]["index"], image = _json["textures"][texture]["source"];
                if (_json["images"][image].contains("bufferView")) _shrink(path, _json["images"][image]["bufferView"]);
            }
        for (const Json& clip : _json.value("animations", Json::array()))
            for (const Json& sampler : clip["samplers"]) _as_steps(sampler["output"], 1 / 8192.0f);
    }

    std::string bytes() {
        _move_together();
        std::string text = _json.dump();
        text.resize((text.size() + 3) / 4 * 4, ' ');
        const uint32_t head[] = {0x46546C67, 2, uint32_t(28 + text.size() + _numbers.size()), uint32_t(text.size()), 0x4E4F534A};
        const uint32_t middle[] = {uint32_t(_numbers.size()), 0x004E4942};
        return std::string(reinterpret_cast<const char*>(head), sizeof head) + text + std::string(reinterpret_cast<const char*>(middle), sizeof middle) + _numbers;
    }

private:
    enum { INT8 = 5120, UINT8 = 5121, UINT16 = 5123, UINT32 = 5125, FLOAT = 5126 };
    struct Rows { char* at; size_t count, wide; };

    // False for lists that lie mixed with others, or are through.
    bool _rows(const Json& accessor, Rows& rows) {
        const size_t number = accessor;
        const Json& about = _json["accessors"][number];
        const Json& view = _json["bufferViews"][about["bufferView"].get<size_t>()];
        const std::string shape = about["type"];
        rows = {&_numbers[view.value("byteOffset", size_t(0)) + about.value("byteOffset", size_t(0))], about["count"], shape == "SCALAR" ? 1 : size_t(shape.back() - '0')};
        return !view.contains("byteStride") && !shape.starts_with("MAT") && _through.insert(number).second;
    }

    // From -1 to 1; weights from 0 to 1, and they stay 1 together.
    void _as_bytes(const Json& accessor, int apart, bool weights) {
        Json& about = _json["accessors"][accessor.get<size_t>()];
        Rows rows;
        if (about["componentType"] != FLOAT || !_rows(accessor, rows)) return;
        const int most = weights ? 255 : 127;
        for (size_t i = 0; i < rows.count; ++i) {
            int row[4], rest = most;
            for (size_t k = 0; k < rows.wide; ++k) {
                float real;
                std::memcpy(&real, rows.at + (i * rows.wide + k) * 4, 4);
                row[k] = std::clamp(int(std::lround(real * float(most) / float(apart))) * apart, -most, most);
                rest -= row[k];
            }
            if (weights) row[0] += rest;               // the first is the heaviest
            for (size_t k = 0; k < rows.wide; ++k) rows.at[i * rows.wide + k] = char(row[k]);
        }
        _short[about["bufferView"]] += rows.count * rows.wide * 3;
        about["componentType"] = weights ? UINT8 : INT8;
        about["normalized"] = true;
    }

    void _as_steps(const Json& accessor, float grain) {
        Rows rows;
        if (!_rows(accessor, rows)) return;
        Json& about = _json["accessors"][accessor.get<size_t>()];
        const int kind = about["componentType"];
        if (kind != UINT16 && kind != UINT32 && kind != FLOAT) return;
        std::vector<int32_t> values(rows.count * rows.wide);
        for (size_t i = 0; i < values.size(); ++i) {
            float real;
            if (kind == UINT16) values[i] = reinterpret_cast<const uint16_t*>(rows.at)[i];
            else if (kind == UINT32) std::memcpy(&values[i], rows.at + i * 4, 4);
            else std::memcpy(&real, rows.at + i * 4, 4), values[i] = int32_t(std::lround(real / grain));
        }
        const bool narrow = kind == UINT16 || (kind == FLOAT && std::all_of(values.begin(), values.end(), [](int32_t n) { return n == int16_t(n); }));
        // Small steps up and down are small numbers, and all first bytes lie together, all second ones, and so on.
        const size_t each = narrow ? 2 : 4;
        for (size_t k = 0; k < rows.wide; ++k)
            for (size_t i = 0; i < rows.count; ++i) {
                const uint32_t way = uint32_t(values[i * rows.wide + k]) - uint32_t(i ? values[(i - 1) * rows.wide + k] : 0);
                const int32_t step = narrow ? int16_t(way) : int32_t(way);
                const uint32_t folded = uint32_t(step) << 1 ^ uint32_t(step >> 31);
                for (size_t byte = 0; byte < each; ++byte) rows.at[(k * each + byte) * rows.count + i] = char(folded >> 8 * byte);
            }
        if (narrow && kind != UINT16) _short[about["bufferView"]] += values.size() * 2;
        about["componentType"] = narrow ? UINT16 : UINT32;
        about["extras"]["steps"] = grain;
    }

    // A picture within the model.
    void _shrink(const std::string& path, size_t view) {
        if (_short.contains(view)) return;
        const Json& about = _json["bufferViews"][view];
        const size_t from = about.value("byteOffset", size_t(0)), size = about["byteLength"];
        const std::string small = smaller_picture(path, _numbers.substr(from, size), BUMPS);
        if (small.size() < size) _numbers.replace(from, small.size(), small), _short[view] = size - small.size();
    }

    // Our models give each list a stretch of its own. Some now need half of it.
    void _move_together() {
        std::map<size_t, int> lists;
        for (const Json& about : _json["accessors"]) ++lists[about["bufferView"]];
        std::string together;
        Json& views = _json["bufferViews"];
        for (size_t i = 0; i < views.size(); ++i) {
            size_t size = views[i]["byteLength"];
            const size_t from = views[i].value("byteOffset", size_t(0));
            if (_short.contains(i) && lists[i] <= 1) size -= _short[i];
            views[i]["byteOffset"] = together.size(), views[i]["byteLength"] = size;
            together.append(_numbers, from, size);
            together.resize((together.size() + 3) / 4 * 4);
        }
        _numbers = std::move(together);
        _json["buffers"][0]["byteLength"] = _numbers.size();
    }

    Json _json;
    std::string _numbers;
    std::set<size_t> _through;                             // accessors
    std::map<size_t, size_t> _short;                       // by view: bytes that it needs no more
};

// ---- what goes where

struct File { std::string path, pack, bytes, fine, whole; };

std::string pack_for(const std::string& path) {
    const auto is = [&](std::string_view start) { return path.starts_with(start); };
    if (is("assets/web/") || is("assets/music/") || is("assets/audio/menu_")) return "";     // the page itself plays all music
    if (is("data/static_city/")) return "";                                                // kept for the desktop
    if (path.ends_with(NEAR)) return "hd";
    if (is("shaders/") || is("assets/fonts/") || is("assets/ui/") || is("assets/logo/") || path == "data/shaders.json") return "start";
    if (is("assets/menu_loop/")) return "fine";
    if (is("assets/audio/")) return "sounds";
    if (is("assets/anim/") || is("assets/models/tb_")) return "people";
    return is("assets/models/car_") ? "vehicles" : "city";
}

// A sound may lie smaller in assets/web/.
std::vector<File> all_files() {
    std::vector<File> all;
    for (const char* folder : {"assets", "data", "shaders"})
        for (const auto& entry : fs::recursive_directory_iterator(folder)) {
            const std::string path = entry.path().generic_string(), pack = pack_for(path), smaller = "assets/web/" + path.substr(path.find('/') + 1);
            if (entry.is_regular_file() && !pack.empty()) all.push_back({path, pack, files::read(fs::exists(smaller) ? smaller : path).value_or(""), "", ""});
        }
    return all;
}

// A texture of layers is known by its folder.
std::string texture_of(const std::string& path) {
    const size_t name = path.rfind('/') + 1;
    return std::isdigit(path[name]) ? path.substr(0, name) : path;
}

void make_smaller(File& file) {
    if (file.path.ends_with(".glb")) file.bytes = SmallerModel(file.path, file.bytes).bytes();
    if (!file.path.starts_with("assets/tex/")) return void(file.bytes = denser(file.bytes));
    const bool layer = texture_of(file.path) != file.path;
    file.whole = smaller_picture(file.path, file.bytes, WHOLE);
    file.fine = layer ? smaller_picture(file.path, file.bytes, LAYER) : file.whole;
    file.bytes = smaller_picture(file.path, file.bytes, SMALL);
    if (file.whole == file.fine) file.whole.clear();
    if (file.fine == file.bytes) file.fine.clear();
    for (std::string* picture : {&file.bytes, &file.fine, &file.whole}) *picture = denser(*picture);
}

}  // namespace

int main(int count, char** words) {
    if (count != 2) return warn("packs FOLDER"), 1;
    std::vector<File> all = all_files();
    std::atomic<size_t> next = 0;
    std::vector<std::jthread> hands;
    for (unsigned i = 0; i < std::max(1u, std::thread::hardware_concurrency()); ++i)
        hands.emplace_back([&] {
            for (size_t at; (at = next++) < all.size();) make_smaller(all[at]);
        });
    hands.clear();

    std::map<std::string, std::map<std::string, std::string>> packs;
    std::set<std::string> refined;
    for (File& file : all) {
        if (!file.whole.empty()) packs["hd"][file.path] = std::move(file.whole);
        if (!file.fine.empty()) refined.insert(texture_of(file.path)), packs["fine"][file.path] = std::move(file.fine);
        // Pages know the plainer model alone, so the one for near by takes its name.
        if (file.pack == "hd") file.path.replace(file.path.size() - NEAR.size(), NEAR.size(), ".glb");
        packs[file.pack][file.path] = std::move(file.bytes);
    }
    const auto put = [&](const std::string& name) {
        const std::string bytes = files::pack(packs[name]);
        if (!files::write(format("%s/%s.pack", words[1], name.c_str()), bytes)) std::exit(1);
        return format("%s.pack %zu\n", name.c_str(), bytes.size());
    };
    std::string content, later = "P " + put("fine");
    for (const char* name : {"city", "people", "vehicles", "sounds"}) content += put(name);
    for (const std::string& texture : refined) later += "T " + texture + "\n";
    packs["start"]["data/content_version.txt"] = content;
    packs["start"]["data/hdtex_version.txt"] = later;
    put("start"), put("hd");
}
