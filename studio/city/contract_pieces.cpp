/*
 * Takes a binary glTF file held in a string and rebuilds from it the named pieces that the
 * contract's rules measure. pieces_of splits the string into its JSON and its binary part, notes
 * the parent of each node, and makes a piece for nodes that carry a mesh. Reader then follows the
 * JSON's indices into the binary part and adds the mesh's surfaces to the piece. Reader keeps a
 * reference and a bare pointer, so the JSON and the string have to outlive it.
 */
#include "studio/city/contract.h"

#include "platform/json.h"
#include "studio/studio.h"

#include <algorithm>
#include <cstring>

// Reads pieces back out of the files that the studio's models are written to.

namespace {

constexpr int SHORT = 5123;                          // glTF's number for indices of two bytes

class Reader {
public:
    Reader(const Json& file, const char* data) : _file(file), _data(data) {}

    // With only_box set, triangles and texture coordinates are skipped; the box still grows, since
    // it comes from the accessor's stated min and max and not from the points.
    void add_surface(Piece& piece, const Json& surface, bool only_box) const {
        const Json& points = _file["accessors"][surface["attributes"]["POSITION"].get<size_t>()];
        const Json& corners = _file["accessors"][surface["indices"].get<size_t>()];
        const auto corner = [&](size_t k) {
            // Starts at zero because two-byte indices overwrite just half of it.
            uint32_t number = 0;
            const size_t bytes = corners["componentType"] == SHORT ? 2 : 4;
            std::memcpy(&number, _start_of(corners) + k * bytes, bytes);
            Vec3 at;
            // Points are taken as tightly packed and starting where their buffer view starts; an
            // offset or stride of the accessor's own is not looked at.
            std::memcpy(&at, _start_of(points) + number * sizeof at, sizeof at);
            return at;
        };
        // Adding 2 to k, not taking it from the count, keeps the unsigned test right for a count
        // of 0. The last member is the index that this surface gets at the end of the method, so
        // the push has to come after this loop.
        for (size_t k = 0; !only_box && k + 2 < corners["count"].get<size_t>(); k += 3)
            piece.triangles.push_back({corner(k), corner(k + 1), corner(k + 2), int(piece.surfaces.size())});
        for (int k = 0; k < 3; ++k) {
            (&piece.low.x)[k] = std::min((&piece.low.x)[k], points["min"][size_t(k)].get<float>());
            (&piece.high.x)[k] = std::max((&piece.high.x)[k], points["max"][size_t(k)].get<float>());
        }
        const Json& material = _file["materials"][surface["material"].get<size_t>()];
        Piece::Surface look{material["name"], material.contains("extras") ? material["extras"].value("shader", "") : "", ""};
        // The picture is three steps away: the material names a texture, the texture an image, the
        // image its uri.
        if (const Json& colours = material["pbrMetallicRoughness"]; colours.contains("baseColorTexture"))
            look.picture = _file["images"][_file["textures"][colours["baseColorTexture"]["index"].get<size_t>()]["source"].get<size_t>()].value("uri", "");
        if (material.contains("emissiveFactor"))
            for (const Json& part : material["emissiveFactor"]) look.glow += part.get<float>();
        if (material.value("alphaMode", "") == "MASK") look.cut = material["alphaCutoff"];
        if (surface["attributes"].contains("TEXCOORD_0") && !only_box) {
            const Json& uvs = _file["accessors"][surface["attributes"]["TEXCOORD_0"].get<size_t>()];
            for (size_t k = 0; k < uvs["count"].get<size_t>(); ++k) {
                Vec2 uv;
                std::memcpy(&uv, _start_of(uvs) + k * sizeof uv, sizeof uv);
                look.uv_low = {std::min(look.uv_low.x, uv.x), std::min(look.uv_low.y, uv.y)}, look.uv_high = {std::max(look.uv_high.x, uv.x), std::max(look.uv_high.y, uv.y)};
            }
        }
        piece.surfaces.push_back(look);
    }

    // The key alone counts, even if its values change nothing.
    static bool moved(const Json& node) { return node.contains("translation") || node.contains("rotation") || node.contains("scale"); }

private:
    const Json& _file;
    const char* _data;
    const char* _start_of(const Json& accessor) const {
        return _data + _file["bufferViews"][accessor["bufferView"].get<size_t>()]["byteOffset"].get<size_t>();
    }
};

}  // namespace

// Any part of a material's name will do, so "Lamp" finds "LampHead"; case matters.
bool Piece::wears(const std::string& word) const {
    return std::any_of(surfaces.begin(), surfaces.end(), [&](const Surface& s) { return s.material.find(word) != std::string::npos; });
}

Pieces pieces_of(const std::string& glb, const char* name, bool only_boxes) {
    Pieces all;
    constexpr size_t HEADS = 28;                     // of the file and of its two parts
    uint32_t length = 0;
    if (glb.size() > HEADS) std::memcpy(&length, glb.data() + 12, sizeof length);
    // The JSON starts at byte 20 and the binary data 8 bytes after its end: a length of 1000 puts
    // them at 20 and 1028. Parsing without exceptions yields a non-object for broken text, so the
    // one test below catches that and files that are too short.
    const Json file = length && glb.size() > HEADS + length ? Json::parse(glb.substr(20, length), nullptr, false) : Json();
    must(file.is_object(), "%s can't be read", name);
    if (!file.is_object()) return all;

    const Json& nodes = file["nodes"];
    // -1 marks a node without a parent and ends the climb below.
    std::vector<int> parents(nodes.size(), -1);
    for (size_t i = 0; i < nodes.size(); ++i)
        if (nodes[i].contains("children"))
            for (const Json& child : nodes[i]["children"]) parents[child.get<size_t>()] = int(i);

    const Reader reader(file, glb.data() + HEADS + length);
    for (size_t i = 0; i < nodes.size(); ++i) {
        if (!nodes[i].contains("mesh")) continue;
        Piece& piece = all[nodes[i]["name"]];
        // Climbs from the node itself to its root, because a shift or turn of a parent moves the
        // piece as well.
        for (int above = int(i); above >= 0; above = parents[size_t(above)]) piece.moved = piece.moved || Reader::moved(nodes[size_t(above)]);
        if (nodes[i].contains("translation"))
            for (int k = 0; k < 3; ++k) (&piece.at.x)[k] = nodes[i]["translation"][size_t(k)];
        for (const Json& surface : file["meshes"][nodes[i]["mesh"].get<size_t>()]["primitives"]) reader.add_surface(piece, surface, only_boxes);
    }
    return all;
}
