#pragma once
#include "platform/gl.h"
#include "platform/light.h"
#include "platform/mesh.h"
#include "platform/visual.h"

#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class Camera;
class Skeleton;

// What the renderer's files share. Nobody else needs this header; render.cpp is the place to start reading.
namespace render {
using gl::operator*;

extern std::map<std::string, Material::Value, std::less<>> everywhere;       // shader inputs that all materials see
extern uint64_t scene_features;                  // those that the last picture needed, from MOVING to SOFT_SHADOWS
extern float game_time;                          // s, for what sways and blinks

// ---- render_mesh.cpp: triangles on the graphics card

// A Surface, or half of one: triangles whose layer (the custom vector's x) is below 16, and the others. Those are
// windows, which cost far more to draw than the walls around them.
struct Part {
    int surface = 0;
    bool windows = false;
    struct Level { int first, count; };          // in `indices`; finest first
    std::vector<Level> levels;
    std::shared_ptr<struct Buffers> buffers;     // the halves share them
    GLenum index_kind = GL_UNSIGNED_SHORT;
    int index_size = 2;
    bool uv = false, uv2 = false, colors = false, custom = false, tangents = false, bones = false;
};
const std::vector<Part>& on_card(const Mesh& mesh);                          // uploaded when first asked for
void read_from(const Part& part);                // in the next draws
void forget_looks(Mesh& mesh);                   // the card has them; points and triangles stay if it has a memory of its own
const std::vector<Box>& pieces_of(const Mesh& mesh);                         // boxes around its triangles, cell by cell
const Mesh& as_one(const Mesh& mesh, uint64_t which);                        // those surfaces, a bit for each, as one: enough for a shadow

// ---- render_programs.cpp: a program for each kind of material, made when first needed

enum Feature : uint64_t {
    LIT = 1, SHINY = 1 << 1, COAT = 1 << 2, RIM = 1 << 3, SKIN_DEEP = 1 << 4, WRAPS_LIGHT = 1 << 5, BOTH_SIDES = 1 << 6,
    PICTURE = 1 << 7, NORMALS = 1 << 8, ROUGH_MAP = 1 << 9, METAL_MAP = 1 << 10, GLOW_MAP = 1 << 11, DETAIL = 1 << 12,
    HAS_UV = 1 << 13, HAS_UV2 = 1 << 14, HAS_COLOR = 1 << 15, VERTEX_COLORS = 1 << 16, HAS_CUSTOM = 1 << 17, HAS_TANGENT = 1 << 18,
    OWN_SPACE = 1 << 19, SKIN = 1 << 20, CUT = 1 << 21, SOFT_CUT = 1 << 22, FADES = 1 << 23, ONLY_OPAQUE = 1 << 24,
    CLINGS = 1 << 25, READS_SCREEN = 1 << 26, MOVING = 1 << 27, SUN = 1 << 28, FILL = 1 << 29, LAMPS = 1 << 30,
    FOG = 1ull << 31, SHADOW_PASS = 1ull << 32, SOFT_SHADOWS = 1ull << 33, HARD_SHADOWS = 1ull << 34,
    PICTURES_FROM = 1ull << 36, DETAIL_FROM = 1ull << 38,                    // two bits each
    SKY = 1ull << 40, PANORAMA = 1ull << 41,     // the sky itself, seen and taken all round
    LETS_LIGHT_THROUGH = 1ull << 42, WET = 1ull << 43, WINDOWS = 1ull << 44, BOUNCE = 1ull << 45,
    LEAN = 1ull << 46,                           // without a card every picture that is read counts
    COVERS = 1ull << 47,                         // what is cut out covers part of a pixel, by several samples
};

// What a material asks for beyond its numbers; `scene` holds those from MOVING to SOFT_SHADOWS that the picture needs.
uint64_t features_of(const Material& material, const Part& part, bool tinted, uint64_t scene);

struct Dress;                                    // a program and what it wants to be given
Dress& dress_for(const Material& material, uint64_t features);
enum Laid : unsigned { WHOLE = 1, DEPTH_ALONE = 2, MIXED = 4, ADDED = 8 };      // how a draw meets the picture
bool first_drawn(Dress& dress, Laid how, uint64_t form = 0);                 // true once for each; form: of what it reads
void put_on(Dress& dress, const Material& material);                         // makes it current, with the material's numbers and maps
const gl::Program& scene_pass(const char* name); // shaders/frame/NAME.frag over a whole picture, with all that lights the scene
void undress();                                  // before a pass: whatever was bound or set since the last one is forgotten
const gl::Program& program_of(const Dress& dress);
constexpr uint64_t FLAT = 1ull << 60;            // alone: for what a control drew (control_paint.cpp)
extern bool flat_reads_depth;                    // a control wants the scene's depth from now on

// Textures of the scene that programs name: shadows, standing, heaven, cells, lights, bones, screen_copy, depth_copy.
enum Shared { SHADOWS, STANDING, HEAVEN, CELLS, LIGHTS, BONES, SCREEN_COPY, DEPTH_COPY, MIRROR_IMAGE, STREAKS, AROUND, SHARED };
void share(Shared what, GLenum kind, GLuint texture);

// ---- render_view.cpp: from where a picture is taken, and what its programs know of the scene

struct View {
    gl::Matrix matrix;                           // from the world to the picture
    Vec3 eye;
    float pixels_a_metre = 1;                    // on things one metre away; flat views: everywhere
    bool flat = false;
    Vec3 right{1, 0, 0}, up{0, 1, 0};            // of the picture, in the world
    Vec4 sides[6];                               // planes: their inner side is positive
    void set(const gl::Matrix& to_picture, Vec3 from, float pixels_a_metre, bool flat);
    bool meets(Vec3 middle, float radius) const { return meets(middle, middle, radius); }
    bool meets(Vec3 from, Vec3 to, float radius) const;                    // a ball anywhere on this way
    bool meets(Vec3 middle, const Vec3 (&half)[3], float more) const;      // a box with these three halves of its sides
};

struct Frame {                                   // as `Frame` in shaders/frame/common.glsl
    gl::Matrix to_picture{}, to_near_shadow{}, to_far_shadow{};
    Vec3 eye;        float time = 0;
    Vec3 sun_way;    float sun_shine = 0;
    Vec3 sun_light;  float shadow_texel = 0;
    Vec3 fill_way;   float mirrored = 0;
    Vec3 fill_light; float fog = 0;
    Vec3 fog_color;  float lamps = 0;
    Vec4 around[6], volume_at, volume_size, grid, picture, depths, horizon[5];
};
void tell(const Frame& frame);                   // to every program
struct Told {                                    // the last one, as programs of drivers without a card get it
    std::array<float, 80> numbers;
    std::array<uint32_t, 24> pairs;
    unsigned count = 0;
};
extern Told told;
Vec3 light_of(Color color, float energy = 1);    // a colour as on a screen to an amount of light

// ---- render.cpp

GLuint drawn_into();                             // the framebuffer of the scene

// ---- render_visuals.cpp: who is where

struct Copy {
    Vec4 x, y, z;                                // rows of its place in the world
    Color tint;                                  // as light
    float first_bone = 0;
};

struct Seen {                                    // what the renderer knows of a visual
    Visual* visual;
    bool shown = false;                          // this frame
    float alpha = 1;                             // of its fading by distance
    Vec3 middle;                                 // of all its copies
    float radius = 0;
    const Mesh* mesh = nullptr;
    uint32_t stamp = 0;
    int rested = 0;                              // looks since it last moved
    float beyond = 0;                            // m that the eye must go at least until its distance shows it
    unsigned changes = 0;                        // of its copies and places
    std::vector<Transform> copies;               // as they were when `placed` was worked out
    std::vector<Color> tints;
    std::vector<Copy> placed;
    int first_bone = -1;                         // in the list of all bones, when it has a skeleton
};
void pose_bodies(const View& view);              // those one sees, or whose shadows; all others wait
const std::vector<Seen>& look_at_visuals(Vec3 eye, float far);               // once a frame
void send_bones();                               // of all that are shown, to the card

// ---- render_hidden.cpp: what `view::blinds` hide

void look_round(const View& view);               // once a frame, before the others
bool is_hidden(Vec3 middle, float radius);
bool is_hidden(const Mesh& mesh, const Copy& place);

// ---- render_batches.cpp: what is seen from somewhere, gathered into few draws

struct Batch {
    struct Kind {
        const Mesh* mesh;
        const Material* material;
        int part, level;                         // of the mesh on the card
        bool moves;                              // its bones do
        bool tinted, fades, by_first, by_second; // by: which suns light it
        bool operator==(const Kind&) const = default;
    };
    struct Hash { size_t operator()(const Kind& kind) const; };
    Kind kind;
    int shader = 0, material = 0;                // their numbers among all that were drawn: unlike addresses, the same in each run
    float away = 0;                              // of the nearest copy, m
    std::vector<Copy> copies;
    size_t at = 0;                               // its first copy in the card's list
};

struct InUse {                                   // which forms of a mesh are in a picture
    std::array<int, 8> copies{}, triangles{}, drawn_as{0, 1, 2, 3, 4, 5, 6, 7};
    int parts = 0;
};

// What one picture of the scene consists of.
struct Gathered {
    std::vector<Batch*> solid;                   // near first
    std::vector<Batch*> clear;                   // by priority, then far first
    std::unordered_map<Batch::Kind, Batch, Batch::Hash> kept;     // from frame to frame, for their memory
    std::deque<Batch> kept_clear;
    std::unordered_map<const Mesh*, InUse> in_use;
};
enum Purpose { TO_SEE, TO_MIRROR, TO_SHADE_MOVING, TO_SHADE_STILL, TO_SHADE_FAR };      // the last: all that stands, and plants that sway
constexpr bool to_shade(Purpose purpose) { return purpose >= TO_SHADE_MOVING; }
bool is_still(const Seen& seen);                 // it has stood there for a while
struct Share { size_t which = 0, of = 1; };      // of all meshes, to spread work over several frames
void gather(Gathered& into, const std::vector<Seen>& all, const View& view, Purpose purpose, Share share = {});
void send_copies(const std::vector<Gathered*>& passes);                      // to the card, for all passes at once

// `scene` holds the features, from MOVING to SOFT_SHADOWS, that this picture needs.
void draw_solid(const Gathered& what, uint64_t scene, Purpose purpose);
void prepare_for(uint64_t other_scene);          // programs made from now on are also made for that one
void draw_clear(const Gathered& what, uint64_t scene);
bool reads_screen(const Gathered& what);
bool is_wet_ground(const Material& material);    // reads the mirror image, and is not in it
bool stands_still(const Material& material);     // as the sun sees it: its shader moves none of its points
bool moves_points(const Material& material);     // even if only for the eye

// ---- render_lights.cpp

struct Suns { const Light *first = nullptr, *second = nullptr; };
Suns suns();                                     // those that shine
void pour_standing_lights();                     // into the volume, when they have changed
void lay_out_moving_lights(Vec3 eye);            // into the grid
void tell_lights(Frame& frame);                  // volume and grid

// ---- render_shadows.cpp

// Works out what must be drawn, so that its copies go to the card with all others; then draws it.
std::vector<Gathered*> plan_shadows(const std::vector<Seen>& all, const View& view, const Light* sun);
void draw_shadows(Frame& frame);             // and tells the frame where they lie

// ---- render_mirror.cpp: what lies above a wet street, upside down

bool streets_mirror();                           // wet, and the player wants it
Gathered* plan_mirror(const std::vector<Seen>& all, const View& view);       // null: none in this picture
void draw_mirror(Frame frame, uint64_t scene);

// ---- render_sky.cpp

void take_in_sky(Frame& frame);                  // the panorama that smooth things mirror, and its horizon
void draw_sky(const Frame& frame);

// ---- render_depth.cpp: from a copy of the scene with its depths

bool wants_depth();
void shade_corners(const gl::Target& copy, GLuint into, const View& view, const gl::Matrix& projection, const Frame& frame);
void lay_haze(const gl::Target& copy, GLuint into, const Frame& frame);

// ---- render_post.cpp

const gl::Program& screen_pass(const char* name, std::string_view switches = "");     // shaders/frame/NAME.frag over a whole picture
void finish(const gl::Target& scene, GLuint depth, const View& view, const gl::Target& to);      // bloom, film, edges

// ---- render_steady.cpp: smooth edges out of many pictures

bool steadies(const View& view);                 // the player wants it; `depth` must be readable then
gl::Matrix beside(const View& view, float width, float height);              // its matrix, moved by part of a pixel
const gl::Target& join_pictures(const gl::Target& now, GLuint depth, const View& view);
}
