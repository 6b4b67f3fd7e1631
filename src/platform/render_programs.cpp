// One program for each kind of material: the texts in shaders/frame, with only what that kind needs.
#include "platform/render.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"
#include "platform/window.h"

#include <algorithm>
#include <regex>
#include <set>
#include <unordered_map>

// Turns a material, the part it covers and the needs of the scene into feature bits, and keeps one
// GLSL program for each pair of bits and custom shader text. features_of works out the bits,
// dress_for finds the program or has it built, and put_on makes it current and hands it textures
// and numbers. What is bound is remembered in `worn` so that repeated settings can be skipped,
// which is why code that binds for itself has to call make_way or undress. Values in this map
// serve any shader input that the material itself leaves unset.
std::map<std::string, Material::Value, std::less<>> render::everywhere;

namespace {
using namespace render;

std::string text_of(std::string_view name) {
    const std::string path = "shaders/frame/" + std::string(name);
    const auto text = files::read(path);
    if (!text) warn("%s is missing, and with it the picture", path.c_str());
    return text.value_or("");
}

// Only the first place where the mark stands is replaced, and a text without the mark stays as it
// is. tailor leans on this when it has swapped in a text that lacks some marks.
void put_in(std::string& text, std::string_view mark, const std::string& what) {
    const size_t at = text.find(mark);
    if (at != std::string::npos) text.replace(at, mark.size(), what);
}

// ---- a material's own shader: its inputs and what it reads

struct Input {
    std::string type, name;
    // Mutable because put_on loads the picture through a const pointer, on the first draw that
    // finds no other value for this input.
    mutable Material::Value otherwise;
    mutable std::string path;                          // of its picture, until that is first needed
};

}

// What was learnt from one shader text. These live in the map inside custom_of and are never
// removed, so their addresses serve as keys and may be kept.
struct render::Custom {
    std::string source;                                // as it was written
    std::vector<Input> inputs;
    std::string vertex, surface;                       // what each stage needs of it; empty: it doesn't change that
    bool still_for_sun = true;                         // what moves points for the eye alone says so: #ifndef SHADOW_PASS
    // Feature bits that the words of the text ask for. features_of starts from them.
    uint64_t reads = 0;
};

namespace {

// What stands between the first and the last quotation mark, or nothing if there are fewer than
// two: "snow.png" in quotes gives snow.png, while vec3(1.0) gives an empty path.
std::string quoted(const std::string& text) {
    const size_t from = text.find('"'), to = text.rfind('"');
    return from == std::string::npos || to <= from ? "" : text.substr(from + 1, to - from - 1);
}

Material::Value value_in(const std::string& type, const std::string& text) {
    if (type.starts_with("sampler")) return Material::Map();
    if (type == "mat4") return std::array<float, 16>{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    float n[4] = {};
    int count = 0;
    // Reading starts behind the bracket, or the 3 of vec3 would be taken for the first number.
    // vec3(1.0, 0.5, 0.2) fills three places and stops at the closing bracket, where strtof moves
    // no further. An input with no value written gets zeros.
    const size_t bracket = text.find('(');
    const char* at = text.c_str() + (bracket == std::string::npos ? 0 : bracket + 1);
    for (char* end = nullptr; count < 4; at = end) {
        n[count] = std::strtof(at, &end);
        if (end == at) break;
        ++count;
        while (*end == 'f' || *end == ',' || *end == ' ') ++end;
    }
    if (count == 1) n[1] = n[2] = n[3] = n[0];         // vec3(0.5)
    if (type == "vec2") return Vec2{n[0], n[1]};
    if (type == "vec3") return Vec3{n[0], n[1], n[2]};
    if (type == "vec4") return Vec4{n[0], n[1], n[2], n[3]};
    return n[0];
}

// `word` is a piece of a regular expression, not plain text, so callers can pass patterns. The
// lookahead keeps "uv" from matching in "uv2"; a closing \b would refuse patterns that end in "="
// with a space behind it.
bool mentions(const std::string& text, const char* word) { return std::regex_search(text, std::regex("\\b" + std::string(word) + "(?!\\w)")); }

// What one stage needs of a text: all that stands outside functions, `entry`, and the functions that it calls. The rest
// may use things that only the other stage has.
std::string stage_of(const std::string& text, const std::string& entry) {
    struct Piece { std::string text, name; bool wanted; };
    std::vector<Piece> pieces(1);
    int deep = 0;
    for (size_t at = 0; at < text.size(); ++at) {
        Piece& piece = pieces.back();
        // Text is cut into pieces without losing a character, so the wanted ones can simply be
        // joined again.
        piece.text += text[at];
        if (text[at] == '{' && deep++ == 0) {
            std::smatch m;
            // At an outermost opening brace the piece so far ends in "name(...) {" if it is a
            // function. A struct or block doesn't match, stays nameless and is always kept.
            if (std::regex_search(piece.text, m, std::regex("(\\w+)\\s*\\([^()]*\\)\\s*\\{$"))) piece.name = m[1];
        }
        // A function ends with its closing brace. A nameless piece with braces runs on to the
        // semicolon behind them, so "struct A { float x; };" stays in one piece.
        const bool ends = text[at] == '}' ? --deep == 0 && !piece.name.empty() : text[at] == ';' && deep == 0;
        if (ends) pieces.emplace_back();
    }
    for (Piece& piece : pieces) piece.wanted = piece.name.empty() || piece.name == entry;
    // Goes round until a pass finds nothing new, as callees usually stand before their callers. If
    // vertex calls sway and sway calls noise, written in the order noise, sway, vertex, the first
    // pass finds sway, the second noise, and the third ends it.
    for (bool more = true; more;) {
        more = false;
        for (Piece& callee : pieces)
            for (const Piece& caller : pieces)
                if (!callee.wanted && caller.wanted && !caller.name.empty() && mentions(caller.text, callee.name.c_str())) callee.wanted = more = true;
    }
    std::string kept;
    for (const Piece& piece : pieces)
        if (piece.wanted) kept += piece.text;
    return kept;
}

const Custom& custom_of(const Shader& shader) {
    // The quick way, taken for most draws of a shader already seen. The text is compared too, so a
    // shader whose text was changed is looked up anew.
    if (shader.read && shader.read->source == shader.text) return *shader.read;
    static std::map<std::string, Custom> known;        // by the whole text: shaders made in code may share a name
    const auto found = known.find(shader.text);
    if (found != known.end()) return *(shader.read = &found->second);

    // Nodes of a std::map stay where they are when others are added, so this reference and the
    // pointers kept in shaders and orders remain good.
    Custom& c = known[shader.text];
    shader.read = &c;
    c.source = shader.text;
    // Catches type, name and an optional value, and drops the precision word. "uniform highp float
    // sway = 0.5;" becomes an input of 0.5 and the line "uniform float sway;". Declarations of
    // another form, such as arrays, pass through untouched and are no inputs.
    static const std::regex UNIFORM(R"(uniform\s+(?:highp\s+|mediump\s+|lowp\s+)?(\w+)\s+(\w+)\s*(?:=\s*([^;]*))?;)");
    std::string rest = shader.text, text;              // without the inputs' values, which GLSL would not take
    // The match points into `rest`, so everything is copied out of it before the suffix replaces
    // it.
    for (std::smatch m; std::regex_search(rest, m, UNIFORM); rest = m.suffix()) {
        c.inputs.push_back({m[1], m[2], value_in(m[1], m[3]), quoted(m[3])});
        text += std::string(m.prefix()) + "uniform " + std::string(m[1]) + " " + std::string(m[2]) + ";";
    }
    text += rest;
    if (mentions(text, "void\\s+vertex")) c.vertex = stage_of(text, "vertex");
    if (mentions(text, "void\\s+surface")) c.surface = stage_of(text, "surface");
    c.still_for_sun = c.vertex.empty() || mentions(c.vertex, "SHADOW_PASS");
    // Words count wherever they stand in the text, in comments too, and for both stages at once.
    // Each one found adds its feature to every material that uses the shader, though features_of
    // may still take WINDOWS and WET away.
    const struct { const char* word; uint64_t feature; } WORDS[] = {
        {"uv", HAS_UV}, {"uv2", HAS_UV2}, {"color", HAS_COLOR}, {"custom", HAS_CUSTOM}, {"screen", READS_SCREEN}, {"depth", READS_SCREEN},
        {"s\\.rough\\s*[*+-]?=", SHINY}, {"s\\.metal\\s*[*+-]?=", SHINY}, {"through", LETS_LIGHT_THROUGH}, {"WINDOWS", WINDOWS}, {"WET", WET}};
    for (const auto& [word, feature] : WORDS)
        if (mentions(text, word)) c.reads |= feature;
    if (c.reads & HAS_COLOR) c.reads |= VERTEX_COLORS;
    return c;
}

// ---- putting the texts together

constexpr struct { uint64_t feature; const char* name; } SWITCHES[] = {
    {LIT, "LIT"}, {SHINY, "SHINY"}, {COAT, "COAT"}, {RIM, "RIM"}, {SKIN_DEEP, "SKIN_DEEP"}, {WRAPS_LIGHT, "WRAPS_LIGHT"},
    {BOTH_SIDES, "BOTH_SIDES"}, {PICTURE, "PICTURE"}, {NORMALS, "NORMALS"}, {ROUGH_MAP, "ROUGH_MAP"}, {METAL_MAP, "METAL_MAP"},
    {GLOW_MAP, "GLOW_MAP"}, {DETAIL, "DETAIL"}, {HAS_UV, "HAS_UV"}, {HAS_UV2, "HAS_UV2"}, {HAS_COLOR, "HAS_COLOR"},
    {VERTEX_COLORS, "VERTEX_COLORS"}, {HAS_CUSTOM, "HAS_CUSTOM"}, {HAS_TANGENT, "HAS_TANGENT"}, {OWN_SPACE, "OWN_SPACE"}, {SKIN, "SKIN"},
    {CUT, "CUT"}, {SOFT_CUT, "SOFT_CUT"}, {FADES, "FADES"}, {ONLY_OPAQUE, "ONLY_OPAQUE"}, {CLINGS, "CLINGS"},
    {READS_SCREEN, "READS_SCREEN"}, {MOVING, "MOVING"}, {SHADOW_PASS, "SHADOW_PASS"}, {LETS_LIGHT_THROUGH, "LETS_LIGHT_THROUGH"},
    {WET, "WET"}, {WINDOWS, "WINDOWS"}, {BOUNCE, "BOUNCE"}, {LEAN, "LEAN"}, {COVERS, "COVERS"}, {SKY, "SKY"}, {PANORAMA, "PANORAMA"}};

// Features in SWITCHES are defined or absent, for #ifdef. The ones written by `number` are always
// defined, with 0 for no, so that the texts can compare them.
std::string switches_for(uint64_t features, const Custom* custom) {
    std::string text;
    if (gl::software()) text += "#define FAST\n";
    if (!gl::has_card()) text += "#define BLURS_ASIDE\n";                // `sampler` says why
    for (const auto& [feature, name] : SWITCHES)
        if (features & feature) text += std::string("#define ") + name + "\n";
    if (custom && !custom->vertex.empty()) text += "#define CHANGES_VERTEX\n";
    if (custom && !custom->surface.empty()) text += "#define CHANGES_SURFACE\n";
    const auto number = [&](const char* name, int value) { text += format("#define %s %d\n", name, value); };
    number("SUN", features & SUN ? 1 : 0);
    number("FILL", features & FILL ? 1 : 0);
    number("LAMPS", features & LAMPS ? 1 : 0);
    number("FOG", features & FOG ? 1 : 0);
    number("SHADOWS", features & SOFT_SHADOWS ? 2 : features & HARD_SHADOWS ? 1 : 0);
    // Two bits of the features hold a small number, put there by features_of as a multiple of
    // PICTURES_FROM. A source of 2 is stored as 2 * PICTURES_FROM, and dividing and masking gives
    // 2 again.
    number("PICTURES_FROM", int(features / PICTURES_FROM) & 3);
    number("DETAIL_FROM", int(features / DETAIL_FROM) & 3);
    return text;
}

constexpr struct { const char* name; Shared what; } SHARED_NAMES[] = {
    {"shadows", SHADOWS}, {"standing", STANDING}, {"heaven", HEAVEN}, {"cells", CELLS}, {"lights", LIGHTS}, {"bones", BONES},
    {"screen_copy", SCREEN_COPY}, {"depth_copy", DEPTH_COPY}, {"mirror_image", MIRROR_IMAGE}, {"streaks", STREAKS}, {"around_eye", AROUND}};

// Filled by `share` and indexed by Shared; put_on reads it whenever it dresses a program.
struct SharedTexture { GLenum kind = GL_TEXTURE_2D; GLuint id = 0; } shared_textures[SHARED];

constexpr const char* OWN_MAPS[] = {"picture_map", "normals_map", "rough_map", "metal_map", "glow_map", "detail_map"};

// What tells one program from another. Comparing the pointer is enough, as custom_of gives one
// Custom for each text.
struct Order {
    uint64_t features;
    const Custom* custom;
    bool operator==(const Order&) const = default;
};
struct OrderHash {
    // Features differ in few bits, and the multiplication spreads them before the pointer is mixed
    // in.
    size_t operator()(const Order& k) const { return std::hash<uint64_t>()(k.features * 0x9e3779b97f4a7c15ull ^ uint64_t(k.custom)); }
};
}

// A program together with the places of all that it reads. The places are looked up by find_places
// at first use, not when the program is made.
struct render::Dress {
    gl::Program program;
    const Custom* custom = nullptr;
    std::set<std::pair<uint64_t, unsigned>> drawn;     // all ways in which it ever was
    bool measured = false;                             // the rest is known once it is first put on
    GLint numbers = -1;
    GLint frame = -1, frame_pairs = -1;                // without a card Frame is two lists of numbers
    unsigned told = 0;                                 // the last that it got
    struct SharedUnit { Shared what; int unit; };
    std::vector<SharedUnit> shared;                    // what the program reads of the scene
    int maps[6];                                       // units of the material's own; -1: not read
    struct InputPlace { const Input* input; GLint place; int unit; };
    std::vector<InputPlace> inputs;
};

namespace {
// The program has to be in use here, because setting a sampler's unit acts on the current program.
// The units are set this once and stay with it.
void find_places(Dress& dress) {
    const gl::Program& p = dress.program;
    dress.measured = true;
    p.use();
    if (p) {
        const GLuint block = glGetUniformBlockIndex(p.id(), "Frame");
        if (block != GL_INVALID_INDEX) glUniformBlockBinding(p.id(), block, 0);
    }
    int unit = 0;
    // Units are handed out in a row, and only to samplers that the program really has. One that
    // reads shadows, lights and picture_map gets 0, 1 and 2; a missing name gives -1 and uses up
    // no unit.
    const auto unit_for = [&](const char* name) {
        if (p.place(name) < 0) return -1;
        p.set(name, unit);
        return unit++;
    };
    for (const auto& [name, what] : SHARED_NAMES)
        if (const int at = unit_for(name); at >= 0) dress.shared.push_back({what, at});
    for (int k = 0; k < 6; ++k) dress.maps[k] = unit_for(OWN_MAPS[k]);
    if (dress.custom)
        for (const Input& input : dress.custom->inputs) {
            const GLint place = p.place(input.name);
            // The pointer leads into the Custom's list of inputs, which doesn't grow after
            // custom_of has returned. Inputs that aren't samplers carry -1 as their unit.
            if (place >= 0) dress.inputs.push_back({&input, place, input.type.starts_with("sampler") ? unit_for(input.name.c_str()) : -1});
        }
    dress.numbers = p.place("m");
    dress.frame = p.place("frame"), dress.frame_pairs = p.place("frame_pairs");
}

std::unique_ptr<Dress> tailor(const Order& key) {
    // Read once in a run: programs made later still get these texts even if the files have
    // changed.
    static const std::string common = text_of("common.glsl"), vertex = text_of("things.vert"), fragment = text_of("things.frag"),
                             light = text_of("light.glsl"),
                             sky = text_of("sky.vert");
    // The switches come first, so that the common text can already test them.
    const std::string head = switches_for(key.features, key.custom) + common;
    std::string v = head + (key.features & SKY ? sky : vertex), f = head + fragment;
    // FLAT takes the place of both stages, even if SKY is set as well.
    if (key.features & FLAT) v = head + text_of("flat.vert"), f = head + text_of("flat.frag");
    // A shadow needs depth alone, so the fragment stage has nothing to do, unless a cut-out
    // material must throw fragments away.
    if (key.features & SHADOW_PASS && !(key.features & CUT)) f = "void main() {}";
    put_in(f, "LIGHT_TEXT", light);
    put_in(v, "VERTEX_TEXT", key.custom ? key.custom->vertex : "");
    put_in(f, "SURFACE_TEXT", key.custom ? key.custom->surface : "");

    auto dress = std::make_unique<Dress>();
    dress->program = gl::Program("of a material", v, f);
    dress->custom = key.custom;
    return dress;
}
}

// What `view::trims` makes one.
static uint64_t trimmed(uint64_t f, const Material& m) {
    const bool glows = m.glow_energy > 0 && (m.glow.r > 0 || m.glow.g > 0 || m.glow.b > 0);
    // Plain materials without shader, cut or maps. Given PICTURE below, they can share the program
    // of pictured ones, and put_on hands them white in place of the picture.
    const bool reads_none = !m.shader && m.way != Material::CUT && !(f & (PICTURE | NORMALS | ROUGH_MAP | METAL_MAP | GLOW_MAP | DETAIL));
    if (view::trims.glow && !glows) f &= ~GLOW_MAP;
    if (view::trims.pictures && reads_none && !gl::software()) f |= PICTURE | HAS_UV;
    if (view::trims.sides) f = f & LIT ? f | BOTH_SIDES : f & ~BOTH_SIDES;           // unlit, both look alike anyhow
    return f;
}

uint64_t render::features_of(const Material& m, const Part& part, bool tinted, uint64_t scene) {
    const Custom* custom = m.shader ? &custom_of(*m.shader) : nullptr;
    // Begins with what the shader's text asks for; the material, the part and the scene then add
    // to it, and a few bits are taken back towards the end.
    uint64_t f = custom ? custom->reads : 0;
    const auto with = [&](bool yes, uint64_t feature) { if (yes) f |= feature; };

    with(custom && part.windows && custom->reads & WINDOWS, WINDOWS);
    if (!part.windows) f &= ~WINDOWS;
    with(m.picture != nullptr, PICTURE);
    with(m.detail != nullptr, DETAIL);
    with(m.glow_map != nullptr, GLOW_MAP);
    // Unlit materials get none of the scene's light, shadow or movement bits, and so fall together
    // into fewer programs.
    with(!m.unlit, LIT | (scene & (LEAN | BOUNCE | MOVING | SUN | FILL | LAMPS | SOFT_SHADOWS | HARD_SHADOWS)));
    if (!m.unlit) {
        with(m.normals != nullptr, NORMALS);
        with(m.rough_map != nullptr && !(gl::software() && m.rough > 0.8f), ROUGH_MAP | SHINY);      // cloth hardly shines
        with(m.metal_map != nullptr, METAL_MAP | SHINY);
        with(m.rough < 0.62f || m.metal > 0.02f, SHINY);
        with(m.coat > 0, COAT | SHINY);
        with(m.rim > 0, RIM);
        with(m.skin > 0, SKIN_DEEP);
        with(m.wraps_light, WRAPS_LIGHT);
    }
    with(m.both_sides, BOTH_SIDES);
    const bool maps = f & (PICTURE | GLOW_MAP | NORMALS | ROUGH_MAP | METAL_MAP);
    // The source goes in only when some map is read. Otherwise materials that differ in an unused
    // setting would each get a program.
    if (maps) f |= PICTURES_FROM * uint64_t(m.from);
    if (f & DETAIL) f |= DETAIL_FROM * uint64_t(m.detail_from);
    with((maps && m.from == Material::UV) || (f & DETAIL && m.detail_from == Material::UV), HAS_UV);
    with((maps && m.from == Material::UV2) || (f & DETAIL && m.detail_from == Material::UV2), HAS_UV2);
    with((maps && m.from == Material::OWN_SPACE) || (f & DETAIL && m.detail_from == Material::OWN_SPACE), OWN_SPACE);
    // Tangents follow the texture coordinates, so they help only when the maps are laid by one of
    // the two UV sets. The comparison relies on UV and UV2 standing first in the enum.
    with(f & NORMALS && m.from <= Material::UV2 && part.tangents, HAS_TANGENT);
    with(m.vertex_colors && part.colors, HAS_COLOR | VERTEX_COLORS);
    with(tinted, HAS_COLOR);
    with(m.way == Material::CUT, CUT | (scene & COVERS));
    with(m.way == Material::CUT && m.soft_cut > 0, SOFT_CUT);
    with(m.clings > 0, CLINGS | READS_SCREEN);
    with(m.fogged, scene & FOG);
    // WET survives only if the shader asks for it and the scene has it. draw_mirror clears it in
    // the scene for this reason.
    if (!(scene & WET)) f &= ~WET;
    else if (f & WET && gl::software()) f |= LAMPS | MOVING;           // by day streets are seldom wet, and the evening's program is 3 MB
    return trimmed(f, m);
}

bool render::stands_still(const Material& m) { return !m.shader || custom_of(*m.shader).still_for_sun; }
bool render::moves_points(const Material& m) { return m.shader && !custom_of(*m.shader).vertex.empty(); }
bool render::is_wet_ground(const Material& m) { return m.shader && custom_of(*m.shader).reads & WET; }

namespace { std::unordered_map<Order, std::unique_ptr<Dress>, OrderHash> wardrobe; }

// Lists every program made so far in a form that `prepare` takes back. It gives the shader's text,
// as the pointer in the order means nothing to another run.
std::vector<view::Program> view::programs() {
    std::vector<Program> all;
    for (const auto& [order, dress] : wardrobe) all.push_back({order.features, order.custom ? order.custom->source : ""});
    return all;
}

// Builds a program ahead of its first draw, under the same key that dress_for would use. Without
// an open window nothing is done. The Shader made here may vanish, since the Custom lives on in
// custom_of's map.
void view::prepare(const Program& program) {
    if (!window::open()) return;
    const Order order{program.parts, program.shader.empty() ? nullptr : &custom_of(Shader{"", program.shader})};
    if (std::unique_ptr<Dress>& dress = wardrobe[order]; !dress) dress = tailor(order);
}

// The reference stays good while the wardrobe grows, because each Dress is held by its own pointer
// and isn't moved.
Dress& render::dress_for(const Material& material, uint64_t features) {
    const Order key{features, material.shader ? &custom_of(*material.shader) : nullptr};
    std::unique_ptr<Dress>& dress = wardrobe[key];
    if (!dress) dress = tailor(key);
    return *dress;
}

// True only the first time that this dress is drawn with this pair of form and way.
bool render::first_drawn(Dress& dress, Laid how, uint64_t form) { return dress.drawn.insert({form, how}).second; }

// Only notes the texture. A program gets it at its next put_on that isn't skipped for having the
// same dress and material as before.
void render::share(Shared what, GLenum kind, GLuint texture) { shared_textures[what] = {kind, texture}; }

namespace {
// What the last draws of a pass left behind. Setting the same again costs a driver as much as setting something new.
struct Worn {
    const Dress* dress = nullptr;
    const Material* material = nullptr;
    GLuint textures[32] = {}, samplers[32] = {};
} worn;

// Loading binds what it likes. On this unit nobody misses what was there.
void make_way() {
    // Forgetting all the units makes the next `wear` bind again, whatever the loading has left
    // behind.
    glActiveTexture(GL_TEXTURE0 + 31);
    std::fill(std::begin(worn.textures), std::end(worn.textures), 0);
}

// How pictures on things are read: as blurred as the player's memory is small, and sharp at grazing angles where wanted.
GLuint sampler(bool sharp, bool halved, bool layers) {
    // One sampler for each mix of the three answers, eight at most. They are changed in place when
    // the quality settings change, so ids already bound remain valid.
    static struct { GLuint id = 0; float blur = 0; int sharpness = 1; } samplers[2][2][2];
    auto& s = samplers[sharp][halved][layers];
    const int sharpness = sharp && gl::has_card() ? view::quality.sharpness : 1;      // processors take minutes over it
    // A halved picture counts as one step blurred already. With a blur of 2 it starts at level 1
    // and a whole one at level 2; with 0 both start at 0.
    const float blur = std::max(0.0f, view::quality.blur - (halved ? 1 : 0));
    if (s.id && s.blur == blur && s.sharpness == sharpness) return s.id;
    if (!s.id) glGenSamplers(1, &s.id);
    s.blur = blur, s.sharpness = sharpness;
    glSamplerParameteri(s.id, GL_TEXTURE_MIN_FILTER, halved && layers ? GL_LINEAR_MIPMAP_NEAREST : GL_LINEAR_MIPMAP_LINEAR);
    glSamplerParameterf(s.id, GL_TEXTURE_MIN_LOD, s.blur);
    constexpr GLenum ANISOTROPY = 0x84FE;                      // of an extension that every card has
    if (sharpness > 1) glSamplerParameterf(s.id, ANISOTROPY, float(sharpness));
    return s.id;
}

// Not called "bind": with a Texture among the arguments some libraries would take their own for it.
void wear(int unit, GLenum kind, GLuint id) {
    if (worn.textures[unit & 31] == id) return;
    worn.textures[unit & 31] = id;
    glActiveTexture(GL_TEXTURE0 + GLenum(unit));
    glBindTexture(kind, id);
}

void wear(int unit, const Texture& texture, bool sharp) {
    // Fitting comes before the id is asked for, and make_way before the fitting, since that may
    // bind.
    if (gl::tiles(texture) && !gl::fits_memory(texture)) make_way(), gl::fit_memory(texture);
    wear(unit, gl::kind_of(texture), gl::id_of(texture));
    // Sampler 0 means none: the texture's own filter and wrap settings then hold.
    const GLuint how = gl::tiles(texture) ? sampler(sharp, gl::is_halved(texture), gl::kind_of(texture) == GL_TEXTURE_2D_ARRAY) : 0;
    if (worn.samplers[unit & 31] != how) glBindSampler(GLuint(unit), worn.samplers[unit & 31] = how);
}

void give(const Dress::InputPlace& to, const Material::Value& value) {
    // Whole numbers and yes or no are kept as floats as well, so the declared type decides which
    // call GL is given.
    if (const auto* n = std::get_if<float>(&value)) {
        if (to.input->type == "int" || to.input->type == "bool") glUniform1i(to.place, int(*n));
        else glUniform1f(to.place, *n);
    } else if (const auto* v2 = std::get_if<Vec2>(&value)) glUniform2f(to.place, v2->x, v2->y);
    else if (const auto* v3 = std::get_if<Vec3>(&value)) glUniform3f(to.place, v3->x, v3->y, v3->z);
    else if (const auto* v4 = std::get_if<Vec4>(&value)) glUniform4f(to.place, v4->x, v4->y, v4->z, v4->w);
    else if (const auto* color = std::get_if<Color>(&value)) {
        const Vec3 light = light_of(*color);
        if (to.input->type == "vec3") glUniform3f(to.place, light.x, light.y, light.z);
        else glUniform4f(to.place, light.x, light.y, light.z, color->a);
    } else if (const auto* matrix = std::get_if<std::array<float, 16>>(&value)) glUniformMatrix4fv(to.place, 1, GL_FALSE, matrix->data());
    else if (const auto* map = std::get_if<Material::Map>(&value); map && to.unit >= 0) {
        const GLenum kind = to.input->type == "sampler2DArray" ? GL_TEXTURE_2D_ARRAY : to.input->type == "sampler3D" ? GL_TEXTURE_3D : GL_TEXTURE_2D;
        // GL wants the bound texture to be of the sampler's kind. A missing picture or one of
        // another kind is replaced by a white one that fits.
        const bool fits = *map && gl::kind_of(**map) == kind;
        wear(to.unit, fits ? **map : gl::white(kind), true);
    }
}
}

const gl::Program& render::scene_pass(const char* name) {
    static std::map<std::string, Dress, std::less<>> dresses;
    Dress& dress = dresses[name];
    if (!dress.program) {
        const std::string head = switches_for(SUN | LAMPS | HARD_SHADOWS, nullptr) + text_of("common.glsl");
        std::string light = text_of("light.glsl");
        dress.program = gl::Program(name, gl::SCREEN, head + "vec2 here;\n" + light + text_of(std::string(name) + ".frag"));
        find_places(dress);
    }
    // Undressing first makes put_on go all the way, so a pass drawn twice in a row still gets the
    // latest shared textures and frame numbers.
    undress();
    put_on(dress, Material());
    return dress.program;
}

void render::undress() {
    // A sampler object left on a unit would override the settings of whatever texture others bind
    // there next.
    for (GLuint unit = 0; unit < 32; ++unit)
        if (worn.samplers[unit]) glBindSampler(unit, 0);
    worn = {};
    gl::white();                                       // made at the latest here: making it binds what it likes
}

void render::put_on(Dress& dress, const Material& m) {
    if (worn.dress && !worn.dress->program.in_use()) undress();          // somebody else has drawn since
    // Materials are told apart by address. One that is changed between two draws in a row with the
    // same dress shows its old values until something else is put on or undress is called.
    if (worn.dress == &dress && worn.material == &m) return;
    if (!dress.measured) find_places(dress);
    if (worn.dress != &dress) dress.program.use();
    // Each dress gets the frame's numbers once for each `tell`. With 6 noted and the count at 7 it
    // uploads and notes 7; the next time both are 7 and it is skipped.
    if (std::exchange(dress.told, told.count) != told.count) {
        if (dress.frame >= 0) glUniform4fv(dress.frame, 20, told.numbers.data());
        if (dress.frame_pairs >= 0) glUniform4uiv(dress.frame_pairs, 6, told.pairs.data());
    }
    worn.dress = &dress;
    worn.material = &m;
    for (const auto& [what, unit] : dress.shared) {
        wear(unit, shared_textures[what].kind, shared_textures[what].id);
        // A material may have left its sampler on this unit, and the scene's textures are to be
        // read with their own settings.
        if (worn.samplers[unit & 31]) glBindSampler(GLuint(unit), worn.samplers[unit & 31] = 0);
    }

    const Material::Map* maps[] = {&m.picture, &m.normals, &m.rough_map, &m.metal_map, &m.glow_map, &m.detail};
    for (int k = 0; k < 6; ++k)
        if (dress.maps[k] >= 0) wear(dress.maps[k], *maps[k] ? **maps[k] : gl::white(), m.sharp);

    if (dress.numbers >= 0) {
        const Vec3 color = light_of(m.color), glow = light_of(m.glow, m.glow_energy);
        const float numbers[9][4] = {{color.x, color.y, color.z, m.color.a}, {glow.x, glow.y, glow.z, m.way >= Material::BLEND ? 1.0f : 0.0f},
                                     {m.rough, m.metal, m.shine, m.bumps}, {m.coat, m.coat_rough, m.rim, m.rim_tint},
                                     {m.skin, m.cut_at, m.soft_cut, m.clings}, {m.uv_scale.x, m.uv_scale.y, m.uv_scale.z, 0},
                                     {m.uv_shift.x, m.uv_shift.y, m.uv_shift.z, 0}, {m.detail_scale.x, m.detail_scale.y, m.detail_scale.z, 0}};
        glUniform4fv(dress.numbers, 9, numbers[0]);
    }
    // The material's own value comes first, then the one in `everywhere`, and last the default
    // written in the shader.
    for (const auto& to : dress.inputs) {
        const auto own = m.values.find(to.input->name);
        if (own != m.values.end()) give(to, own->second);
        else if (const auto common = everywhere.find(to.input->name); common != everywhere.end()) give(to, common->second);
        else {
            if (!to.input->path.empty()) {
                make_way();
                // Emptying the path in the same step means that the picture is loaded once only,
                // even if nothing came of it.
                to.input->otherwise = load_texture(std::exchange(to.input->path, ""));
            }
            give(to, to.input->otherwise);
        }
    }
}

const gl::Program& render::program_of(const Dress& dress) { return dress.program; }
