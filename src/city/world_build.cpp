// How the city is built, phase by phase. Later ones may look at what earlier ones made.
#include "city/world.h"

#include "effects/breakables.h"

#include "platform/camera.h"
#include "platform/print.h"
#include "platform/scene.h"

bool World::_build_procedural() {
    rng = Random(1986);
    int64_t began = scene::clock_us();
    const auto done = [&](const char* phase) {
        const int64_t now = scene::clock_us();
        say("WORLDPHASE %s %d ms", phase, int((now - began) / 1000));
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
    _footbridges();
    done("footbridges");
    _buildings();
    done("buildings");
    _bld3d();
    _scenery();
    done("bld3d");
    _road_paint();
    done("road_paint");
    _curbs();
    done("curbs");
    _rails();
    done("rails");
    _ramps();
    done("ramps");
    _hotel();
    done("hotel");

    add<Breakables>("Breakables")->build_props(this);
    batch.build(this);
    done("props");
    _find_house_cells();
    rng = Random(1986);                              // a city taken from a file answers alike
    return true;
}

void World::step(float) {
    if (const Camera* const eye = Camera::current()) _show_houses(eye->world_place().origin);
}
