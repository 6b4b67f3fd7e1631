// How the city is built, phase by phase. Later ones may look at what earlier ones made.
#include "city/world.h"

#include "dressing/dresser.h"
#include "dressing/passes.h"
#include "dressing/turf.h"
#include "effects/breakables.h"

#include "platform/camera.h"
#include "platform/notes.h"
#include "platform/print.h"
#include "platform/task.h"
#include "platform/visual.h"

#include <chrono>
#include <cstdio>

// std::tie gives references to the fields, not copies, so one list of them serves to read a record
// and to fill it in.
inline auto kept(Layout::Icon& i) { return std::tie(i.pos, i.kind, i.title); }
inline auto kept(Layout::Store& s) { return std::tie(s.p, s.a, s.b, s.name, s.sign); }
inline auto kept(Layout::Awning& a) { return std::tie(a.p, a.a, a.len, a.d, a.b, a.col, a.name); }
inline auto kept(Layout::Prop& p) { return std::tie(p.kind, p.p, p.h, p.edge, p.node); }
inline auto kept(World::Yard& y) { return std::tie(y.centre, y.u, y.v, y.w, y.d, y.lot, y.tag); }

// Writing in _build_procedural and reading in _adopt_restored both go through this tuple, so they
// name the same members in the same order. _bodies is not among them and is found again by the
// names of its nodes.
auto World::_noted() { return std::tie(flags, heights, quay_h, ped_paths, icons, yard_lots, palm_pts, more_props, shop_samples, r9_pts, lg_pts, street_furn_pts, L.stores, L.awnings); }

std::vector<World::Pass> World::passes = {
    {"storefronts", shop_fronts::apply},
    {"road_paint", road_paint::apply},
    {"curbs", curbs::apply},
    {"rails", rails::apply},
    {"ramps", jump_ramps::apply},
    {"set pieces", set_pieces::apply},           // first, as their places are fixed
    {"marina", marina::apply},
    {"quaysides", quaysides::apply},
    {"air base", air_base::apply},
    {"squares", squares::apply},
    {"lot_fill", yards::apply},
    {"bus stops", bus_stops::apply},
    {"street boxes", street_boxes::apply},
    {"alleys", alleys::apply},
    {"beaches", beaches::apply},
    {"beach_parks", parks::apply},
    {"street_green", street_green::apply},
    {"roofs", roofs::apply},
    {"facades", facades::apply},
    {"undergrowth", undergrowth::apply},
};

// False only when _read_files fails. What follows save(), that is the props, the paving and
// _finish, is done again by _adopt_restored, so a step added after save() is needed there too.
bool World::_build_procedural(const std::function<void()>& save) {
    rng = Random(1986);
    auto began = std::chrono::steady_clock::now();           // the scene's clock stands still in here
    // Prints the time since the last call and starts anew, so a step without a call of its own
    // counts towards the next name: _scenery is part of "bld3d".
    const auto done = [&](const std::string& phase) {
        const auto now = std::chrono::steady_clock::now();
        say("WORLDPHASE %s %d ms", phase.c_str(), int(std::chrono::duration_cast<std::chrono::milliseconds>(now - began).count()));
        began = now;
    };

    if (!_read_files()) return false;
    done("load");
    _gather_graph();
    done("graph");
    _gather_places();
    _gather_quays();
    _gather_buildings();
    done("gameplay");
    _terrain();
    done("terrain");
    _ocean();
    done("ocean");
    _quay();
    done("quay");
    footbridges::apply(*this);
    done("footbridges");
    _buildings();
    done("buildings");
    _bld3d();
    _scenery();
    done("bld3d");
    _hotel();
    done("hotel");

    // Held here and added to the city only after save(), so the props are no child of it while it
    // is saved; _adopt_restored builds them anew.
    auto props = std::make_unique<Breakables>();              // the passes keep clear of them, and may add some
    props->name = "Breakables";
    props->build_props(*this);
    done("props");
    dresser = std::make_shared<Dresser>(*this);
    for (const Pass& pass : passes) {
        pass.apply(*this);
        done(pass.name + dresser->tally(pass.name));
    }
    dresser->finish();
    batch.build(this);
    dresser->tell_tools();
    dresser.reset();
    if (save) {
        // The notes hang on the city itself as a mark, so they must be there before save() runs.
        mark("noted", Notes::written(_noted()));
        save();
    }
    add(std::move(props));
    paving::apply(*this);
    _finish();
    done("finish");
    return true;
}

// The same at the end of both ways, so that a restored city answers like one that was just built.
void World::_finish() {
    _find_house_cells();
    _hide_behind_houses();
    _hang_awnings();
    if (Breakables* const props = child<Breakables>("Breakables")) props->batch.build(props);
    distant_trees::apply(*this);
    add(std::make_unique<Turf>(*this));
    // The two ways here may have drawn different amounts of numbers, so seeding again lets both go
    // on from the same state.
    rng = Random(1986);
}

// Only the camera that follows a vehicle minds them.
void World::_hang_awnings() {
    constexpr float OUT = 1.3f, LOW = 2.1f, HIGH = 4.3f;     // m: as deep as they are; as low and as high as they hang
    constexpr int PART = 128;                    // m
    std::map<std::pair<int, int>, Body*> parts;
    for (const Layout::Awning& awning : L.awnings) {
        // The middle of the box: over ground at 0 it is 3.2 m up and 0.65 m out, so the box
        // reaches from 2.1 to 4.3 m and from the front to 1.3 m before it.
        const Vec3 middle = Vec3{awning.p.x, ground_base(awning.p.x, awning.p.y) + (LOW + HIGH) / 2, awning.p.y} + C::fwd(awning.a) * (OUT / 2);
        // Rounded down, not towards zero, or the parts on both sides of 0 would share a key: x =
        // -10 belongs to part -1.
        Body*& part = parts[{int(std::floor(middle.x / PART)), int(std::floor(middle.z / PART))}];
        if (!part) {
            part = add<Body>("Awnings");
            part->moves = Body::NEVER;
            part->layer = C::L_CAMERA, part->mask = 0;
        }
        part->add_shape("", Solid::box({awning.len, HIGH - LOW, OUT}))->set_local({basis(Vec3{0, awning.a, 0}), middle});
    }
}

// A piece in each frame, as somebody may look at the title's film meanwhile.
Task World::_adopt_restored() {
    constexpr size_t PROPS = 1500;
    batch.adopt(this);
    for (Node* node : children()) {
        int x = 0, z = 0;
        // The key is read back from the name: "Static_2_-1" goes into _bodies at {2, -1}.
        if (std::sscanf(node->name.c_str(), "Static_%d_%d", &x, &z) == 2) _bodies[{x, z}] = dynamic_cast<Body*>(node);
        else if (auto* ground = dynamic_cast<Visual*>(node); ground && node->name.starts_with("Ground_")) ground_mat = ground->in_effect(0);
    }
    // Has to come before the paving and _finish, as awnings are hung from L.awnings at heights
    // that ground_base takes from the notes. A failure only warns, and the rest still runs.
    if (!Notes::read(marked<std::string>("noted"), _noted())) warn("The saved city has lost its notes");
    unmark("noted");
    if (const Visual* const whole = child<Visual>("far_*")) facade_mat = whole->in_effect(0);
    co_await next_frame();
    // Called again after each frame until build_props returns false.
    for (Breakables* const props = add<Breakables>("Breakables"); props->build_props(*this, PROPS);) co_await next_frame();
    co_await next_frame();
    paving::apply(*this);
    co_await next_frame();
    _finish();
}

void World::step(float) {
    // Without a current camera the cells stay as they were last shown.
    if (const Camera* const eye = Camera::current()) _show_houses(eye->world_place().origin);
}
