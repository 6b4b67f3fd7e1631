// Small scenes, drawn without a display: what a player would see at a few places, and what it cost.
#include "platform/camera.h"
#include "platform/counters.h"
#include "platform/light.h"
#include "platform/main.h"
#include "platform/packed_picture.h"
#include "platform/render.h"
#include "platform/scene.h"
#include "platform/skeleton.h"
#include "platform/task.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace {

// The film is 120 pixels high and the camera shows 4 m, so 120 / 4 = 30. Changing `--size` in
// `show_all` or `flat_height` in `Album` means changing this and the middle used in `at`.
constexpr float METRE = 30;                                        // pixels; the camera looks along -z at 5.3 x 4 m, without perspective

// `build` and `right` are plain function pointers and can capture nothing, so what one leaves for
// the other goes through these globals.
Image seen;
size_t programs_before = 0;
std::shared_ptr<Mesh> only_drawn;
std::shared_ptr<Texture> worn;
bool was_halved = false;
// Metres from the middle of the picture, with y upwards, while rows of the image count downwards:
// `at(1, 1)` reads pixel (110, 30). Points beyond about 2.6 m sideways or 1.9 m up or down would
// fall outside the image.
Color at(float x, float y) { return seen.at(int(80 + x * METRE), int(60 - y * METRE)); }
// The channel that is furthest off decides, and alpha is not compared. 0.03 is a little under 8
// steps of 255.
bool near(Color a, Color b) { return std::max({std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b)}) < 0.03f; }
float bright(Color c) { return (c.r + c.g + c.b) / 3; }

using Tune = std::function<void(Material&)>;

// Unlit unless told otherwise, so that a colour can be compared directly with what was put in.
// `tune` comes last and may therefore undo any of it, as `lit` does.
std::shared_ptr<Material> paint(Color color, Tune tune = {}) {
    auto material = std::make_shared<Material>();
    material->color = color;
    material->unlit = true;
    if (tune) tune(*material);
    return material;
}

Visual* put(Node* scene, std::shared_ptr<Mesh> mesh, Vec3 place, std::shared_ptr<Material> material) {
    auto* visual = scene->add<Visual>();
    visual->mesh = std::move(mesh);
    visual->position = place;
    visual->material = std::move(material);
    return visual;
}

Light* shine(Node* scene, Light::Kind kind, Vec3 place, float energy) {
    auto* light = scene->add<Light>();
    light->kind = kind;
    light->position = place;
    light->energy = energy;
    return light;
}

void lit(Material& m) { m.unlit = false; }
const Color RED{1, 0, 0}, GREEN{0, 1, 0}, BLUE{0, 0, 1}, GREY{0.5f, 0.5f, 0.5f};

// Larger than the 5.3 x 4 m in view, so no background shows around it.
std::shared_ptr<Mesh> wall() { return Mesh::quad({6, 5}); }

// The right half keeps its green and loses only its alpha. On a quad 1 m wide around x = 2, the
// point 1.75 is therefore green and 2.25 shows what lies behind.
Image half_clear() {
    Image image(8, 8, {0, 1, 0, 1});
    image.fill({{4, 0}, {4, 8}}, {0, 1, 0, 0});
    return image;
}

// `frames` is how long the scene runs before its picture is taken. A case that changes something
// with `after` needs enough of them for the delay to run out first.
struct Case {
    const char* what;
    void (*build)(Node* scene);
    bool (*right)();
    int frames = 3;
};

// The cases run one after another in one process. `leaf_through` resets the edges and the air
// before each; any other setting stays for the cases that follow unless the case puts it back
// itself, as those with `trims` and `blur` do.
const Case CASES[] = {
    {"colours come out as they were put in", [](Node* s) { put(s, wall(), {}, paint({0.5f, 0.25f, 0.75f})); },
     [] { return near(at(0, 0), {0.5f, 0.25f, 0.75f}); }},

    {"the nearer thing covers the farther one, whatever came first",
     [](Node* s) { put(s, Mesh::quad({1, 1}), {0, 0, 1}, paint(RED)), put(s, wall(), {}, paint(GREEN)); },
     [] { return near(at(0, 0), RED) && near(at(1, 1), GREEN); }},

    {"half clear, added, cut out",
     [](Node* s) {
         put(s, wall(), {}, paint(BLUE));
         // The mix is made in linear light: half of red and half of blue are 0.5 each there, which
         // is 0.735 in sRGB. Mixing the stored values would give 0.5.
         put(s, Mesh::quad({1, 1}), {-2, 0, 1}, paint({1, 0, 0, 0.5f}, [](Material& m) { m.way = Material::BLEND; }));
         put(s, Mesh::quad({1, 1}), {0, 0, 1}, paint(RED, [](Material& m) { m.way = Material::ADD; }));
         put(s, Mesh::quad({1, 1}), {2, 0, 1}, paint({}, [](Material& m) { m.way = Material::CUT, m.picture = texture(half_clear()); }));
     },
     [] { return near(at(-2, 0), {0.735f, 0, 0.735f}) && near(at(0, 0), {1, 0, 1}) && near(at(1.75f, 0), GREEN) && near(at(2.25f, 0), BLUE); }},

    {"see-through things by priority, then the far one first",
     [](Node* s) {
         const auto film = [](Color c, int priority) { return paint(c, [=](Material& m) { m.way = Material::BLEND, m.priority = priority; }); };
         // Red is nearer but put first, so drawing in the order of arrival would leave green on
         // top. With equal priority the far one has to come first.
         put(s, Mesh::quad({1, 1}), {-1, 0, 2}, film(RED, 0)), put(s, Mesh::quad({1, 1}), {-1, 0, 1}, film(GREEN, 0));
         // Here the higher priority beats the distance: green is farther away but drawn last, and
         // without the depth test red cannot hide it.
         put(s, Mesh::quad({1, 1}), {1, 0, 2}, film(RED, 0)), put(s, Mesh::quad({1, 1}), {1, 0, 1}, film(GREEN, 1))->material->tests_depth = false;
     },
     [] { return near(at(-1, 0), RED) && near(at(1, 0), GREEN); }},

    {"a solid thing that goes shows what is behind it, not its own inside",
     [](Node* s) { put(s, wall(), {}, paint(BLUE)), put(s, Mesh::box({1, 1, 1}), {0, 0, 2}, paint(RED))->opacity = 0.5f; },
     [] { return near(at(0, 0), {0.735f, 0, 0.735f}); }},

    {"a mark clings to the wall behind it and not to thin air",
     [](Node* s) {
         put(s, Mesh::quad({2, 5}), {-1.5f, 0, 0}, paint(BLUE));
         // The mark reaches from -2.5 to 2.5 m, the blue strip behind it only from -2.5 to -0.5.
         // At 1.5 there is nothing within its 0.2 to cling to, so the background stays.
         put(s, Mesh::quad({5, 1}), {0, 0, 0.02f}, paint(RED, [](Material& m) { m.way = Material::BLEND, m.clings = 0.2f; }));
     },
     [] { return near(at(-1.5f, 0), RED) && near(at(1.5f, 0), {0, 0, 0}); }},

    {"a shader reads the scene behind it",
     [](Node* s) {
         put(s, wall(), {}, paint(BLUE));
         put(s, Mesh::quad({1, 1}), {0, 0, 1}, paint({}, [](Material& m) {
                 m.way = Material::BLEND;
                 // Blue (0, 0, 1) read from behind becomes (1, 0, 0) by `.bgr`, and `more` adds
                 // green: (1, 1, 0). The material sets no `more`, so this also shows that the
                 // default in the shader's text counts.
                 m.shader = std::make_shared<Shader>(Shader{"swap", "uniform vec3 more = vec3(0.0, 1.0, 0.0); void surface(inout Surface s) { s.color = screen(here).bgr + more; }"});
             }));
     },
     [] { return near(at(0, 0), {1, 1, 0}) && near(at(1, 0), BLUE); }},

    {"a shader moves points, by a value of everybody's",
     [](Node* s) {
         // The shader finds this by the name of its uniform; the material itself sets nothing. The
         // quad then covers 1 to 2 m and leaves the middle empty.
         Material::everywhere("test_shift", 1.5f);
         put(s, Mesh::quad({1, 1}), {}, paint(RED, [](Material& m) {
                 m.shader = std::make_shared<Shader>(Shader{"shift", "uniform float test_shift; void vertex(inout Vertex v) { v.at.x += test_shift; }"});
             }));
     },
     [] { return near(at(1.5f, 0), RED) && near(at(0, 0), {0, 0, 0}); }},

    {"the sun lights what faces it, and a box shades the wall behind",
     [](Node* s) {
         put(s, wall(), {}, paint(GREY, lit)), put(s, Mesh::box({1, 1, 0.2f}), {0, 0, 1}, paint(GREY, lit));
         // The light goes as far to the right as it goes back. From the box 1 m before the wall,
         // the shadow thus lands 1 m to the right, around (1, 0), where the box does not cover it
         // from the camera.
         Light* sun = shine(s, Light::SUN, {}, 1);
         sun->shadow = true;
         sun->look_at({1, 0, -1});                               // from the front, to the right
     },
     [] { return bright(at(0, 0)) > 0.3f && bright(at(1, 0)) < 0.1f && bright(at(-1.2f, 0)) > 0.3f; }},

    {"a second sun lights its own layer alone",
     [](Node* s) {
         put(s, Mesh::quad({1, 1}), {-1, 0, 0}, paint(GREY, lit)), put(s, Mesh::quad({1, 1}), {1, 0, 0}, paint(GREY, lit))->layers = 1 | 1024;
         // The first sun has no energy, so whatever light arrives is the second one's. Its layer
         // 1024 is shared only by the quad on the right.
         shine(s, Light::SUN, {}, 0), shine(s, Light::SUN, {}, 1)->layers = 1024;
     },
     [] { return bright(at(-1, 0)) < 0.02f && bright(at(1, 0)) > 0.3f; }},

    {"a lamp that stands is lit when the lamps are, and dark once it is broken",
     [](Node* s) {
         view::air.lamps = 1;
         put(s, wall(), {}, paint(GREY, lit));
         for (const float x : {-1.5f, 1.5f}) {
             Light* lamp = shine(s, Light::POINT, {x, 0, 0.5f}, 4);
             // The lamps are 3 m apart and reach 2 m, so the left one cannot brighten the spot of
             // the right one and hide that it went out.
             lamp->stands = true, lamp->range = 2;
             if (x > 0) s->after(0.05f, [lamp] { lamp->visible = false; });
         }
     },
     [] { return bright(at(-1.5f, 0)) > 0.3f && bright(at(1.5f, 0)) < 0.1f; }, 20},

    {"a lamp that moves lights what is near",
     [](Node* s) {
         view::air.lamps = 1;
         put(s, wall(), {}, paint(GREY, lit));
         // The dark spot at 1.8 is about 3.4 m from the lamp, well beyond its 2.5 m.
         shine(s, Light::POINT, {-1.5f, 0, 1}, 4)->range = 2.5f;
     },
     [] { return bright(at(-1.5f, 0)) > 0.25f && bright(at(1.8f, 0)) < 0.1f; }},

    {"a bone carries its part of the body along",
     [](Node* s) {
         auto* skeleton = s->add<Skeleton>();
         skeleton->bones = std::make_shared<std::vector<Bone>>(std::vector<Bone>{{"root", -1, {}}, {"hand", 0, {}}});
         Surface part = Mesh::quad({1, 1})->surfaces()[0];
         // One entry for each of the quad's four corners: slot 1 of the skin, the hand, with full
         // weight. The whole quad therefore follows that bone, and nothing of it stays in the
         // middle when the hand moves by 1.5 m.
         part.bones.assign(4, {1, 0, 0, 0}), part.weights.assign(4, {1, 0, 0, 0});
         auto mesh = std::make_shared<Mesh>(std::vector<Surface>{part});
         mesh->skin = std::make_shared<Skin>(Skin{{0, 1}, {{}, {}}});
         put(skeleton, mesh, {}, paint(RED))->skeleton = skeleton;
         skeleton->set_pose(1, {{1.5f, 0, 0}, {}, {1, 1, 1}});
     },
     [] { return near(at(1.5f, 0), RED) && near(at(0, 0), {0, 0, 0}); }},

    {"things with one side and with both, plain or with a picture, look alike through a single program",
     [](Node* s) {
         view::trims = {true, true, true};
         // Counted before anything of this scene is drawn, so that the difference in the end is
         // what these four quads needed.
         programs_before = view::programs().size();
         shine(s, Light::SUN, {}, 1);
         for (const float x : {-2.0f, -0.7f, 0.7f, 2.0f}) {
             const auto look = paint(GREY, lit);
             // From left to right: one side seen from the front, both from the front, both from
             // behind, one from behind. The last must not show.
             look->both_sides = std::abs(x) < 1;
             put(s, Mesh::quad({1, 1}), {x, 0, 0}, look)->rotation.y = x > 0 ? PI : 0;
         }
     },
     [] {
         // Put back before the result is worked out, so the next case starts with the usual trims
         // whether this one holds or not.
         view::trims = {};
         const Color front = at(-2, 0);
         return bright(front) > 0.3f && near(at(-0.7f, 0), front) && near(at(0.7f, 0), front) && bright(at(2, 0)) < 0.02f &&
                view::programs().size() == programs_before + 2;      // the second is for the evening
     }},

    {"fifty equal things are one draw in any colour, another finish costs its own",
     [](Node* s) {
         const auto mesh = Mesh::quad({0.1f, 0.1f});
         const auto red = paint(RED);
         // With the two below that makes 52 visuals of two triangles each, 104 in all. Blue joins
         // the draw of the red ones although its material is another object; only the different
         // `rough` splits off a second draw.
         for (int k = 0; k < 50; ++k) put(s, mesh, {k * 0.05f - 1.2f, 0, 0}, red);
         put(s, mesh, {0, 0.5f, 0}, paint(BLUE));
         const auto shiny = std::make_shared<Material>(*red);
         shiny->rough = 0.2f;
         put(s, mesh, {0, 1, 0}, shiny);
     },
     [] { return counters().draws == 2 && counters().triangles == 104 && counters().visuals == 52; }},
    {"panes that fire has taken out of their frames cost nothing",
     [](Node* s) {
         put(s, wall(), {}, paint(RED));
         // It would be invisible even if it were drawn, so the colour alone proves little: the
         // count of one draw, the wall's, shows that it was left out.
         put(s, wall(), {0, 0, 0.5f}, paint({1, 1, 1, 0}, [](Material& m) { m.way = Material::CUT, m.unlit = false; }));
     },
     [] { return near(at(0, 0), RED) && counters().draws == 1; }},

    {"copies: shown ones, tinted; one shrunk to nothing",
     [](Node* s) {
         Visual* three = put(s, Mesh::quad({0.5f, 0.5f}), {}, paint({}));
         for (const float x : {-1.0f, 0.0f, 1.0f, 2.0f}) three->copies.push_back({{}, {x, 0, 0}});
         three->tints = {RED, GREEN, BLUE, RED};
         // The fourth copy has a place and a tint but lies past this count, so nothing may appear
         // at x = 2.
         three->shown_copies = 3;
         s->after(0.02f, [three] { three->copies[1].basis = {{0.0001f, 0, 0}, {0, 0.0001f, 0}, {0, 0, 0.0001f}}; });
     },
     [] { return near(at(-1, 0), RED) && near(at(0, 0), {0, 0, 0}) && near(at(1, 0), BLUE) && near(at(2, 0), {0, 0, 0}); }, 6},

    {"what is only drawn needs no lists beside what the card has, and still throws the shadow of all its surfaces",
     [](Node* s) {
         std::vector<Surface> halves(2);
         // Lower and upper half of a box 1 m high. Their shadows fall side by side on the wall,
         // and `right` looks at 0.3 above and below the middle to find one of each.
         for (const int k : {0, 1}) join(halves[size_t(k)], Mesh::box({1, 0.5f, 0.2f})->surfaces()[0], {{}, {0, k ? 0.25f : -0.25f, 0}});
         only_drawn = std::make_shared<Mesh>(std::move(halves));
         put(s, wall(), {}, paint(GREY, lit));
         put(s, only_drawn, {0, 0, 1}, paint(GREY, lit));
         Light* sun = shine(s, Light::SUN, {}, 1);
         sun->shadow = true;
         sun->look_at({1, 0, -1});
         // `only_drawn` keeps the mesh alive beyond this function, so that `right` can see which
         // lists are left.
         render::forget_looks(*only_drawn);
     },
     [] {
         const Surface& left = only_drawn->surfaces()[0];
         // The capacity is asked, not the size, as the memory must be given back too. The points
         // have to be gone without a card and still there with one.
         return left.normals.capacity() == 0 && left.points.empty() != gl::has_card() && bright(at(-1, 0)) > 0.3f && bright(at(0, 0)) > 0.3f &&
                bright(at(1, 0.3f)) < 0.1f && bright(at(1, -0.3f)) < 0.1f;
     }},

    {"a picture on things goes without the step that blur hides, and gets it back",
     [](Node* s) {
         view::quality.blur = 1.5f;
         // The picture handed over is red, the one fetched later green. Green in the end thus
         // proves that it was fetched again; where it was not halved, nothing is fetched and it
         // stays red.
         worn = texture_on_things(Image(256, 256, RED), COLORS, [] { return Image(256, 256, GREEN); });
         const auto look = paint({});
         look->picture = worn;
         put(s, Mesh::quad({1, 1}), {}, look);
         // Asked here, as the halving is undone before `right` runs. `size` must go on telling the
         // full 256.
         was_halved = gl::is_halved(*worn) && worn->size.x == 256;
         s->after(0.02f, [] { view::quality.blur = 0; });
     },
     [] { return was_halved == gl::software() && !gl::is_halved(*worn) && near(at(0, 0), gl::software() ? GREEN : RED); }, 6},

    {"small in the picture, a thing takes its plainer form; out of its range it is gone",
     [](Node* s) {
         Surface ball = Mesh::ball(1)->surfaces()[0];
         // The plainer form is another list of indices into the same points: 60 of them make the
         // 20 triangles that are counted.
         ball.coarser = {{ball.indices.begin(), ball.indices.begin() + 60}};
         const auto mesh = std::make_shared<Mesh>(std::vector<Surface>{ball});
         put(s, mesh, {-1, 0, 0}, paint(RED))->scale = {0.1f, 0.1f, 0.1f};
         put(s, mesh, {1, 0, 0}, paint(RED))->to = 5;                // the camera is 10 m away
     },
     [] { return counters().triangles == 20 && counters().draws == 1; }},

    {"the forms for far away come in the very picture in which the eye gets there",
     [](Node* s) {
         for (int k = 0; k < 16; ++k) put(s, Mesh::quad({0.1f, 0.1f}), {float(k) * 0.2f - 1.5f, 0, 0}, paint(RED))->from = 20;
         auto* eye = s->add<Camera>();
         eye->position = {0, 0, 10};
         eye->flat_height = 4;
         eye->far = 50;
         eye->look_through();
         // The jump comes shortly before the picture is taken. With more frames after it, forms
         // that arrive late would catch up and the case would pass all the same, so change this
         // and the 17 frames together.
         s->after(0.255f, [eye] { eye->position.z = 21; });
     },
     [] { return counters().visuals == 16; }, 17},

    {"a plainer form may do without a whole surface: one triangle stands for it in the file",
     [](Node* s) {
         Surface ball = Mesh::ball(1)->surfaces()[0], trim = Mesh::box({2, 2, 2})->surfaces()[0];
         ball.coarser = {{ball.indices.begin(), ball.indices.begin() + 60}};
         // A single triangle means that the surface is left out at this distance, hence 20
         // triangles in the end and not 21.
         trim.coarser = {{trim.indices.begin(), trim.indices.begin() + 3}};
         put(s, std::make_shared<Mesh>(std::vector<Surface>{ball, trim}), {-1, 0, 0}, paint(RED))->scale = {0.05f, 0.05f, 0.05f};
     },
     [] { return counters().triangles == 20 && counters().draws == 1; }},

    {"out of many pictures a leaning edge has no steps",
     [](Node* s) {
         // `steadies` refuses flat views, so this case needs a camera with perspective. 2 * 10 m *
         // tan(11.31°) is 4 m, which keeps the scale of the other cases. Its 24 frames are three
         // rounds of the eight places within a pixel.
         view::quality.edges = Quality::TAA;
         auto* eye = s->add<Camera>();
         eye->position = {0, 0, 10};
         eye->fov = 22.62f;                                      // 4 m high where the edge is
         eye->look_through();
         // Leaning by 0.05, the edge moves about 0.05 pixels from row to row. With steps it would
         // stand still for some 20 rows and then leap by a whole pixel, far above the 0.2 allowed.
         put(s, Mesh::quad({2, 8}), {}, paint({1, 1, 1}))->rotation = {0, 0, 0.05f};
     },
     [] {
         float last = 0, step = 0;                               // pixels of a row that are white; how much that changes from row to row
         for (int y = 10; y < 110; ++y) {
             float white = 0;
             // Only the right half is summed. Both edges lean alike, so over a whole row what one
             // gains the other would lose, and steps would cancel out.
             for (int x = 80; x < 160; ++x) white += bright(seen.at(x, y));
             if (last > 0) step = std::max(step, std::abs(white - last));
             last = white;
         }
         return step < 0.2f;
     }, 24},

    {"whatever stood there takes its shadow along at once",
     [](Node* s) {
         put(s, wall(), {}, paint(GREY, lit));
         Visual* const box = put(s, Mesh::box({1, 1, 0.2f}), {0, 0, 1}, paint(GREY, lit));
         Light* sun = shine(s, Light::SUN, {}, 1);
         sun->shadow = true;
         sun->look_at({1, 0, -1});
         // The near shadows of still things are kept from frame to frame. `place_near` must notice
         // that the sum over them has changed, or the shadow would remain at (1, 0) without its
         // box.
         s->after(0.155f, [box] { box->visible = false; });
     },
     [] { return bright(at(1, 0)) > 0.3f; }, 11},
};

struct Album : Node {
    void entered() override {
        auto* camera = add<Camera>();
        camera->position = {0, 0, 10};
        camera->flat_height = 4;
        camera->far = 50;
        leaf_through(camera);
    }

    Task leaf_through(Camera* camera) {
        int wrong = 0;
        for (const Case& c : CASES) {
            // Done anew for each case, as the one before may have looked through a camera of its
            // own that went with its scene.
            camera->look_through();
            view::quality.edges = Quality::RAW;
            view::air = Air();
            // Tone, bloom and vignette would each shift colours by more than `near` forgives.
            view::air.tone = Air::LINEAR, view::air.bloom = 0, view::air.vignette = 0;
            // No light from around, so that what the lamps and suns miss is really dark. The plain
            // sky is mixed from these and the fog's colour, so black in both also gives the black
            // background that several cases expect.
            for (Color& side : view::air.around) side = {0, 0, 0};
            view::air.fog_color = {0, 0, 0};
            Node* scene = add<Node>();
            c.build(scene);
            co_await drawn(c.frames);
            seen = view::picture();
            // Some cases read `counters()`, which must still be those of the picture just taken,
            // so this comes before the next wait. A case that fails is reported and counted, and
            // the rest still run.
            if (!c.right()) {
                std::fprintf(stderr, "%s: not so, with %d draws of %d triangles\n", c.what, counters().draws, counters().triangles);
                ++wrong;
            }
            // Everything a case built hangs below its scene and goes with it. The frame after that
            // lets it vanish before the next one is built.
            scene->retire();
            co_await next_frame();
        }
        scene::quit(wrong);
    }
};

int show_all() {
    // Strings rather than literals, because `play` takes pointers to characters that may be
    // written. They live until it returns.
    std::string words[] = {"test", "--headless", "--size=160x120", "--film=60"};
    char* pointers[] = {words[0].data(), words[1].data(), words[2].data(), words[3].data()};
    return play(4, pointers, [] { return std::make_unique<Album>(); });
}

// The scenes run in a child process, whose exit code is the number of wrong ones, so 0 means that
// none failed. `_Exit` leaves without running destructors of globals.
TEST(RenderDeathTest, SmallScenesLookRight) { EXPECT_EXIT(std::_Exit(show_all()), testing::ExitedWithCode(0), ""); }

}  // namespace
