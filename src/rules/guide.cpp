/*
 * Works out from the state of the game what the player is told: icons on the map, the goal of the
 * guiding line, the prompt for what is within reach and the objective while he is idle. The
 * functions change nothing in the game and keep nothing between calls, so each answer holds for
 * the moment it is asked. The icons pass to the arena mode if one runs. For the goal,
 * mission_target tries the claims in order of rank, with story_target supplying the story's share.
 */
#include "rules/guide.h"

#include "activities/missions.h"
#include "activities/side_content.h"
#include "activities/side_jobs.h"
#include "arena/mode_base.h"
#include "city/world.h"
#include "core/game.h"
#include "frontend/phone.h"
#include "pedestrians/street_life.h"
#include "player/player.h"
#include "rules/occupants.h"
#include "rules/pickups.h"
#include "rules/police.h"
#include "vehicles/car.h"
#include "vehicles/car_kinds.h"

#include "platform/print.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr float JOBS_SEEN = 220;                 // m: how far away vehicles with a side job are marked

// The mark of a vehicle with a side job; empty: it has none.
std::string job_mark(const Car& car) {
    const std::string job = SideJobs::job_for(&car);
    // A job other than these three gets the taxi mark.
    return job.empty() ? "" : job == "ambulance" ? "v_amb" : job == "fire" ? "v_fire" : job == "vigilante" ? "v_cop" : "v_taxi";
}

// What the prompt calls what he can ride. Whatever has doors on the street is a car.
std::string called(std::string_view kind) {
    constexpr std::pair<std::string_view, std::string_view> OTHERS[] = {{"boat", "boat"},   {"heli", "helicopter"}, {"plane", "plane"}, {"glider", "glider"},
                                                                        {"tank", "tank"},   {"moto", "motorbike"},  {"dirt", "motorbike"}, {"bike", "bike"}};
    for (const auto& [other, name] : OTHERS)
        if (other == kind) return std::string(name);
    return "car";
}

// The family of the vehicle picks the preposition and called picks the noun. The kind must be one
// that car_kind knows, as its result is read at once.
std::string aboard(std::string_view kind) { return (car_kind(kind)->family == Family::TWO_WHEELS ? "on the " : "in the ") + called(kind); }

}  // namespace

std::vector<std::pair<Vec3, std::string>> map_icons(const Game& game) {
    if (game.mode_node) return game.mode_node->map_icons();
    std::vector<std::pair<Vec3, std::string>> icons;
    if (game.mode != "free" || !game.world) return icons;
    for (const SpecialPlace& place : game.world->specials) icons.emplace_back(place.door, place.type);
    for (const Layout::Icon& icon : game.world->icons) icons.emplace_back(icon.pos, icon.kind);
    for (const Pickups::Item& item : game.pickups.items) {
        // An item that still waits to come back has no icon.
        if (item.wait > 0) continue;
        // Health, armor and shops show under their own type; all other items share one icon.
        const bool as_it_is = item.type == "health" || item.type == "armor" || item.is_shop();
        icons.emplace_back(item.pos, as_it_is ? item.type : "weapon");
    }
    // Police units are remembered so that the loop over all cars below doesn't give one of them a
    // second icon for its side job.
    std::vector<const Car*> units;
    for (const Car* unit : alive(game.police.units)) icons.emplace_back(unit->position, "cop"), units.push_back(unit);
    if (SideContent::I) {
        for (const RaceCourse& race : SideContent::I->races) icons.emplace_back(race.pos, "sprace");
        for (const SideContent::Property& house : SideContent::I->props) icons.emplace_back(house.pos, house.owned ? "prop_own" : "prop_sale");
    }
    if (StreetLife::I)
        for (const StreetLife::Turf& turf : StreetLife::I->turfs) icons.emplace_back(turf.pos, "turf");
    const Vec3 here = game.player_world_pos();
    for (const Car* car : alive(game.cars)) {
        if (car->mode == "wreck" || length(car->position - here) > JOBS_SEEN || (game.player && car == game.player->car.get())) continue;
        if (std::find(units.begin(), units.end(), car) != units.end()) continue;
        if (const std::string job = job_mark(*car); !job.empty()) icons.emplace_back(car->position, job);
    }
    return icons;
}

Vec3 story_target() {
    const Missions* const story = Missions::I;
    // Between missions the story has a target only while the one who gives the next is visible.
    return story && (story->active() || (story->giver && story->giver->visible)) ? story->target() : NOWHERE;
}

Vec3 mission_target(const Game& game) {
    // A race in progress outranks everything, even where its target is NOWHERE. A side job without
    // a target, by contrast, lets the search go on.
    if (SideContent::I && SideContent::I->busy()) return SideContent::I->race_target();
    if (SideJobs::I && SideJobs::I->active() && somewhere(SideJobs::I->target)) return SideJobs::I->target;
    const Vec3 story = story_target();
    if (somewhere(story) && Missions::I->active()) return story;
    if (Phone::I && somewhere(Phone::I->waypoint)) return Phone::I->waypoint;
    if (somewhere(story)) return story;
    if (Missions::I && Missions::I->active()) return NOWHERE;            // no line leads away from its work
    if (game.mode != "free" || !game.world) return NOWHERE;
    // Until he is within 2 m of the hotel's top the line leads to the lower elevator, then to the
    // helipad.
    if (game.pickups.mission_stage == 0)
        return game.player_world_pos().y < game.world->hotel_top - 2 ? game.world->elevator_down : game.world->helipad;
    if (game.pickups.mission_stage == 1 && !game.pickups.cash.empty()) return game.pickups.cash.front().pos;
    return NOWHERE;
}

std::string prompt(const Game& game) {
    const World* const world = game.world;
    if (!world || !game.player || game.player->health <= 0) return {};
    const Vec3 at = game.player->position;
    // In a vehicle the garage hint is the only prompt. It shows from 12 m, well before the 3.6 m
    // at which the garage acts.
    if (const Car* const car = game.player->car.get()) {
        const bool pad = std::any_of(world->specials.begin(), world->specials.end(), [&](const SpecialPlace& place) {
            return place.type == "garage" && length(place.pad - car->position) < 12;
        });
        return game.mode == "free" && pad ? "Drive onto the yellow pad: repair + respray + clean record ($250)" : "";
    }
    if (game.mode == "free" && std::min(length(at - world->elevator_down), length(at - world->elevator_up)) < 2) return "E – take the elevator";
    const Car* const there = car_in_reach(game);
    // A parked vehicle is there for the taking; with any other mode the prompt speaks of stealing.
    return there ? (there->mode == "parked" ? "F – get " + aboard(there->kind) : "F – steal the " + called(there->kind)) : "";
}

std::string idle_objective(const Game& game) {
    if (game.mode != "free") return {};
    // Without missions all of them count as passed, which leaves the story part empty.
    const int passed = Missions::I ? Missions::I->done : int(M.size()), stage = game.pickups.mission_stage;
    const std::string story = passed < int(M.size()) ? std::string(M[size_t(passed)].name) : "";
    const std::string hunt = stage == 0 ? "Bonus: hotel-roof helipad +$5000 (elevator, E)" : stage == 1 ? format("Hidden stashes left: %d", game.pickups._big_left()) : "";
    if (story.empty() && hunt.empty()) return "Calvessa is yours: races (R), side jobs, properties ($)";
    // The dot stands only between two parts, so a lone story or hunt appears without it.
    return story + (story.empty() || hunt.empty() ? "" : "   •   ") + hunt;
}
