// People at eye level and their faces close by, by day and by night: what a player sees of them.
#include "diagnostics/sheet.h"

#include "characters/humanoid.h"
#include "diagnostics/yard.h"

#include "platform/assets.h"
#include "platform/mixer.h"
#include "platform/run.h"
#include "platform/skeleton.h"
#include "platform/view.h"

#include <algorithm>

namespace {

// Having this bone is what makes a model a person for _is_person(), and so decides whether _take()
// treats it as a thing or sends it to _faces().
constexpr const char* HEAD = "mixamorig_Head";
constexpr size_t PEOPLE_A_SHEET = 6;

// What stands below another: a whole body, or a head and its collar.
struct Look { bool face, night; float heading; };
// From top to bottom of a column: two whole bodies, then three faces. _faces() reckons the height
// of its sheet from exactly these two and three, so both must change together.
constexpr Look LOOKS[] = {{false, false, 0.5f}, {false, true, PI - 0.5f}, {true, false, 0.3f}, {true, false, PI - 0.4f}, {true, true, -0.9f}};

// Dressed as the game dresses them, and still: the sheet moves them itself.
Node* dressed(Node* in, const std::string& kind) {
    // Mixers and modifiers are switched off after setup() has made them, and before _faces() adds
    // a mixer of its own, which would otherwise be switched off as well.
    Node* const person = in->add();
    Humanoid* const body = person->add<Humanoid>()->setup(kind);
    body->steps = false;
    for (Mixer* mixer : body->all<Mixer>()) mixer->active = false;
    for (Modifier* modifier : body->all<Modifier>()) modifier->active = false;
    return person;
}

}  // namespace

bool Sheet::_is_person(const std::string& name) {
    const auto model = load_model("assets/models/" + name + ".glb");
    const Skeleton* const bones = model ? model->find<Skeleton>("*") : nullptr;
    // bone() gives a negative number for a bone that is not there; a model that does not load is
    // no person either.
    return bones && bones->bone(HEAD) >= 0;
}

Task Sheet::_faces(std::vector<std::string> names) {
    const std::string pose = run::option("--pose=").value_or("mx_idle_cool"), near = run::option("--bone=").value_or("Head");
    const auto lender = load_model("assets/anim/" + pose + ".glb");
    for (size_t first = 0; first < names.size(); first += PEOPLE_A_SHEET) {
        // The last sheet is only as wide as it needs to be: 8 people make one of 6 and one of 2.
        const size_t here = std::min(PEOPLE_A_SHEET, names.size() - first);
        Image sheet;
        for (size_t column = 0; column < here; ++column) {
            const std::string& name = names[first + column];
            Node* const person = name.starts_with("tb_") ? dressed(this, name) : add(load_model("assets/models/" + name + ".glb"));
            Skeleton* const bones = person->find<Skeleton>("*");
            // Without a file for the pose the body keeps the clips it came with.
            if (lender) bones->clips = lender->find<Skeleton>("*")->clips;
            Mixer* const mixer = bones->add<Mixer>();
            mixer->by_hand = true;
            Mixer::Part* const shown = mixer->clip("shown", pose);
            mixer->output(shown);
            // Each column is 0.7 s further into the pose, from 0 to 3.5, so that neighbours do not
            // all stand alike.
            mixer->seek(shown, 0.7f * float(column));
            mixer->advance(0);
            int top = 0;
            for (const Look& look : LOOKS) {
                _yard->night(look.night);
                // --bone= is given without its prefix, as in LeftHand. An unknown one falls back
                // to the first bone of the skeleton.
                const Vec3 head = bones->world_place() * bones->global(std::max(0, bones->bone("mixamorig_" + near))).origin;
                // The box is centred on the bone sideways, but reaches 0.16 below it and 0.24
                // above.
                if (look.face) _yard->frame({head - Vec3{0.15f, 0.16f, 0.12f}, {0.30f, 0.40f, 0.24f}}, look.heading, 0.04f, 1.0f);
                else _yard->frame({{-0.25f, -0.02f, -0.25f}, {0.5f, 1.90f, 0.5f}}, look.heading, 0.03f, 1.0f);
                co_await drawn(top == 0 ? 3 : 1);
                const Image seen = view::picture();
                const int high = seen.height(), wide = high * 3 / 5;
                const int shown_high = look.face ? high * 3 / 5 : high;
                // In a view 720 high a column is 432 wide, a body takes 720 and a face the middle
                // 432, so the sheet is 1440 + 1296 = 2736 high, which is where "top" ends up after
                // the last look.
                if (!sheet.width()) sheet = Image(wide * int(here), high * 2 + high * 3 / 5 * 3);
                sheet.put(seen.cut({{float(seen.width() - wide) / 2, float(high - shown_high) / 2}, {float(wide), float(shown_high)}}),
                    int(column) * wide, top, false);
                top += shown_high;
            }
            person->retire();
            // All of them stand in the same place, so a frame passes after one is retired before
            // the next is added.
            co_await drawn(1);
        }
        _save(sheet, "people_" + names[first]);
    }
}
