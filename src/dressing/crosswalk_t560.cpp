/*
 * Swaps the crossings and stop lines of a file into the city's plan, has the road paint made anew,
 * and puts the plan back. Nothing changes under `--oldcross`, without a readable object in the
 * file, or where no RoadPaint exists.
 */
#include "dressing/crosswalk_t560.h"

#include "city/world.h"
#include "dressing/passes.h"

#include "platform/files.h"
#include "platform/json.h"
#include "platform/print.h"
#include "platform/run.h"

void crosswalk_t560::apply(World* world) {
    const Json file = run::flag("--oldcross") ? Json() : files::json("data/t560_cross.json");
    Node* const old = world->find("RoadPaint");
    if (!file.is_object() || !old) return;

    // The plan keeps its own: the greenery looks there for places to leave free. The covers of the manholes lie already.
    Layout& plan = world->L;
    const auto cross = plan.cross, stop = plan.stop;
    const auto manholes = plan.manholes;
    plan.cross = Layout::crossings(file.value("cross", Json::array()));
    plan.stop = Layout::crossings(file.value("stop", Json::array()));
    plan.manholes.clear();
    const size_t painted = plan.cross.size();

    Node* const parent = old->parent();
    // Renamed before the new paint is made, so that the search by name below can't find the old
    // node.
    old->name = "RoadPaint_old";
    old->retire();
    road_paint::apply(*world);
    if (Node* const fresh = world->find("RoadPaint"); fresh && parent != world) fresh->move_to(parent);
    plan.cross = cross, plan.stop = stop, plan.manholes = manholes;
    say("T560 crosswalks rebuilt: %d", int(painted));
}
