/*
 * Holds the materials and the ready-made parts that the vehicle recipes put on their models.
 * paint_shop() fills the materials, and the pieces made here refer to them by name. Rounded things
 * such as seats, mirrors, dashboard and bumpers are written as forms, negative inside, and handed
 * over with a box that must enclose them; straight or turned things are slabs, plates, tubes and
 * profiles. wheel() and steering_wheel() add their own nodes, while the other parts go into Body
 * or a door. door_handle() and side_slats() ask flank() where the skin is.
 */
#include "studio/vehicles/fittings.h"

#include <algorithm>

// Sets the materials by name in several passes, and later ones add to or replace what the table
// gave. A recipe that wants another colour, as for Interior, has to change it after this call.
void paint_shop(gltf::Model& model) {
    // A coat of 0 means no clear lacquer over the colour.
    struct Pot { const char* name; Color color; float rough, metal, coat, coat_rough; };
    constexpr Pot POTS[] = {
        {"Paint",       {0.62f, 0.12f, 0.14f}, 0.40f, 0.08f, 0.75f, 0.12f},    // the game mixes its own colour in
        {"TaxiYellow",  {0.95f, 0.68f, 0.10f}, 0.40f, 0.05f, 0.75f, 0.12f},
        {"PoliceWhite", {0.92f, 0.93f, 0.93f}, 0.40f, 0.05f, 0.75f, 0.12f},
        {"PoliceBlack", {0.06f, 0.06f, 0.07f}, 0.40f, 0.05f, 0.75f, 0.12f},
        {"Chrome",      {0.90f, 0.91f, 0.93f}, 0.12f, 1.0f, 0, 0},
        {"Alloy",       {0.78f, 0.79f, 0.81f}, 0.32f, 0.9f, 0, 0},
        {"Trim",        {0.11f, 0.11f, 0.12f}, 0.55f, 0, 0, 0},                // rubber strips, bumpers, grilles
        {"Seal",        {0.03f, 0.03f, 0.03f}, 0.95f, 0, 0, 0},                // what one sees in a joint
        {"Underside",   {0.07f, 0.07f, 0.07f}, 0.95f, 0, 0, 0},
        {"Tire",        {0.12f, 0.12f, 0.125f}, 0.9f, 0, 0, 0},
        {"Interior",    {0.42f, 0.32f, 0.25f}, 0.85f, 0, 0, 0},
        {"Dash",        {0.17f, 0.15f, 0.14f}, 0.7f, 0, 0, 0},
        {"Canvas",      {0.86f, 0.81f, 0.70f}, 0.9f, 0, 0, 0},
        {"Rescue",      {0.86f, 0.20f, 0.12f}, 0.40f, 0, 0.6f, 0.12f},
        {"Gold",        {0.90f, 0.70f, 0.26f}, 0.30f, 0.7f, 0, 0},
        {"Shutter",     {0.72f, 0.73f, 0.75f}, 0.38f, 0.6f, 0, 0},
        {"Teal",        {0.10f, 0.60f, 0.62f}, 0.35f, 0, 0.6f, 0.12f},
        {"Gelcoat",     {0.94f, 0.94f, 0.92f}, 0.22f, 0, 0.5f, 0.10f},
        {"Armour",      {0.30f, 0.31f, 0.26f}, 0.70f, 0.2f, 0, 0},
        {"Track",       {0.30f, 0.29f, 0.27f}, 0.75f, 0.3f, 0, 0},
        {"Gauges",      {0.30f, 0.42f, 0.36f}, 0.4f, 0, 0, 0},
        {"Mirror",      {0.62f, 0.68f, 0.74f}, 0.04f, 1.0f, 0, 0},
        {"Lens",        {0.80f, 0.80f, 0.78f}, 0.12f, 0, 0, 0},                // lamps that never shine
        {"Plate",       {0.93f, 0.92f, 0.86f}, 0.5f, 0, 0, 0},
        {"Exhaust",     {0.55f, 0.54f, 0.53f}, 0.45f, 0.9f, 0, 0},
    };
    for (const Pot& pot : POTS) {
        gltf::Material& m = model.material(pot.name);
        m.color = pot.color, m.rough = pot.rough, m.metal = pot.metal, m.coat = pot.coat, m.coat_rough = pot.coat_rough;
    }
    gltf::Material& glass = model.material("Glass");
    // Without BLEND a glTF material is opaque and the alpha of 0.19 would count for nothing.
    glass.color = {0.65f, 0.82f, 0.86f, 0.19f}, glass.rough = 0.06f, glass.way = gltf::Material::BLEND;

    // The table has already painted it; this adds only the glow.
    gltf::Material& dials = model.material("Gauges");      // one sees them through the rear window at night
    dials.glow = {0.30f, 0.95f, 0.62f}, dials.glow_energy = 0.35f;

    gltf::Material& disc = model.material("RotorDisc");
    disc.color = {0.2f, 0.2f, 0.2f, 0.15f}, disc.way = gltf::Material::BLEND;
    model.material("Track").picture.path = "assets/tex/tank_track.png";

    struct Lamp { const char* name; Color color, glow; };
    constexpr Lamp LAMPS[] = {
        {"Head",  {0.90f, 0.91f, 0.88f}, {1.0f, 0.88f, 0.62f}},
        {"Tail",  {0.62f, 0.05f, 0.06f}, {1.0f, 0.07f, 0.025f}},
        {"Amber", {0.92f, 0.48f, 0.08f}, {1.0f, 0.38f, 0.03f}},
        {"TaxiSign", {0.96f, 0.93f, 0.82f}, {1.0f, 0.38f, 0.03f}},
        {"LightbarRed", {0.75f, 0.04f, 0.04f}, {1.0f, 0.035f, 0.025f}},
        {"LightbarBlue", {0.06f, 0.14f, 0.75f}, {0.08f, 0.24f, 1.0f}},
    };
    for (const Lamp& lamp : LAMPS) {
        gltf::Material& m = model.material(lamp.name);
        m.color = lamp.color, m.glow = lamp.glow, m.glow_energy = 0.15f, m.rough = 0.12f;
        // As a string_view it is compared by its letters; two const char pointers would be
        // compared by address.
        const std::string_view name = lamp.name;
        // Head has a picture of its own, the sign has none, and the other lamps share that of the
        // tail lamp.
        if (name != "TaxiSign") m.picture.path = name == "Head" ? "assets/tex/lamp_head.png" : "assets/tex/lamp_tail.png";
    }
    model.material("Shutter").picture.path = "assets/tex/locker_shutter.png";
    model.material("Lens").picture.path = "assets/tex/lamp_tail.png";
    model.material("Plate").picture.path = "assets/tex/vehicle_plates.png";
    // In glTF the colour is multiplied with the picture, so the table's cream would tint the
    // plates; white leaves them as drawn.
    model.material("Plate").color = {1, 1, 1};
    const std::pair<const char*, const char*> LETTERS[] = {
        {"LiveryLetters", "assets/tex/vehicle_letters.png"}, {"ZG_Livery", "assets/models/car_police_zg_livery_T498.png"}};
    for (const auto& [name, sheet] : LETTERS) {
        gltf::Material& letters = model.material(name);
        // CUT keeps or drops each pixel whole, so letters need no sorting as blended glass does.
        letters.picture.path = sheet, letters.way = gltf::Material::CUT, letters.rough = 0.5f;
    }
}

// Builds one wheel around its middle in a node of its own. Nearly all of it is profiles turned
// about the axle, each a list of (distance outward, radius). A wheel counts as a right one only if
// its name ends in R and it stands at negative x. The name must not be empty, since its last
// letter is read.
void wheel(gltf::Model& model, const std::string& name, Vec3 middle, const WheelSize& size, const Detail& detail) {
    model.add(name, middle);
    const bool right = name.back() == 'R' && middle.x < 0;
    // Here w is half the width. A radius of 0.33 m gives a rim of 0.218 m.
    const float out = right ? -1 : 1, r = size.radius, w = size.width / 2, rim = r * 0.66f;
    const int sides = detail.round;
    const Piece tire{"Tire", name, PLAIN, false}, metal{"Alloy", name, PLAIN, false}, dark{"Underside", name, PLAIN, false},
        cap{"Chrome", name, HUBCAP, false}, boss{"Alloy", name, HUBCAP, false};
    // Lines are drawn from outside in for the left wheel; the right one is their mirror image.
    const auto spin = [&](const Piece& piece, std::vector<Vec2> line, float from = -PI / 2, float to = 1.5f * PI, int steps = 0) {
        for (Vec2& p : line) p.x *= out;
        // Mirroring turns the faces inside out; running through the points backwards turns them
        // out again.
        if (right) std::reverse(line.begin(), line.end());
        // Steps of 0 stand for a full set of sides; the slots of the hubcap ask for a single one.
        turned(model, piece, middle, line, steps ? steps : sides, from, to);
    };

    // The simple wheel: a tyre of few lines, a flat or slightly dished disc, and painted gaps
    // instead of real spokes.
    if (detail.plain() || !detail.joints) {
        if (detail.far()) spin(tire, {{w, rim}, {w, r * 0.97f}, {-w, r * 0.97f}});
        else spin(tire, {{w, rim}, {w, r * 0.97f}, {-w, r * 0.97f}, {-w, rim}});
        if (detail.far()) spin(metal, {{w * 0.9f, 0}, {w * 0.9f, rim}});
        else spin(metal, {{w * 0.85f, 0}, {w * 0.7f, rim * 0.5f}, {w * 0.9f, rim * 0.85f}}), spin(dark, {{w * 0.9f, rim * 0.85f}, {w * 0.9f, rim}});
        for (int i = 0; i < 5 && size.rim != Rim::HUBCAP; i++) {       // dark gaps: five spokes from afar, whatever it has
            // The half step puts the first gap at 36 degrees, with the others 72 degrees apart.
            const float a = 2 * PI * (i + 0.5f) / 5;
            const Vec3 across{0, std::cos(a), -std::sin(a)}, along{0, std::sin(a), std::cos(a)};
            // Takes both distances as parts of the rim's radius. The 4 mm keep the gap in front of
            // the disc, where it would otherwise flicker.
            const auto at = [&](float from, float off) { return middle + Vec3{(w * 0.9f + 0.004f) * out, 0, 0} + along * (rim * from) + across * (rim * off); };
            std::array<Vec3, 4> gap{at(0.34f, -0.08f), at(0.34f, 0.08f), at(0.80f, 0.34f), at(0.80f, -0.34f)};
            // Exchanging the second and fourth corner reverses the way around, as spin() does for
            // its lines.
            if (right) std::swap(gap[1], gap[3]);
            plate(model, dark, gap[0], gap[1], gap[2], gap[3]);
        }
        return;
    }
    // The near tyre has two grooves, between 0.24 and 0.34 of the half width on each side, 2.2% of
    // the radius deep: 7 mm at 0.33 m.
    if (detail.near())
        spin(tire, {{w * 0.80f, rim * 0.98f}, {w * 0.96f, rim * 1.08f}, {w, r * 0.85f}, {w * 0.93f, r * 0.965f}, {w * 0.72f, r},
                    {w * 0.34f, r}, {w * 0.32f, r * 0.978f}, {w * 0.26f, r * 0.978f}, {w * 0.24f, r}, {-w * 0.24f, r},
                    {-w * 0.26f, r * 0.978f}, {-w * 0.32f, r * 0.978f}, {-w * 0.34f, r},
                    {-w * 0.72f, r}, {-w * 0.93f, r * 0.965f}, {-w, r * 0.85f}, {-w * 0.8f, rim}});
    else
        spin(tire, {{w * 0.80f, rim * 0.98f}, {w, r * 0.85f}, {w * 0.78f, r}, {-w * 0.90f, r}, {-w * 0.95f, rim}});

    // How far out the rim's face stands. The profiles below are multiples of it, so the whole rim
    // moves with this number.
    const float face = w * 0.78f;
    switch (size.rim) {
        case Rim::HUBCAP: {
            // A pressed steel cap: bright ring, a belt of dark slots, and a domed middle.
            if (detail.near()) spin(metal, {{face * 0.8f, rim * 0.90f}, {face * 1.12f, rim * 0.97f}, {face * 1.05f, rim * 1.01f}});
            else spin(metal, {{face * 0.84f, rim * 0.90f}, {face * 1.05f, rim * 1.01f}});
            // Cap, belt and slots all carry the part HUBCAP, while the ring around them stays with
            // the wheel.
            if (detail.near()) spin(cap, {{face * 1.10f, 0}, {face * 1.08f, rim * 0.20f}, {face * 0.96f, rim * 0.34f}, {face * 0.86f, rim * 0.50f}});
            else spin(cap, {{face * 1.09f, 0}, {face * 0.86f, rim * 0.50f}});
            spin({"Alloy", name, HUBCAP, false}, {{face * 0.86f, rim * 0.50f}, {face * 0.99f, rim * 0.63f}, {face * 1.02f, rim * 0.80f}, {face * 0.84f, rim * 0.91f}});
            const int slots = detail.near() ? 14 : 10;
            for (int i = 0; i < slots; i++) {
                // A slot covers wide to both sides, together half of its share of the circle: with
                // 14 slots about 12.9 of 25.7 degrees.
                const float a = 2 * PI * i / slots, wide = 0.5f * PI / slots;
                // Lies a little further out than the belt, about 1% of face, so that the dark is
                // not buried in it.
                spin({"Underside", name, HUBCAP, false}, {{face * 1.006f, rim * 0.655f}, {face * 1.035f, rim * 0.775f}}, a - wide, a + wide, 1);
            }
            break;
        }
        default: {
            // Cast alloy: a dark well, and the face standing before it, open between the spokes.
            if (detail.near()) spin(metal, {{face * 0.5f, rim * 0.90f}, {face * 1.10f, rim * 0.93f}, {face * 1.14f, rim * 0.99f}, {face * 1.02f, rim * 1.01f}});
            else spin(metal, {{face * 0.5f, rim * 0.90f}, {face * 1.12f, rim * 0.93f}, {face * 1.04f, rim * 1.01f}});
            // The well lies at 0.30 of face, just behind the spokes' back edges at 0.32, and
            // closes what one sees between them.
            spin(dark, {{face * 0.30f, 0}, {face * 0.30f, rim * 0.91f}});
            const int spokes = size.rim == Rim::FIVE_SPOKES ? 5 : size.rim == Rim::FINS ? 16 : size.rim == Rim::MESH ? 10 : 6;
            const float share = size.rim == Rim::FINS ? 0.62f : size.rim == Rim::TRUCK ? 0.66f : 0.5f;
            // The near hub stays open inside 0.22 of the rim; the boss added after the spokes
            // covers that up to 0.23. The other hub is closed by itself.
            if (detail.near()) spin(metal, {{face * 0.94f, rim * 0.22f}, {face * 0.98f, rim * 0.36f}, {face * 0.4f, rim * 0.37f}});
            else spin(metal, {{face * 1.05f, 0}, {face * 0.97f, rim * 0.36f}});
            for (int i = 0; i < spokes; i++) {
                // Share is the part of the circle that the spokes fill. With five spokes and 0.5,
                // wide is 18 degrees.
                const float a = 2 * PI * i / spokes, wide = share * PI / spokes;
                const float in = rim * 0.34f, to = rim * 0.92f;
                const Vec3 across{0, std::cos(a), -std::sin(a)}, along{0, std::sin(a), std::cos(a)};
                // A plain wedge would be too thin at the hub and too broad at the rim, so the one
                // is widened and the other narrowed. Five spokes grow from 0.158 to 0.242 of the
                // rim in half width.
                const float half_in = in * std::sin(wide) * 1.5f, half_to = to * std::sin(wide) * 0.85f;
                const auto at = [&](float x, float along_it, float off) { return middle + Vec3{x * out, 0, 0} + along * along_it + across * off; };
                const float front_in = face * 0.97f, front_to = face * 1.04f, back = face * 0.32f;
                // Front and two flanks only. The back faces the well and gets no plate.
                std::vector<std::array<Vec3, 4>> faces = {
                    {at(front_in, in, -half_in), at(front_in, in, half_in), at(front_to, to, half_to), at(front_to, to, -half_to)},
                    {at(back, in, half_in), at(back, to, half_to), at(front_to, to, half_to), at(front_in, in, half_in)},
                    {at(back, to, -half_to), at(back, in, -half_in), at(front_in, in, -half_in), at(front_to, to, -half_to)}};
                for (auto& f : faces) {
                    if (right) std::swap(f[1], f[3]);
                    plate(model, metal, f[0], f[1], f[2], f[3]);
                }
            }
            if (detail.near()) spin(boss, {{face * 1.06f, 0}, {face * 1.04f, rim * 0.17f}, {face * 0.94f, rim * 0.23f}});
        }
    }
    // Closes the inner side for both kinds of rim; the simple wheel has returned before this.
    spin(dark, {{-face * 0.4f, rim * 0.99f}, {-face * 0.4f, 0}});      // the back of the rim
}

// One form for cushion, back and headrest, placed by the hips of whoever sits there. A larger lean
// tips the back further to the rear.
void seat(gltf::Model& model, Vec3 hips, float width, float floor, const Detail& detail, bool headrest, float lean) {
    const float top = hips.y - 0.10f, half = width / 2;      // the cushion gives way under a body by that much
    // Half the cushion's thickness. With 0.12 m down to the floor it is 0.06; from 0.15 m on it
    // stays at 0.075, and a low seat still keeps 0.025.
    const float thick = std::clamp((top - floor) / 2, 0.025f, 0.075f);
    const Form form = [=](Vec3 p) {
        // Taking thick off the height keeps the upper side at top + 0.02 however thick the cushion
        // is.
        const Vec3 q = p - Vec3{hips.x, top + 0.02f - thick, hips.z + 0.02f};
        // The rounding has to stay below the smallest half size, hence the min and the 0.98.
        float d = ::box(tilted(q, {}, 0.06f), {half, thick, 0.26f}, std::min(thick, 0.045f) * 0.98f);
        const Vec3 back = tilted(p - Vec3{hips.x, top, hips.z - 0.21f}, {}, -lean);
        d = joined(d, ::box(back - Vec3{0, 0.30f, -0.02f}, {half * 0.97f, 0.33f, 0.06f}, 0.05f), 0.05f);
        // Beyond 66% of the half width the seat swells by 16 mm, eased in over 5 cm so that no
        // step shows.
        const float bolster = std::abs(back.x) - half * 0.66f;
        if (bolster > 0) d -= 0.016f * smoothstep(0.0f, 0.05f, bolster);
        // A plain min keeps a crease between headrest and back, where joined() would melt them
        // together. They overlap by 1 cm.
        if (headrest) d = std::min(d, ::box(back - Vec3{0, 0.70f, -0.01f}, {half * 0.55f, 0.08f, 0.045f}, 0.035f));
        return d;
    };
    // The box grows with the width but not with the lean, so a back that leans much further would
    // need more room behind.
    shape(model, {"Interior", "Body", PLAIN, false}, form, {{hips.x - half - 0.03f, top - 0.17f, hips.z - 0.78f}, {width + 0.06f, 1.05f, 1.12f}}, detail, 0.004f);
}

// Lean is in radians from upright: at 0 the ring stands, at half a turn of PI it would lie flat.
// The node sits at the ring's middle, so that it turns about that point.
void steering_wheel(gltf::Model& model, Vec3 middle, float lean, const Detail& detail, float radius) {
    const Piece piece{"Dash", "Steering", PLAIN, false}, column{"Dash", "Body", PLAIN, false};
    model.add("Steering", middle);
    const Vec3 up{0, std::cos(lean), std::sin(lean)}, towards{0, std::sin(lean), -std::cos(lean)};    // the driver's eyes
    const int sides = detail.near() ? 24 : 12;
    std::vector<Vec3> ring;
    // One step more than there are sides: the last point repeats the first and closes the ring.
    for (int i = 0; i <= sides; i++) {
        const float a = 2 * PI * i / sides;
        ring.push_back(middle + Vec3{1, 0, 0} * (radius * std::cos(a)) + up * (radius * std::sin(a)));
    }
    tube(model, piece, ring, 0.012f, detail.near() ? 6 : 4);
    // Runs away from the driver, and belongs to Body so that it stays still when Steering turns.
    tube(model, column, {middle - towards * 0.02f, middle - towards * 0.30f - UP * 0.02f}, 0.022f, 5);
    // Each spoke is 0.94 of the radius long and centred at half of it, so it reaches from 0.03 to
    // 0.97.
    for (float x : {-0.5f, 0.5f}) slab(model, piece, middle + Vec3{x * radius, 0, 0} - towards * 0.008f, {0.94f * radius, 0.035f, 0.012f}, {lean, 0, 0});
    slab(model, piece, middle - towards * 0.004f, {0.11f, 0.07f, 0.03f}, {lean, 0, 0});
}

void number_plate(gltf::Model& model, Vec3 middle, bool rear, int number) {
    const float out = rear ? -1.0f : 1.0f, half_x = 0.152f, half_y = 0.076f;
    const Part part = rear ? PLAIN : BUMPER_F;               // in front it is screwed to the bumper, and goes with it
    slab(model, {"Trim", "Body", part, false}, middle, {0.33f, 0.17f, 0.012f});
    Field field = PLATES;
    if (number < 0) field = POLICE_PLATE;
    else field.at.at = {number % 2 * 256.0f, number / 2 % 4 * 128.0f};
    // The slab is 12 mm thick, so its surface lies 6 mm from the middle and the picture 1.5 mm
    // before that.
    const Vec3 face = middle + Vec3{0, 0, out * 0.0075f};
    // Starts at the upper left as seen by someone standing at that end of the car, and out flips
    // it for the rear; otherwise one of the two would read backwards.
    picture(model, field, {"", "Body", part}, face + Vec3{-out * half_x, half_y, 0}, {out * 2 * half_x, 0, 0}, {0, -2 * half_y, 0});
}

void mirror(gltf::Model& model, Vec3 foot, const std::string& paint, const Detail& detail) {
    if (detail.far()) return;
    const Vec3 middle = foot + Vec3{0.095f, 0.045f, -0.015f};
    const Form form = [=](Vec3 p) {
        // The shell gets deeper towards the car, by nearly 4 mm of half depth at its inner end.
        const float shell = ::box(p - middle, {0.080f, 0.048f, 0.035f + 0.12f * std::max(0.0f, middle.x + 0.08f - p.x) * 0.2f}, 0.022f);
        // The arm begins 3 cm inside the foot, so that its end is hidden in the door.
        return joined(shell, cone(p, foot - Vec3{0.03f, 0.02f, 0}, middle, 0.028f, 0.016f), 0.02f);
    };
    // In DoorL, so that it swings with the door.
    shape(model, {paint, "DoorL", MIRROR_L}, form, {foot - Vec3{0.08f, 0.08f, 0.08f}, {0.28f, 0.20f, 0.14f}}, detail, 0.0015f);
    const float x = 0.062f, y = 0.034f, z = -0.0362f;
    plate(model, {"Mirror", "DoorL", MIRROR_L}, middle + Vec3{-x, -y, z}, middle + Vec3{-x, y, z}, middle + Vec3{x, y, z}, middle + Vec3{x, -y, z});
}

// Board, hood over the dials, console and tunnel in one form. Its place along the car comes from
// the steering wheel, its depth from the firewall.
void dashboard(gltf::Model& model, Vec3 wheel, float half_width, float top, float firewall, const Detail& detail) {
    // Deep is half the depth, and mid is chosen so that the near edge stays at z - 0.11. With the
    // wheel at 0.40 and the firewall at 1.00, z is 0.70, deep 0.205, and the board reaches from
    // 0.59 to 1.00.
    const float z = wheel.z + 0.30f, deep = std::clamp((firewall - z + 0.11f) / 2, 0.08f, 0.36f), mid = z - 0.11f + deep;
    const float hood = std::min(deep * 0.7f, 0.12f);        // over the dials
    const Form form = [=](Vec3 p) {
        float d = ::box(p - Vec3{0, top - 0.10f, mid}, {half_width, 0.10f, deep}, 0.035f);
        // Hood is a half depth too, so this part begins at z - 0.15 whatever its size, 4 cm nearer
        // to the driver than the board.
        d = joined(d, ::box(p - Vec3{wheel.x, top + 0.005f, z - 0.15f + hood}, {0.19f, 0.045f, hood}, 0.025f), 0.02f);
        d = joined(d, ::box(p - Vec3{0, top - 0.26f, z - 0.02f}, {0.13f, 0.22f, 0.14f}, 0.03f), 0.03f);             // radio and heater
        return joined(d, ::box(p - Vec3{0, top - 0.46f, z - 0.42f}, {0.11f, 0.06f, 0.42f}, 0.03f), 0.04f);          // the tunnel
    };
    shape(model, {"Dash", "Body", PLAIN, false}, form, {{-half_width - 0.03f, top - 0.56f, z - 0.90f}, {2 * half_width + 0.06f, 0.66f, 1.2f}}, detail, 0.004f);
    if (detail.plain()) return;
    // Puts the dials 2 mm before the hood's near edge, or the two would share one plane.
    const float face = z - 0.152f;
    const auto panel = [&](const char* what, float x, float y, float w, float h) {
        plate(model, {what, "Body", PLAIN, false}, {x + w, y - h, face}, {x - w, y - h, face}, {x - w, y + h, face}, {x + w, y + h, face});
    };
    panel("Gauges", wheel.x, top - 0.004f, 0.15f, 0.026f);
    if (detail.near()) panel("Alloy", 0, top - 0.17f, 0.085f, 0.022f), panel("Gauges", 0, top - 0.235f, 0.085f, 0.022f);
}

// The bar is a layer of the body's own skin, so it follows every curve of the car. From and to are
// counted from the car's middle and are positive at both ends.
void bumper(gltf::Model& model, const Form& body, const Bumper& b, const Detail& detail) {
    const float end = b.front ? 1.0f : -1.0f;
    const Form form = [=](Vec3 p) {
        const float skin = body(p), bar = std::abs(p.y - b.y) - b.height / 2;
        // Multiplying by end turns the rear around: with from = 1.66, a point at z = -2.0 gives
        // -0.34 and lies within.
        const float along = b.from - p.z * end;
        // At most b.out before the skin and 5 cm behind it, within the bar's height, and beyond
        // from.
        return common(common(skin - b.out, bar, 0.022f), std::max(along, -skin - 0.05f), 0.012f);
    };
    // The box leaves 3 cm of room at the end towards the doors and 8 cm at the outer one, at the
    // front as at the rear.
    const float low = b.front ? b.from - 0.03f : -b.to - 0.08f;
    // Covers the left half and 5 cm past the middle, out to x = 1.15; skin and bar together have
    // to stay below that.
    const Box room{{-0.05f, b.y - b.height / 2 - 0.05f, low}, {1.2f, b.height + 0.1f, b.to - b.from + 0.11f}};
    std::vector<Zone> zones;
    const Part part = b.front ? BUMPER_F : BUMPER_R;
    zones.push_back({"", [=](Vec3 p) { return body(p) - 0.003f; }});       // its back is never seen
    // Only where the bar stands more than 8 mm off the body, so the strip does not run on around
    // its edges.
    if (!b.strip.empty() && !detail.far())
        zones.push_back({b.strip, [=](Vec3 p) { return std::max(std::abs(p.y - b.y) - b.height * 0.17f, 0.008f - body(p)); }, part, "Body", 0.006f});
    // Below zero everywhere, so it takes all that is left. It has to be the last zone.
    zones.push_back({b.material, [](Vec3) { return -1.0f; }, part});
    Detail plain = detail;
    plain.off = detail.dents ? 0.007f : 1.5f * detail.off;
    panel(model, form, room, zones, plain);
}

// Walks from x = 1.4 towards the middle until the skin is less than half a millimetre away. Each
// step goes 80% of the distance the form reports, which leaves a margin if that is too long. For a
// flat side at 0.9 the distance shrinks from 0.5 to 0.1, 0.02 and so on. A point inside at the
// start returns 1.4; if no skin is met, the walk ends near 0.2.
float flank(const Form& form, float y, float z) {
    float x = 1.4f;
    for (int i = 0; i < 60 && x > 0.2f; i++) {
        const float off = form({x, y, z});
        if (off < 0.0005f) break;
        x -= 0.8f * off;
    }
    return x;
}

// A bar of chrome before a dark recess.
void door_handle(gltf::Model& model, const Form& form, const std::string& door, float y, float z, const Detail& detail) {
    // The skin is measured 5 cm before and behind the handle, and the difference gives its turn:
    // 10 mm over 0.10 m is about 0.1 radians.
    const float front = flank(form, y, z + 0.05f), back = flank(form, y, z - 0.05f), turn = std::atan2(front - back, 0.10f);
    const Vec3 metal{(front + back) / 2, y, z};
    slab(model, {"Trim", door}, metal, {0.012f, 0.045f, 0.19f}, {0, turn, 0});
    // Recess and bar overlap by 2 mm, so the bar does not float.
    slab(model, {"Chrome", door}, metal + Vec3{0.012f, 0.004f, 0}, {0.016f, 0.024f, 0.15f}, {0, turn, 0});
    if (detail.near())                           // what holds the bar
        for (const float end : {0.06f, -0.06f}) slab(model, {"Chrome", door}, metal + Vec3{0.006f, 0.004f, end}, {0.014f, 0.018f, 0.018f}, {0, turn, 0});
}

// The rectangle lies on the car's side: its x is z along the car, its y the height.
void side_slats(gltf::Model& model, const Form& form, Rect at) {
    constexpr int SLATS = 5;
    for (int i = 0; i < SLATS; i++) {
        const float y = at.at.y + at.size.y * (i + 0.5f) / SLATS;
        for (int k = 0; k < 3; k++) {            // dents need points
            // Each third is set to the mean of the skin at its two ends and turned to their slope,
            // so a row follows a curved side in three straight pieces.
            const float from = at.at.x + at.size.x * k / 3, to = from + at.size.x / 3, out = (flank(form, y, from) + flank(form, y, to)) / 2;
            const float turn = std::atan2(flank(form, y, to) - flank(form, y, from), to - from);
            // Two per cent too long, so that no gap opens where the pieces meet at an angle. Sunk
            // by 8 mm, a slat of 30 mm stands 7 mm out of the skin.
            slab(model, {"Paint", "Body"}, {out - 0.008f, y, (from + to) / 2}, {0.030f, 0.09f * at.size.y + 0.008f, (to - from) * 1.02f}, {0, turn, 0});
        }
    }
}
