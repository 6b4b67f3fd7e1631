/*
 * Builds small models for walls and roofs and puts them on the shelf as glb files. The recipe
 * fills three models: one that gathers the simple pieces, and one each for the tank and the pipe.
 * Tank and pipe are measured before anything is put away, so a wrong size shows ahead of the first
 * file. Last come single squares, one for each fine material, so that tank and pipe find their
 * materials under the same names.
 */
#include "studio/city/kit.h"
#include "studio/city/recipes.h"

#include <algorithm>

// Small things on walls and roofs, and the two pieces of finer make.

namespace {

void add_details(gltf::Model& kit) {
    Shaper ac(kit, "ac_window");                     // its back stands on the wall, z 0
    ac.with(METAL, CREAM).box({-0.34f, 0, 0}, {0.34f, 0.42f, 0.38f}, "z");
    // The louvre lies 5 mm in front of the box, at z 0.385 against 0.38; in one plane the two
    // faces would flicker.
    ac.with(LOUVRE, STEEL).quad({-0.29f, 0.05f, 0.385f}, {0.29f, 0.05f, 0.385f}, {0.29f, 0.37f, 0.385f}, {-0.29f, 0.37f, 0.385f});
    for (const float x : {-0.25f, 0.25f}) ac.with(METAL, DARK).beam({x, -0.2f, 0}, {x, 0, 0.3f}, 0.03f);
    ac.plainer([&] { ac.with(METAL, CREAM).box({-0.34f, 0, 0}, {0.34f, 0.42f, 0.38f}, "zy"); });

    Shaper hvac(kit, "roof_hvac");
    hvac.with(METAL, STEEL).box({-1.1f, 0.2f, -0.7f}, {1.1f, 1.35f, 0.7f}, "y");
    for (const float x : {-0.9f, 0.9f}) hvac.with(METAL, DARK).box({x - 0.1f, 0, -0.7f}, {x + 0.1f, 0.2f, 0.7f}, "y");
    for (const float x : {-0.5f, 0.5f}) hvac.with(PLAIN, DARK).turned({x, 1.35f, 0}, {{0.42f, 0}, {0.42f, 0.08f}, {0.1f, 0.05f}, {0, 0.05f}}, 10);
    hvac.with(LOUVRE, STEEL).quad({-1, 0.3f, 0.705f}, {1, 0.3f, 0.705f}, {1, 1.2f, 0.705f}, {-1, 1.2f, 0.705f});
    // The plainer body starts at y 0 and not at 0.2, so it also fills the place of the two feet.
    hvac.plainer([&] { hvac.with(METAL, STEEL).box({-1.1f, 0, -0.7f}, {1.1f, 1.35f, 0.7f}, "y"); });

    Shaper vent(kit, "roof_vent");
    vent.with(METAL, STEEL).turned({}, {{0.16f, 0}, {0.16f, 0.55f}}, 8), vent.turned({0, 0.6f, 0}, {{0.24f, 0}, {0.2f, 0.14f}, {0, 0.2f}}, 8);

    Shaper dish(kit, "sat_dish");                    // looks up to the south, 35 degrees above the sea
    dish.with(METAL, DARK).tube({{0, 0, 0}, {0, 0.9f, 0}}, 0.05f, 5);
    // Remembers how far the points go with the post alone, so that the loops below turn and lift
    // the bowl with its struts and leave the post upright.
    const auto before = dish.mark();
    constexpr int SIDES = 12;
    // k counts twelfths of a turn and r runs from the middle to the rim; the depth grows with r
    // squared, to 0.22 m at r 1.
    const auto bowl = [](int k, float r) { const float a = float(k) * 2 * PI / SIDES; return Vec3{std::sin(a) * r, std::cos(a) * r, r * r * 0.22f}; };
    for (int k = 0; k < SIDES; ++k)
        for (const Vec2 ring : {Vec2{0, 0.55f}, {0.55f, 1.0f}}) {
            dish.with(METAL, CREAM).quad(bowl(k + 1, ring.x), bowl(k, ring.x), bowl(k, ring.y), bowl(k + 1, ring.y));
            // The same ring in the opposite order of corners, so that the bowl can also be seen
            // from behind.
            dish.quad(bowl(k, ring.x), bowl(k + 1, ring.x), bowl(k + 1, ring.y), bowl(k, ring.y));
        }
    for (int k = 0; k < SIDES; k += 4) dish.with(METAL, DARK).beam(bowl(k, 1), {0, 0, 0.75f}, 0.03f);
    // A turn about x, with 0.82 and 0.57 as cosine and sine of 35 degrees: the axis (0, 0, 1)
    // becomes (0, 0.57, 0.82). The normals turn along, or the light would fall wrong.
    for (gltf::Surface& s : dish.mesh.surfaces)      // leaned back
        for (size_t i = before.points.empty() ? 0 : before.points[size_t(&s - &dish.mesh.surfaces[0])]; i < s.points.size(); ++i)
            for (Vec3* v : {&s.points[i], &s.normals[i]}) *v = {v->x, v->y * 0.82f + v->z * 0.57f, v->z * 0.82f - v->y * 0.57f};
    // The lift has to follow the turn, which goes about the origin. Raised first, the middle at y
    // 1.35 would end at y 1.11 and z -0.77, off the post.
    for (gltf::Surface& s : dish.mesh.surfaces)
        for (size_t i = before.points.empty() ? 0 : before.points[size_t(&s - &dish.mesh.surfaces[0])]; i < s.points.size(); ++i) s.points[i].y += 1.35f;
}

// The finer pieces wear materials of their own names; each lies beside them as a model of one square.
constexpr struct { const char* name; int layer; Color color; } FINE_MATERIALS[] = {
    {"ZG_CityAtlas", PLAIN, {1, 1, 1}}, {"ZG_TankWood", WOOD, TEAK}, {"ZG_TankIron", METAL, DARK}, {"ZG_Pipe", METAL, {0.80f, 0.78f, 0.74f}},
};

void add_tank(gltf::Model& model) {                  // its middle stands off the origin
    // Has to be added to every point below, since nothing moves the tank afterwards.
    constexpr Vec3 AT{1.87f, 0, -0.47f};
    Shaper s(model, "kit_rooftop_tank");
    for (int k = 0; k < 6; ++k) {
        const float a = float(k) * PI / 3, b = a + PI / 3;
        // Each leg leans in from radius 1.5 to 1.3, and a thin brace runs from its foot to the top
        // of the next leg, 60 degrees on.
        const Vec3 foot{std::sin(a) * 1.5f, 0, std::cos(a) * 1.5f}, top{std::sin(a) * 1.3f, 2.4f, std::cos(a) * 1.3f}, next{std::sin(b) * 1.3f, 2.4f, std::cos(b) * 1.3f};
        s.wear("ZG_TankIron").with(METAL, DARK).beam(AT + foot, AT + top, 0.14f), s.beam(AT + foot, AT + next, 0.05f);
    }
    s.wear("ZG_TankWood").with(WOOD, TEAK).turned(AT + Vec3{0, 2.4f, 0}, {{0, 0}, {1.75f, 0}, {1.7f, 2.8f}}, 18);
    // Hoops from 2.6 to 5.0 m, 0.6 apart. Their radius of 1.76 keeps them just outside the wood,
    // which has 1.75 at most.
    for (int k = 0; k < 5; ++k) s.wear("ZG_TankIron").with(METAL, DARK).turned(AT + Vec3{0, 2.6f + 0.6f * float(k), 0}, {{1.76f, 0}, {1.76f, 0.07f}}, 18);
    s.with(METAL, STEEL).turned(AT + Vec3{0, 5.2f, 0}, {{1.9f, 0}, {0.15f, 0.9f}, {0, 1.1f}}, 18);
    for (float y = 2.5f; y < 5.2f; y += 0.3f) s.with(METAL, DARK).beam(AT + Vec3{-0.2f, y, 1.84f}, AT + Vec3{0.2f, y, 1.84f}, 0.03f);
    for (const float x : {-0.2f, 0.2f}) s.beam(AT + Vec3{x, 0, 1.84f}, AT + Vec3{x, 5.3f, 1.84f}, 0.035f);
}

void add_pipe(gltf::Model& model) {                  // 3.3 m tall, its back on the wall
    Shaper s(model, "kit_downpipe");
    s.wear("ZG_Pipe").with(METAL, {0.80f, 0.78f, 0.74f}).tube({{0, 0.12f, 0.16f}, {0, 0.25f, 0.09f}, {0, 3.3f, 0.09f}}, 0.055f, 7);
    // The brackets reach back to z 0, which the recipe checks; the pipe itself, 0.09 out with a
    // radius of 0.055, stays 35 mm off the wall.
    for (const float y : {0.7f, 1.8f, 2.9f}) s.box({-0.08f, y, 0}, {0.08f, y + 0.06f, 0.15f}, "z");
    s.box({-0.1f, 0, 0}, {0.1f, 0.02f, 0.24f}, "y");
}

void put_materials(Shelf& shelf) {
    // Layer and colour repeat what add_tank and add_pipe use under these names, so a change
    // belongs in both places.
    for (const auto& m : FINE_MATERIALS) {
        gltf::Model model;
        Shaper s(model, m.name);
        s.wear(m.name).with(m.layer, m.color).quad({0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0});
        shelf.put(std::string("art/hq_t404/shared/materials/") + m.name + ".glb", file_of(model));
    }
}

}  // namespace

void roof_kit_recipes(OrderBook& book) {
    book.add({"city/roof_kit", {"studio/city/kit.h", "studio/city/shaper.cpp"}, [](Shelf& shelf) {
        gltf::Model details, tank, pipe;
        add_details(details), add_tank(tank), add_pipe(pipe);
        const Box room = tank.meshes[0].box(), tall = pipe.meshes[0].box();
        must(std::max(room.size.x, room.size.z) < 5.2f, "The roof tank takes %.1f x %.1f m", room.size.x, room.size.z);
        must(std::abs(tall.size.y - 3.3f) < 0.05f && std::abs(tall.low.z) < 0.01f, "The downpipe is %.2f m tall", tall.size.y);
        shelf.put("assets/models/kit_detail_t436.glb", file_of(details));
        shelf.put("art/hq_t404/kit/kit_rooftop_tank_lod0.glb", file_of(tank));
        shelf.put("art/hq_t404/kit/kit_downpipe_lod0.glb", file_of(pipe));
        put_materials(shelf);
    }});
}
