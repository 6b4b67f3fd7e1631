#include "studio/crafts.h"
#include "studio/people/cast.h"
#include "studio/people/clips.h"
#include "studio/studio.h"

namespace {

using Family = std::vector<Clip> (*)();
struct Source { const char* file; Family make; };
constexpr Source FAMILIES[] = {
    {"clips_gaits", gait_clips},     {"clips_idles", idle_clips}, {"clips_guns", gun_clips},   {"clips_strikes", strike_clips},
    {"clips_hurt", hurt_clips},      {"clips_rises", rise_clips}, {"clips_stunts", stunt_clips},
};

}  // namespace

void people_recipes(OrderBook& book) {
    // The hero's model brings the library from which everybody borrows.
    book.add({"people/tb_tolv", {}, [](Shelf& shelf) {
        gltf::Model model = model_of(ray());
        for (const Source& family : FAMILIES)
            for (Clip& clip : family.make())
                if (!clip.name.starts_with("mx_")) model.clips.push_back(std::move(clip));
        shelf.put("assets/models/tb_tolv.glb", model.bytes());
    }});

    for (const Source& family : FAMILIES)
        book.add({std::string("people/") + family.file, {}, [make = family.make](Shelf& shelf) {
            for (Clip& clip : make()) {
                if (!clip.name.starts_with("mx_")) continue;
                gltf::Model model;
                add_rig(model);
                const std::string path = "assets/anim/" + clip.name + ".glb";
                model.clips.push_back(std::move(clip));
                shelf.put(path, model.bytes());
            }
        }});
}
