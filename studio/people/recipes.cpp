/*
 * Fills the order book with the orders that make and check people. An order is a name, the list of
 * what it depends on, and a function that puts files on the shelf or merely checks something.
 * Clips whose names begin with mx_ or zg_ get files of their own, made by one order per family;
 * the rest travel in the tb_tolv model, once the library as a whole has been checked. The orders
 * for fit, touch, measures and files write nothing and list other orders among their sources,
 * because they test what those make.
 */
#include "characters/clip_names.h"
#include "studio/crafts.h"
#include "studio/people/cast.h"
#include "studio/people/clips.h"
#include "studio/people/measures.h"
#include "studio/people/rules.h"
#include "studio/studio.h"

#include "platform/print.h"

namespace {

using Family = std::vector<Clip> (*)();
struct Source { const char* file; Family make; };
// The sources of tb_tolv and of the fittings, the library, the list behind people/files and the
// orders for single clips are all drawn from this table, so a family added here joins each of
// them.
constexpr Source FAMILIES[] = {
    {"clips_gaits", gait_clips},     {"clips_idles", idle_clips}, {"clips_guns", gun_clips},   {"clips_strikes", strike_clips},
    {"clips_hurt", hurt_clips},      {"clips_rises", rise_clips}, {"clips_stunts", stunt_clips},
};

// All others live in the hero's model.
bool has_file(const Clip& clip) { return clip.name.starts_with("mx_") || clip.name.starts_with("zg_"); }

// What the one body without a graph of its own plays.
gltf::Model soldier() {
    gltf::Model model;
    add_rig(model);
    const auto add = [&](Clip clip, const char* name) {
        // The new name must come before the check, since check_clip picks many of its rules by
        // name. Those on tracks apply whatever a clip is called.
        clip.name = name;
        check_clip(clip);
        model.clips.push_back(std::move(clip));
    };
    Gait walk{"Walk", 1.67f, 1.04f, 0.59f, 20, 53, 0.055f, 0.028f, 0.028f, 9, 6, 1, 24, 14, 0.003f, 0.065f};
    Gait run{"Run", 4.30f, 0.66f, 0.30f, 5, 50, 0.190f, 0.030f, 0.010f, 10, 5, 10, 36, 84, 0.040f, 0.065f};
    add(clip_of(walk), "Walk");
    add(clip_of(run), "Run");
    for (Clip& clip : idle_clips())
        if (clip.name == "mx_idle_cool") add(std::move(clip), "Idle");
    return model;
}

// Whoever plays no clips isn't made anew when a clip changes.
std::vector<std::string> sources(std::initializer_list<const char*> clips) {
    // These go into clips of whatever family. With clips_idles as the argument the list has ten
    // entries: two headers, seven tools and studio/people/clips_idles.cpp at the end.
    std::vector<std::string> files{"src/characters/clip_names.h", "src/player/combat_moves.h"};
    for (const char* tool : {"clips", "course_rules", "gait", "grip", "loop_rules", "rules", "stance"}) files.push_back(format("studio/people/%s.cpp", tool));
    for (const char* clip : clips) files.push_back(format("studio/people/%s.cpp", clip));
    return files;
}

constexpr const char* DRESSED[] = {"tb_tolv", "tb_nico", "tb_roxy", "tb_deacon", "tb_dre", "tb_street", "tb_tourist", "tb_tourist_w", "tb_beach_w",
    "tb_business", "tb_biz_w", "tb_boss", "tb_brute", "tb_gang", "tb_hoody", "tb_police", "tb_cop", "tb_swat", "tb_swat2", "michelle"};

}  // namespace

void crowd_men_recipes(OrderBook& book), crowd_women_recipes(OrderBook& book), uniform_recipes(OrderBook& book),
    arena_recipes(OrderBook& book), hero_recipes(OrderBook& book), hair_recipes(OrderBook& book), shade_recipes(OrderBook& book);

void people_recipes(OrderBook& book) {
    hero_recipes(book);    // they take longest
    hair_recipes(book), shade_recipes(book);
    crowd_men_recipes(book), crowd_women_recipes(book), uniform_recipes(book), arena_recipes(book);
    book.add({"people/soldier", sources({"clips_idles"}), [](Shelf& shelf) { shelf.put("assets/models/soldier.glb", soldier().bytes()); }});

    // The hero's model brings the library from which everybody borrows.
    std::vector<std::string> all = sources({"heroes"});
    for (const Source& family : FAMILIES) all.push_back(format("studio/people/%s.cpp", family.file));
    book.add({"people/tb_tolv", all, [](Shelf& shelf) {
        gltf::Model model = model_of(ray());
        check_body("tb_tolv", model);
        std::vector<Clip> library;
        for (const Source& family : FAMILIES)
            for (Clip& clip : family.make()) library.push_back(std::move(clip));
        // This needs the clips that get their own files as well, because check_library looks for
        // mx_ and zg_ names and compares clips with one another. It must run before the loop
        // below, which moves clips out and leaves emptied ones behind.
        check_library(library);
        for (Clip& clip : library) {
            if (has_file(clip)) continue;
            check_clip(clip);
            model.clips.push_back(std::move(clip));
        }
        shelf.put("assets/models/tb_tolv.glb", model.bytes());
    }});

    // Nothing comes of it but the word that the clothes fit.
    std::vector<std::string> tried_on = sources({"fit"});
    for (const Source& family : FAMILIES) tried_on.push_back(format("studio/people/%s.cpp", family.file));
    for (const std::string kind : DRESSED) {
        std::vector<std::string> from = tried_on;
        // The person's own order becomes a source of the fitting: people/fit_tb_cop depends on
        // people/tb_cop. The lambda copies `kind`, which is gone after its round.
        from.push_back("people/" + kind);
        book.add({"people/fit_" + kind, from, [=](Shelf&) { check_fit(kind); }});
    }

    // Nor of this, but the word that blows land.
    std::vector<std::string> fighters = sources({"touch", "clips_strikes", "clips_idles"});
    for (const char* man : {"people/tb_tolv", "people/tb_street"}) fighters.push_back(man);
    book.add({"people/touch", fighters, [](Shelf&) { check_touch(); }});

    // Nor of this, but that the files are what the game counts on.
    std::vector<std::string> measured{"studio/people/measures.cpp", "people/tb_mutant", "people/tb_zombie"};
    for (const char* kind : DRESSED) measured.push_back(format("people/%s", kind));
    book.add({"people/measures", measured, [measured](Shelf&) {
        // Entry 0 is a source file, so people begin at 1, and cutting off the seven characters of
        // the prefix turns people/tb_cop into tb_cop. Whoever is added to the list of sources is
        // thereby measured too.
        for (size_t i = 1; i < measured.size(); ++i) {
            const std::string kind = measured[i].substr(std::string("people/").size());
            check_file("assets/models/" + kind + ".glb", kind == "tb_tolv" ? 54 : 0);
            const std::vector<BodyPiece> body = pieces_of(kind);
            check_girth(kind, body), check_cloth(kind, body), check_dyes(kind, body);
        }
    }});

    std::vector<std::string> filed{"studio/people/measures.cpp", "people/soldier"};
    for (const Source& family : FAMILIES) filed.push_back(format("people/%s", family.file));
    book.add({"people/files", filed, [](Shelf&) {
        // The numbers agree with what is made here: soldier() packs Walk, Run and Idle, and a
        // clip's own file holds one.
        check_file("assets/models/soldier.glb", 3);
        for (const MxClip& clip : MX_CLIPS) check_file("assets/anim/mx_" + std::string(clip.name) + ".glb", 1);
        for (const std::string_view name : ZG_HOLDS) check_file("assets/anim/zg_" + std::string(name) + ".glb", 1);
    }});

    for (const Source& family : FAMILIES)
        book.add({format("people/%s", family.file), sources({family.file}), [make = family.make](Shelf& shelf) {
            for (Clip& clip : make()) {
                if (!has_file(clip)) continue;
                check_clip(clip);
                gltf::Model model;
                add_rig(model);
                // The path is put together before the move, because the clip takes its name along.
                const std::string path = "assets/anim/" + clip.name + ".glb";
                model.clips.push_back(std::move(clip));
                shelf.put(path, model.bytes());
            }
        }});
}
