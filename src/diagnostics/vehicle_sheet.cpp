// Each vehicle on a second sheet: people aboard, lamps lit, cut open, doors open, and taken apart by the parts that can break.
// All of them beside each other: --sheet=vehicles
// --seatcheck=KIND,KIND tells, seat by seat, how much room there is, and shows the driver; without kinds, of all.
#include "diagnostics/sheet.h"

#include "characters/humanoid.h"
#include "core/marks.h"
#include "diagnostics/yard.h"
#include "pose/pose_mod.h"
#include "vehicles/car.h"
#include "vehicles/car_art.h"
#include "vehicles/car_kinds.h"

#include "platform/assets.h"
#include "platform/geometry.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/view.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <sstream>

namespace {

// Both start at infinity, so that the first hit replaces them. Where nothing is hit they stay
// infinite, which _tell_seats prints as "open" and "none".
struct Room { float roof = std::numeric_limits<float>::infinity(), seat = -std::numeric_limits<float>::infinity(); };    // m up

// What is above his head and below his hips, in the vehicle's space.
Room room_of(const Node& model, const Humanoid& body) {
    const Transform there = inverse(model.world_place());
    const Vec3 top = there * body.bone_pos("HeadTop_End"), head = there * body.bone_pos("Head"), hips = there * body.bone_pos("Hips");
    Room room;
    for (const Visual* visual : model.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        const Transform place = there * visual->world_place();
        for (const Surface& s : visual->mesh->surfaces())
            for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
                const Vec3 a = place * s.points[s.indices[i]], b = place * s.points[s.indices[i + 1]], c = place * s.points[s.indices[i + 2]];
                // Five rays go up, one through the middle and four 9 cm around it, and the lowest
                // hit counts. They start at the height of the head bone, not at the top of the
                // head, so a roof that cuts into the skull is still found and gives a negative
                // clearance.
                for (const Vec2 off : {Vec2{}, {0.09f, 0}, {-0.09f, 0}, {0, 0.09f}, {0, -0.09f}})
                    room.roof = std::min(room.roof, head.y + ray_triangle({top.x + off.x, head.y, top.z + off.y}, UP, a, b, c));
                // The ray starts 25 cm above the hips, so a cushion that reaches into the body is
                // found too. With hips at 0.60 it starts at 0.85; a hit after 0.35 m puts the seat
                // at 0.50.
                const float below = hips.y + 0.25f - ray_triangle(hips + Vec3{0, 0.25f, 0.18f}, {0, -1, 0}, a, b, c);
                // What lies 45 cm or more below the hips does not count as a seat. Of the rest the
                // highest surface wins.
                if (below > hips.y - 0.45f) room.seat = std::max(room.seat, below);
            }
    }
    return room;
}

// As the game shows it, but it goes nowhere.
Car* park(Node& in, const std::string& kind, const std::string& tier, Color paint) {
    if (kind == "firetruck") paint = {0.78f, 0.10f, 0.08f};
    Car* const car = in.add<Car>();
    // Neither kind of step runs, so the car stays where the caller puts it after this returns.
    car->steps = car->fixed_steps = false;
    car->setup(nullptr, nullptr, {}, 0, paint, "parked", kind);
    car->swap_tier(tier);
    return car;
}

// Steps of 0.618 around a colour circle of length 1 keep neighbouring numbers apart: parts 1, 2
// and 3 land at 0.618, 0.236 and 0.854. The cosine holds each channel between 0.08 and 0.92. Part
// 0 belongs to no numbered part and gets a grey, lighter if it moves. Both sides are drawn, so a
// part seen from behind does not vanish.
std::shared_ptr<Material> dye(int part, bool moves) {
    auto color = std::make_shared<Material>();
    color->rough = 0.6f;
    color->both_sides = true;
    const float hue = float(part) * 0.618f;
    const auto wave = [&](float shift) { return 0.5f + 0.42f * std::cos(2 * PI * (hue + shift)); };
    color->color = part ? Color{wave(0), wave(0.33f), wave(0.67f)} : moves ? Color{0.62f, 0.66f, 0.72f} : Color{0.34f, 0.35f, 0.38f};
    return color;
}

// Every part by itself, in its own colour, a step away from the middle.
void take_apart(Node& model, Node& into) {
    const Vec3 heart = middle(box_of(model));
    const Transform there = inverse(model.world_place());
    for (const Visual* visual : model.all<Visual>()) {
        if (!visual->mesh || !visual->in_sight()) continue;
        const Transform place = there * visual->world_place();
        std::map<int, Surface> parts;
        for (const Surface& s : visual->mesh->surfaces())
            for (size_t i = 0; i + 2 < s.indices.size(); i += 3) {
                // The second texture coordinate carries the part number in steps of 1/64: 0.046875
                // is part 3. A triangle's first corner speaks for all three, and a surface without
                // these coordinates goes to part 0.
                const uint32_t first = s.indices[i];
                Surface& to = parts[first < s.uv2.size() ? int(s.uv2[first].x * 64) : 0];
                // Corners are copied out one by one without indices, so each three points in a row
                // are a triangle. Normals take the turn but not the shift.
                for (size_t k = 0; k < 3; ++k) to.points.push_back(place * s.points[s.indices[i + k]]), to.normals.push_back(place.basis * s.normals[s.indices[i + k]]);
            }
        for (auto& [part, surface] : parts) {
            surface.material = dye(part, visual->name != "Body");
            const bool shell = part == 0 && visual->name == "Body";
            Visual* const shown = into.add<Visual>(visual->name);
            shown->mesh = std::make_shared<Mesh>(std::vector<Surface>{std::move(surface)});
            const Vec3 way = middle(shown->mesh->box()) - heart;
            // The shell stays as the thing the others came from. A part 0.8 m to the right, 0.2 m
            // above and 1.5 m ahead of the heart moves by 0.56 + 0.25, 0.18 + 0.12 and 0.42 m. A
            // part below the heart still goes up by 0.12 m, so nothing is pushed down into the
            // floor.
            if (!shell) shown->position = Vec3{way.x, std::max(way.y, 0.0f), way.z} * Vec3{0.7f, 0.9f, 0.28f} + Vec3{std::abs(way.x) > 0.3f ? std::copysign(0.25f, way.x) : 0, 0.12f, 0};
        }
    }
}

}  // namespace

// Filled by _board and owned by nobody here: callers stop using both once they have retired the
// car.
struct Sheet::Aboard {
    Car* car = nullptr;
    std::vector<Humanoid*> crew;
};

// People sit in front, and have settled.
Task Sheet::_board(std::string kind, std::string tier, Color paint, Aboard* in) {
    constexpr std::string_view ALONE[] = {"moto", "dirt", "bike", "glider", "tank"};
    Car* const car = in->car = park(*this, kind, tier, paint);
    if (kind == "glider") car->position.y = 1.5f;        // on the ground its pilot stands
    // Kinds in ALONE get one person, the others two.
    car->spawn_crew(std::find(std::begin(ALONE), std::end(ALONE), kind) == std::end(ALONE) ? 2 : 1);
    for (Humanoid* body : alive(car->occ)) in->crew.push_back(body);
    for (int frame = 0; frame < 40; ++frame) {           // bodies settle, seats slide until hands reach the wheel
        // Asked again on each frame, since the right place depends on the body and changes while
        // the seat slides. The index in crew serves as the seat number.
        for (size_t seat = 0; seat < in->crew.size(); ++seat) in->crew[seat]->set_world(car->seat_for(*in->crew[seat], int(seat)));
        co_await next_frame();
    }
}

// Tells clear as roof minus top of the head, and gap as hips minus seat: positive is air, negative
// means that body and vehicle overlap. A head at 1.20 under a roof at 1.32 gives clear=+0.12. All
// heights are in the model's space, so a raised glider compares with the rest.
void Sheet::_tell_seats(const std::string& kind, const Aboard& in) {
    std::string line = format("SEAT %-11s", kind.c_str());
    for (size_t seat = 0; seat < in.crew.size(); ++seat) {
        const Humanoid& body = *in.crew[seat];
        const Room room = room_of(*in.car->model, body);
        const Transform there = inverse(in.car->model->world_place());
        const Vec3 hips = there * body.bone_pos("Hips");
        const float head = (there * body.bone_pos("HeadTop_End")).y;
        const bool open = std::isinf(room.roof);
        line += format("  seat%d head_top=%.2f roof=%s clear=%s hip=%.2f/%.2f/%.2f gap=%s", int(seat), double(head), open ? "open" : format("%.2f", double(room.roof)).c_str(),
                       open ? "-" : format("%+.2f", double(room.roof - head)).c_str(), double(hips.x), double(hips.y), double(hips.z),
                       std::isinf(room.seat) ? "none" : format("%+.2f", double(hips.y - room.seat)).c_str());
    }
    say("%s", line.c_str());
    if (!in.crew.empty()) say("REACH %-11s hands %+.2f m short of what they hold, seat %.2f m ahead", kind.c_str(), double(in.crew[0]->marked(marks::REACH_GAP, 0.0f)), double(in.crew[0]->marked(marks::SEAT_SLIDE, 0.0f)));
}

Task Sheet::_seats(std::string asked) {
    std::vector<std::string> kinds;
    std::istringstream words(asked);
    // "sedan,taxi" gives two kinds. An empty string gives no word at all, and so every kind of the
    // table.
    for (std::string kind; std::getline(words, kind, ',');) kinds.push_back(kind);
    if (kinds.empty())
        for (const CarKind& kind : CAR_KINDS) kinds.emplace_back(kind.kind);
    for (const std::string& kind : kinds) {
        // An unknown kind spoils the exit status but not the run: the other kinds are still told.
        if (!car_kind(kind)) {
            warn("--seatcheck: %s is no vehicle", kind.c_str());
            _status = 1;
            continue;
        }
        Aboard aboard;
        co_await _board(kind, "base", {0.9f, 0.9f, 0.92f}, &aboard);
        _tell_seats(kind, aboard);
        for (const int view : {0, 1}) {                  // the driver, along his shoulder and from above
            // Without drawing, the numbers above are the whole result.
            if (!run::draws()) break;
            const Vec3 head = aboard.crew.empty() ? aboard.car->position + UP * 1.2f : aboard.crew[0]->bone_pos("Head");
            _yard->frame({head - Vec3{0.75f, 0.95f, 0.75f}, {1.5f, 1.4f, 1.5f}}, PI / 2 - (view ? 0.67f : 0.12f), view ? 0.66f : 0.18f);
            co_await drawn(view ? 1 : 3);
            _save(view::picture(), format("seat_%s_v%d", kind.c_str(), view));
        }
        // Vehicles are parked at the same spot, so this one has to go, and a frame to pass, before
        // the next arrives.
        aboard.car->retire();
        co_await next_frame();
    }
    say("SEATCHECK done");
}

Task Sheet::_vehicle(std::string name) {
    // "car_sedan.near" splits into "sedan" and "near"; without a dot the tier is "base". Another
    // prefix leaves the kind empty, and the next line ends the task.
    const size_t dot = std::min(name.find('.'), name.size());
    const std::string kind = name.starts_with("car_") ? name.substr(4, dot - 4) : "", tier = dot < name.size() ? name.substr(dot + 1) : "base";
    if (!car_kind(kind) || tier == "far") co_return;
    Aboard aboard;
    co_await _board(kind, tier, {0.16f, 0.50f, 0.62f}, &aboard);
    const auto& [car, crew] = aboard;
    Node* const model = car->model;
    _tell_seats(kind, aboard);

    constexpr int ACROSS = 4;
    Image sheet;
    int shown = 0;
    const auto keep = [&](const Image& seen) {
        const int width = seen.width() / 2, height = seen.height() / 2;
        // Eight pictures at half size fill four columns and two rows: the fifth has shown = 4 and
        // starts the second row. The first one sets the size of the cells, so the view must not
        // change its size in between.
        if (!sheet.width()) sheet = Image(width * ACROSS, height * 2);
        sheet.put(seen.resized(width, height), shown % ACROSS * width, shown / ACROSS * height, false);
        ++shown;
    };
    const Box all = box_of(*model);
    const Vec3 driver = crew.empty() ? middle(all) : crew[0]->bone_pos("Hips");
    const Box cabin{driver + Vec3{-0.5f, -0.45f, -0.7f}, {1, 1.4f, 1.9f}};

    for (const int side : {0, 1}) {                      // whole, at night
        _yard->night(true);
        car->set_lights(1, true);
        _yard->frame(all, side ? PI + 0.5f : 0.5f, 0.2f, 1.5f);
        co_await drawn(3);
        keep(view::picture());
    }
    _yard->night(false);
    car->set_lights(0, false);
    // frame comes before cut each time: it moves the eye and sets the near distance anew, and cut
    // measures from where the eye then is.
    _yard->frame(cabin, PI / 2, 0.03f, 1);               // cut in half beside the driver, and before his knees
    _yard->cut({driver.x + 0.30f, 0, 0});
    co_await drawn(3);
    keep(view::picture());
    _yard->frame(cabin, 0, 0.03f, 1);
    _yard->cut({0, 0, driver.z + 0.30f});
    co_await drawn(1);
    keep(view::picture());
    for (const int side : {0, 1}) {
        car->set_door(1, 0), car->set_door(1, 1);
        // Measured again, since open doors reach beyond the box taken at the start.
        _yard->frame(box_of(*model), side ? PI - 0.8f : 0.8f, 0.25f, 1.5f);
        co_await drawn(1);
        keep(view::picture());
    }
    // The doors are told to shut first, because take_apart copies meshes from where they are. Its
    // parts hold points of their own, so the car can retire before they are drawn.
    car->set_door(0, 0), car->set_door(0, 1);
    Node* const parts = add("Parts");
    take_apart(*model, *parts);
    car->retire();
    for (const int side : {0, 1}) {
        _yard->frame(box_of(*parts), side ? PI + 0.6f : 0.6f, 0.3f, 1.5f);
        co_await drawn(side ? 1 : 3);
        keep(view::picture());
    }
    parts->retire();
    _save(sheet, name + "_parts");
}

// From the side, as their makers drew them, from ahead, and as their drivers see them for hours.
Task Sheet::_garage() {
    struct Row { std::vector<std::string_view> kinds; float wide; };                    // m for each
    const Row ROWS[] = {
        {{"sedan", "taxi", "police", "coupe", "convertible"}, 5.4f}, {{"sports", "gt", "wedge", "van", "ambulance", "firetruck"}, 6.2f},
        {{"moto", "dirt", "bike", "boat", "tank"}, 6}, {{"heli", "plane", "glider"}, 12}};
    constexpr Color PAINTS[] = {{0.85f, 0.20f, 0.24f}, {0.12f, 0.42f, 0.55f}, {0.93f, 0.91f, 0.84f}, {0.95f, 0.62f, 0.20f}, {0.55f, 0.16f, 0.45f}, {0.10f, 0.10f, 0.12f}};
    std::vector<Image> strips;
    for (const Row& row : ROWS)
        for (const float turned : {PI / 2, 0.5f, PI - 0.35f}) {
            Node* const line = add("Row");
            float at = 0;
            int number = 0;
            for (const std::string_view kind : row.kinds) {
                // The count starts again with each line, so a vehicle wears the same paint from
                // all three sides.
                Node* const one = park(*line, std::string(kind), "near", PAINTS[number++ % 6]);
                one->rotation.y = turned;
                // Here at is the left edge of a slot and the vehicle stands in its middle;
                // mirroring the edge at the middle gives the next edge. With 5.4 m each the first
                // stands at 2.7 and the second at 8.1. Two-wheelers take 3 m. Turned vehicles need
                // less width and stand 5.4 / 1.6 = 3.375 m apart.
                if (turned == PI / 2) one->position.x = at + (kind == "moto" || kind == "dirt" || kind == "bike" ? 1.5f : row.wide / 2), at = 2 * one->position.x - at;
                else one->position.x = at + row.wide / 3.2f, at += row.wide / 1.6f;
            }
            const Box all = box_of(*line);
            for (const bool night : {false, true}) {
                _yard->night(night);
                for (Car* car : line->all<Car>()) car->set_lights(night, false);
                _yard->frame(all, 0, 0.10f, 0.98f);
                co_await drawn(3);
                const Image seen = view::picture();
                // Cuts away the empty yard above and below a long row. A row 27 m long and 1.5 m
                // high, in a picture 1600 wide, keeps 1600 * (0.0667 + 0.05) = 186 lines, but no
                // more than the picture has. The cut is centred because frame looks at the middle
                // of the box.
                const int high = std::min(seen.height(), int(float(seen.width()) * (all.size.y / all.size.x * 1.2f + 0.05f)));
                strips.push_back(seen.cut({{0, float(seen.height() - high) / 2}, {float(seen.width()), float(high)}}));
            }
            line->retire();
        }
    int high = 0;                                        // day on the left, night on the right
    // Strips come in pairs, day then night, cut to the same height from the same box, so the even
    // ones alone give the height of the sheet.
    for (size_t k = 0; k < strips.size(); k += 2) high += strips[k].height();
    Image sheet(strips[0].width() * 2, high);
    high = 0;
    for (size_t k = 0; k < strips.size(); k += 2) {
        sheet.put(strips[k], 0, high, false), sheet.put(strips[k + 1], strips[k].width(), high, false);
        high += strips[k].height();
    }
    _save(sheet, "vehicles");
}
