/*
 * Puts together what the people share: a base of skin, eyes and hair, cloth, sneakers and coats,
 * and the order that turns a person into a checked model file. Several steps change the part
 * pushed last or the skin at parts[0], so the order of pushing matters.
 */
#include "studio/people/cast.h"

#include "studio/people/rules.h"
#include "studio/studio.h"

namespace {

// The game dyes the crowd's hair, so its picture is pale. Whom nobody dyes keeps the natural colour.
void bleach(Part& hair, const Looks& looks) {
    constexpr uint32_t PALE = 0xb8ac9e;
    const auto usual = [](uint32_t color) { return hair_color({.hair = color}, 0.5f); };
    const Color natural = usual(looks.hair), pale = usual(PALE);
    // Pale picture times dye gives the natural colour again, channel by channel.
    const Vec3 dye{natural.r / pale.r, natural.g / pale.g, natural.b / pale.b};
    // Starts at 1, so only a dye above 1 is scaled down, all channels alike to keep the hue: {1.2,
    // 0.9, 0.6} becomes {1, 0.75, 0.5}.
    const float most = std::max({1.0f, dye.x, dye.y, dye.z});            // no material may be brighter than its picture
    hair.dye = {dye.x / most, dye.y / most, dye.z / most, 1};
    hair.paint = [](Vec3 p, Vec3) { return hair_color({.hair = PALE}, p); };
}

}  // namespace

Person someone(const std::string& kind, const std::string& name, Body body, const Looks& looks, const Hair& style, float skin_from) {
    Person person{.kind = kind, .triangles = 9000, .middle = 2600};
    person.parts.push_back(skin_part(body, looks, name + "_Skin", name + "_Skin", skin_from < 0.5f ? 0.36f : 0.30f, skin_from));
    person.parts.push_back(eyes_part(body, looks, name + "_Eyes", name + "_Eyes"));
    if (style.locks || style.cap > 0) {
        person.parts.push_back(hair_part(body, looks, style, name + "_Hair", name + "_Hair"));
        if (kind != "tb_tolv" && kind != "tb_dre" && kind != "michelle") bleach(person.parts.back(), looks);
        const auto bare = person.parts[0].paint;    // between the locks one sees roots, not skin
        // Calls the old paint from a copy, and holds copies of body, style and looks, since it
        // runs after this function has returned.
        person.parts[0].paint = [=](Vec3 p, Vec3 n) {
            const Color skin = bare(p, n);
            return p.y < 1.55f ? skin : mixed(skin, hex(looks.hair) * 0.8f, 0.9f * scalp(style, body->in_face(p)));
        };
    }
    return person;
}

Part dyed(const std::string& mesh, Field form, const Box& box, float share,
    Color color) { return cloth_part(mesh, std::move(form), box, color, share); }

void add_sneakers(Person& person, Body body, const std::string& name, float share) {
    // The larger distance wins, which cuts away all below 12 mm and leaves that room to the soles.
    const Field uppers = [shoe = shoes(body, SNEAKER)](Vec3 p) { return std::max(shoe(p), 0.012f - p.y); };
    person.parts.push_back(dyed(name + "_Sneakers", uppers, FEET_BOX, 0.6f * share));
    person.parts.push_back(trim_part(name + "_Soles", soles(body), FEET_BOX, hex(0xf4f1e8), 0.4f * share, 0.7f, 0));
    person.parts.back().cell = 0.004f;
}

Part tailored(const std::string& mesh, const Top& cut, Body body, Field inner, float share) {
    Part coat = dyed(mesh, top(body, cut, std::move(inner)), TOP_BOX, share);
    // Darkest, at half the brightness, within 1 mm of the lapel's edge, fading out by 3.5 mm.
    coat.paint = [cut, cloth = coat.paint](Vec3 p, Vec3 out) { return cloth(p, out) * (1 - 0.5f * step_up(0.0035f, 0.001f, std::abs(lapel(cut, p)))); };
    return coat;
}

void add_halves(Person& person, const Part& coat, const std::string& left, const std::string& right) {
    for (const bool is_left : {true, false}) {
        Part half = coat;
        half.mesh = half.material = is_left ? left : right;
        half.share = coat.share / 2;
        // Each half reaches two cells past x = 0, so the two overlap at the seam. A box from -0.5
        // to 0.5 with cells of 0.005 gives -0.01 to 0.5 on the left and -0.5 to 0.01 on the right.
        const float over = 2 * coat.cell, end = coat.box.low.x + coat.box.size.x;
        half.box.low.x = is_left ? -over : coat.box.low.x;
        half.box.size.x = is_left ? end + over : over - coat.box.low.x;
        person.parts.push_back(std::move(half));
    }
}

void add_recipe(OrderBook& book, Person (*who)(), const std::string& kind, std::source_location where) {
    book.add({"people/" + kind, {}, [=](Shelf& shelf) {
        // The person is built when the order is carried out, not when it is written down.
        const gltf::Model model = model_of(who());
        check_body(kind, model);
        shelf.put("assets/models/" + kind + ".glb", model.bytes());
    }}, where);
}
