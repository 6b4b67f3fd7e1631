/*
 * Renders models, clips, effects and people to picture files, chosen by a name or pattern from the
 * command line. _take() finds what fits and awaits one task after another; each puts its subject
 * into the scene, lets the shared yard set the light and frame it, waits for drawn frames, copies
 * the picture into a sheet and hands that to _save(). The subject is retired before the next task
 * begins, as they all use the same place. Failures set _status, which becomes the exit code.
 */
#include "diagnostics/sheet.h"

#include "core/kit.h"
#include "core/ui_kit.h"
#include "diagnostics/yard.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/mixer.h"
#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/skeleton.h"
#include "platform/view.h"

#include <algorithm>
#include <filesystem>

namespace {

// Each ends in a slash, because names are simply appended; names_in() returns them relative to
// these folders.
const std::string MODELS = "assets/models/", CLIPS = "assets/anim/", ANIMALS = "assets/fauna/", FINE_PIECES = "art/hq_t404/kit/";

// "*" stands for any letters.
bool fits(std::string_view name, std::string_view pattern) {
    // The whole name must be used up. "car_*" on "car_taxi" matches four letters one by one, then
    // the star tries to skip 0, 1, 2 and so on until skipping all of "taxi" leaves nothing on
    // either side.
    if (pattern.empty()) return name.empty();
    if (pattern.front() != '*') return !name.empty() && name.front() == pattern.front() && fits(name.substr(1), pattern.substr(1));
    for (size_t skipped = 0; skipped <= name.size(); ++skipped)
        if (fits(name.substr(skipped), pattern.substr(1))) return true;
    return false;
}

std::vector<std::string> names_in(const std::string& folder, std::string_view pattern) {
    std::vector<std::string> found;
    std::error_code none;
    // Given an error code, the iterator starts at its end when the folder cannot be opened, so a
    // missing folder yields no names instead of an exception.
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder, none)) {
        if (file.path().extension() != ".glb") continue;
        // Subfolders stay in the name, as in "houses/...", which _take() relies on to tell the
        // families of houses.
        std::string name = std::filesystem::relative(file.path(), folder).replace_extension().string();
        if (fits(name, pattern)) found.push_back(std::move(name));
    }
    // Directories are listed in no set order; sorting keeps sheets and line-ups the same from run
    // to run.
    std::sort(found.begin(), found.end());
    return found;
}

int triangles(const Node& model) {
    size_t corners = 0;
    // An indexed surface shares points, so its indices are counted: 4 points with 6 indices are 6
    // corners, or 2 triangles. Without indices the points themselves are the corners.
    for (const Visual* visual : model.all<Visual>())
        if (visual->mesh)
            for (const Surface& surface : visual->mesh->surfaces()) corners += surface.indices.empty() ? surface.points.size() : surface.indices.size();
    return int(corners / 3);
}

// The parent takes ownership and the caller gets a plain pointer for retiring it later. A box
// measured before this call would be out of date, since the model is moved up or down here.
Node* stand(Node* in, std::unique_ptr<Node> model) {
    Node* const node = in->add(std::move(model));
    const Box box = box_of(*node);
    node->position.y -= box.low.y;               // on the ground, wherever its origin is
    return node;
}

}  // namespace

void Sheet::entered() { _take(); }

Task Sheet::_take() {
    const std::string asked = run::option("--sheet=").value_or("");
    const bool seats = run::flag("--seatcheck") || run::option("--seatcheck=");
    if (asked == "vehicles" || seats) {
        Yard yard(this);
        // The yard lives in this coroutine's frame, so _yard holds only while _take() runs.
        // Whatever uses it has to be awaited here and not merely started.
        _yard = &yard;
        if (seats) co_await _seats(run::option("--seatcheck=").value_or(""));
        else co_await _garage();
        scene::quit(_status);
        co_return;
    }
    std::vector<std::string> models = names_in(MODELS, asked), clips = names_in(CLIPS, asked), animals = names_in(ANIMALS, asked), pieces = names_in(FINE_PIECES, asked);
    std::vector<std::string> effects = Sheet::effects(), acts = Sheet::acts(), fights = Sheet::fights();
    // These names come from lists and not from files, so they are put through the same pattern
    // here.
    for (auto* names : {&effects, &acts, &fights}) std::erase_if(*names, [&](const std::string& name) { return !fits(name, asked); });
    if (models.empty() && clips.empty() && animals.empty() && pieces.empty() && effects.empty() && acts.empty() && fights.empty()) {
        say("No model or clip is called \"%s\". There are:", asked.c_str());
        for (const std::string& folder : {MODELS, CLIPS, ANIMALS, FINE_PIECES})
            for (const std::string& name : names_in(folder, "*")) say("  %s", name.c_str());
        for (const auto& names : {Sheet::effects(), Sheet::acts(), Sheet::fights()})
            for (const std::string& name : names) say("  %s", name.c_str());
        scene::quit(1);
        co_return;
    }
    Yard yard(this);
    _yard = &yard;
    // Things come first and people last, both still sorted. models must not grow or shrink after
    // this, or first_person would no longer be valid.
    const auto first_person = std::stable_partition(models.begin(), models.end(), [](const std::string& name) { return !_is_person(name); });
    const std::vector<std::string> things(models.begin(), first_person);
    for (const std::string& name : animals) co_await _four_sides(name, ANIMALS);
    for (const std::string& name : pieces) co_await _four_sides(name, FINE_PIECES);
    const auto is_family = [](const std::string& name) { return name.starts_with("houses/"); };
    for (const std::string& name : things) {
        if (is_family(name)) co_await _houses(name);
        else co_await _four_sides(name, MODELS), co_await _pieces(name), co_await _vehicle(name);
    }
    if (things.size() > 1 && !is_family(things[0])) co_await _line_up(things);
    // With --clip= the models are shown as film strips further down, people included, and the
    // faces are left out.
    if (!run::option("--clip=")) co_await _faces({first_person, models.end()});
    for (const std::string& name : clips) co_await _strip(name);
    for (const std::string& name : effects) co_await _effect(name);
    // Here --body= is a pattern that picks several people, while _strip() takes it as the name of
    // one body.
    const std::string who = run::option("--body=").value_or("*");
    std::vector<std::string> people = names_in(MODELS, "tb_*");
    people.push_back("female");                  // the one who only walks
    std::erase_if(people, [&](const std::string& name) { return name == "tb_guns" || !fits(name, who); });
    for (const std::string& name : acts) co_await _act(name, people);
    for (const std::string& name : fights) co_await _fight(name);
    if (run::option("--clip="))
        for (const std::string& name : models) co_await _strip(name);
    scene::quit(_status);
}

// The names are taken by value, here and in the other tasks, because a coroutine keeps its own
// copy across each co_await, where a reference could outlive its string.
Task Sheet::_four_sides(std::string name, std::string folder) {
    constexpr int SIDES = 4;
    auto loaded = load_model(folder + name + ".glb");
    if (!loaded) {
        _status = 1;
        co_return;
    }
    Node* const model = stand(this, std::move(loaded));
    // &= can only hide: a node that was already invisible stays so.
    for (Node* kit : model->all<Node>()) kit->visible &= !kit->name.starts_with("KitSWAT");      // few vans wear it
    const Box box = box_of(*model);
    Image sheet;
    for (int row = 0; row < 2; ++row) {
        _yard->night(row == 1);
        for (int side = 0; side < SIDES; ++side) {
            _yard->frame(box, 0.45f + float(side) * PI / 2);
            // The first picture after a change between day and night waits three frames, the other
            // sides one.
            co_await drawn(side == 0 ? 3 : 1);
            const Image seen = view::picture();
            const int width = seen.width() / 2, height = seen.height() / 2;
            // The size of a picture is known only once there is one. A view of 1280 x 720 gives
            // cells of 640 x 360 and a sheet of 2560 x 720.
            if (!sheet.width()) sheet = Image(width * SIDES, height * 2);
            sheet.put(seen.resized(width, height), side * width, row * height, false);
        }
    }
    say("%s: %.2f x %.2f x %.2f m, %d triangles", name.c_str(), double(box.size.x), double(box.size.y), double(box.size.z), triangles(*model));
    _save(sheet, name);
    model->retire();
}

// Everything in one row, on one scale.
Task Sheet::_line_up(std::vector<std::string> names) {
    Node* const row = add("Row");
    float at = 0;
    for (const std::string& name : names) {
        auto loaded = load_model(MODELS + name + ".glb");
        if (!loaded) continue;
        Node* const model = stand(row, std::move(loaded));
        const Box box = box_of(*model);
        // Moves the model's left edge to "at", wherever its origin is. The gap after it is 15 % of
        // its length but at least 0.4: 0.6 after a length of 4, 0.4 after one of 2.
        model->position.x += at - box.low.x;
        at += box.size.x + std::max(0.4f, box.size.x * 0.15f);
    }
    Image sheet;
    const Box all = box_of(*row);
    for (int night = 0; night < 2; ++night) {
        _yard->night(night == 1);
        _yard->frame(all, 0, 0.12f, 0.95f);
        co_await drawn(3);
        const Image seen = view::picture();          // long rows leave much sky and ground
        // The band that is kept follows the shape of the row: 40 long and 3 high in a view 1280
        // wide gives 1280 * (0.075 * 1.6 + 0.08) = 256. It is cut from the middle and never higher
        // than the picture.
        const int high = std::min(seen.height(), int(float(seen.width()) * (all.size.y / all.size.x * 1.6f + 0.08f)));
        if (!sheet.width()) sheet = Image(seen.width(), high * 2);
        sheet.put(seen.cut({{0, float(seen.height() - high) / 2}, {float(seen.width()), float(high)}}), 0, night * high, false);
    }
    std::string name = run::option("--sheet=").value_or("") + "_lineup";
    // The pattern becomes part of a file name, so its stars go: "car_*" is saved as "car__lineup".
    std::erase(name, '*');
    _save(sheet, name);
    row->retire();
}

// A clip on a body, evenly spaced in time, from the side and from ahead.
Task Sheet::_strip(std::string name) {
    // A model of that name plays its own clips; otherwise the name is a clip file, whose clips are
    // lent to the body from --body=.
    const bool own_body = files::exists(MODELS + name + ".glb");
    const std::string body = own_body ? name : run::option("--body=").value_or("tb_tolv");
    auto loaded = load_model(MODELS + body + ".glb");
    auto lender = own_body ? nullptr : load_model(CLIPS + name + ".glb");
    Skeleton* const bones = loaded ? loaded->find<Skeleton>("*") : nullptr;
    const Skeleton* const from = own_body ? bones : lender ? lender->find<Skeleton>("*") : nullptr;
    // Checked before anything is put into the scene, so there is nothing to retire on this way
    // out. The message blames the body if it lacks a skeleton, else the source of the clips.
    if (!bones || !from || !from->clips || from->clips->empty()) {
        warn("%s cannot be shown: %s has no %s", name.c_str(), bones ? name.c_str() : body.c_str(), bones ? "clips" : "skeleton");
        _status = 1;
        co_return;
    }
    bones->clips = from->clips;
    // The sheet owns the model from here on and "loaded" is empty; bones still points into the
    // same tree.
    Node* const model = stand(this, std::move(loaded));
    const std::string wanted = run::option("--clip=").value_or("*");
    // At least 2, because a clip that does not loop is divided by pictures - 1 below. Text that is
    // no number reads as 0 and so becomes 2.
    const int pictures = std::clamp(std::atoi(run::option("--frames=").value_or("8").c_str()), 2, 24);
    _yard->night(false);
    Mixer* const mixer = bones->add<Mixer>();
    mixer->by_hand = true;
    Mixer::Part* const shown = mixer->clip("shown", "");
    mixer->output(shown);
    bool any = false;
    std::string all;
    for (const auto& [clip_name, clip] : *bones->clips) {
        all += " " + clip_name;
        if (!fits(clip_name, wanted)) continue;
        any = true;
        shown->clip = clip_name;
        Image sheet;
        for (int k = 0; k < pictures; ++k) {
            // A loop ends where it began, so its last picture stops one step short: 8 pictures of
            // 2 s run from 0 to 1.75. Other clips show their very end: 8 pictures of 1.4 s run
            // from 0 to 1.4.
            mixer->seek(shown, clip->length * float(k) / float(clip->loops ? pictures : pictures - 1));
            mixer->advance(0);
            for (int row = 0; row < 2; ++row) {
                const int hip = std::max(bones->bone("mixamorig_Hips"), 0);
                // The frame follows the hips over the ground, so a walking body stays in the
                // picture, but its height is fixed from 0 to 2.1: a jump or a crouch remains
                // visible.
                const Vec3 middle_of = bones->world_place() * bones->global(hip).origin;
                _yard->frame({{middle_of.x - 0.9f, 0, middle_of.z - 0.9f}, {1.8f, 2.1f, 1.8f}}, row ? 0.35f : PI / 2, 0.08f, 1.25f);
                co_await drawn(k == 0 && row == 0 ? 3 : 1);
                const Image seen = view::picture();
                const int height = seen.height() / 2, width = height * 3 / 4;
                const Image small = seen.resized(seen.width() / 2, height);
                if (!sheet.width()) sheet = Image(width * pictures, height * 2);
                // Only the middle of the half-size picture is kept, three quarters as wide as
                // high: of 640 x 360 that is 270 x 360, starting at 185.
                sheet.put(small.cut({{float(small.width() - width) / 2, 0}, {float(width), float(height)}}), k * width, row * height, false);
            }
        }
        say("%s / %s: %.2f s%s, %d tracks", name.c_str(), clip_name.c_str(), double(clip->length), clip->loops ? ", loops" : "", int(clip->tracks.size()));
        _save(sheet, name + "_" + clip_name);
    }
    // The comma keeps both steps under the if. "all" was gathered before the pattern was tried, so
    // it names each clip there is.
    if (!any) warn("%s has no clip %s, but%s", name.c_str(), wanted.c_str(), all.c_str()), _status = 1;
    model->retire();
}

void Sheet::_save(const Image& sheet, const std::string& name) {
    std::string file = name;
    // A slash would ask for a subfolder, so "houses/..." becomes "houses_...".
    std::replace(file.begin(), file.end(), '/', '_');
    const std::string path = run::option("--outdir=").value_or("shots") + "/" + file + ".png";
    // A sheet that never got a picture has no width and counts as failed, just like one that
    // cannot be written.
    if (sheet.width() && sheet.save(path)) return say("SHEET saved %s", path.c_str());
    say("SHEET failed %s", path.c_str());
    _status = 1;
}
