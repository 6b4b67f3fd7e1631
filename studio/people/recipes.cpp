#include "studio/crafts.h"
#include "studio/people/cast.h"
#include "studio/people/clips.h"
#include "studio/people/rules.h"
#include "studio/studio.h"

namespace {

using Family = std::vector<Clip> (*)();
struct Source { const char* file; Family make; };
constexpr Source FAMILIES[] = {
    {"clips_gaits", gait_clips},     {"clips_idles", idle_clips}, {"clips_guns", gun_clips},   {"clips_strikes", strike_clips},
    {"clips_hurt", hurt_clips},      {"clips_rises", rise_clips}, {"clips_stunts", stunt_clips},
};

// What the one body without a graph of its own plays.
gltf::Model soldier() {
    gltf::Model model;
    add_rig(model);
    const auto add = [&](Clip clip, const char* name) {
        clip.name = name;
        check_clip(clip);
        model.clips.push_back(std::move(clip));
    };
    Gait walk{"Walk", 1.67f, 1.04f, 0.59f, 20, 50, 0.055f, 0.018f, 0.028f, 9, 6, 1, 24, 14, 0.008f, 0.065f};
    Gait run{"Run", 4.30f, 0.66f, 0.30f, 5, 50, 0.190f, 0.030f, 0.010f, 10, 5, 10, 36, 84, 0.040f, 0.065f};
    add(clip_of(walk), "Walk");
    add(clip_of(run), "Run");
    for (Clip& clip : idle_clips())
        if (clip.name == "breathing_idle") add(std::move(clip), "Idle");
    return model;
}

}  // namespace

void crowd_men_recipes(OrderBook& book), crowd_women_recipes(OrderBook& book), uniform_recipes(OrderBook& book),
    arena_recipes(OrderBook& book), hero_recipes(OrderBook& book);

void people_recipes(OrderBook& book) {
    crowd_men_recipes(book), crowd_women_recipes(book), uniform_recipes(book), arena_recipes(book), hero_recipes(book);
    book.add({"people/soldier", {}, [](Shelf& shelf) { shelf.put("assets/models/soldier.glb", soldier().bytes()); }});

    // The hero's model brings the library from which everybody borrows.
    book.add({"people/tb_tolv", {"studio/people/heroes.cpp"}, [](Shelf& shelf) {
        gltf::Model model = model_of(ray());
        check_body("tb_tolv", model);
        std::vector<std::string> names;
        for (const Source& family : FAMILIES)
            for (Clip& clip : family.make()) {
                names.push_back(clip.name);
                if (clip.name.starts_with("mx_")) continue;
                check_clip(clip);
                model.clips.push_back(std::move(clip));
            }
        check_clip_names(names);
        shelf.put("assets/models/tb_tolv.glb", model.bytes());
    }});

    for (const Source& family : FAMILIES)
        book.add({std::string("people/") + family.file, {}, [make = family.make](Shelf& shelf) {
            for (Clip& clip : make()) {
                if (!clip.name.starts_with("mx_")) continue;
                check_clip(clip);
                gltf::Model model;
                add_rig(model);
                const std::string path = "assets/anim/" + clip.name + ".glb";
                model.clips.push_back(std::move(clip));
                shelf.put(path, model.bytes());
            }
        }});
}
