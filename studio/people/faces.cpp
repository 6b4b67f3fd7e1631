/*
 * Turns the numbers of Hair, Looks and Build into fields and colours for skin, eyes and hair.
 * scalp tells where hair grows; combed plants locks there and leads them over the head, Strands
 * sorts their pieces into a grid, and hair melts them onto a cap around the skull. skin_part,
 * eyes_part and hair_part wrap a field with its box, cell size and paint. Fields and paint take
 * points in metres and go over to head centimetres inside; their lambdas share the body but keep
 * copies of the looks.
 */
#include "studio/people/cast.h"

#include "platform/random.h"

// Hair, skin and eyes: what makes a face somebody's. Places are in head centimetres, as in Figure::head.

float scalp(const Hair& style, Vec3 p) {
    const Vec3 q = folded(p);
    // Receding temples: full from 4 to 5.5 cm beside the middle, gone at 7.5. With its bounds
    // turned round, step_up falls instead of rising.
    const float temple = style.recede * 2.2f * step_up(1.5f, 4.0f, q.x) * step_up(7.5f, 5.5f, q.x);
    // Height above the hairline. The line drops to the sides, by 0.8 cm at x = 4, while the
    // temples raise it by up to 2.64 times style.recede.
    const float front = p.y - (style.line - 0.05f * q.x * q.x + temple * 1.2f + 0.25f * noise(p * 1.7f));
    const float ahead = step_up(0.5f, 3.5f, p.z);                       // how much a place counts as face
    // At the back ahead is 0 and hair grows whatever front says; only towards the face does the
    // hairline decide.
    float grows = lerp(1.0f, step_up(-0.25f, 0.35f, front), ahead);
    const float burns = step_up(3.6f, 2.9f, p.z - 0.15f * p.y) * step_up(-3.4f, -2.6f, p.y);    // sideburns
    if (q.x > 5.2f) grows = std::max(grows, burns * step_up(4.5f, 3.5f, p.z));
    const Vec3 ear = (q - Vec3{7.4f, -0.9f, -1.2f}) / Vec3{2.4f, 3.6f, 2.5f};
    if (style.length < 14) grows *= step_up(0.85f, 1.05f, length(ear));    // long hair falls over the ears
    // The lower edge: y = -2.4 at z = -1.5, -6.25 at z = -5, and never below -8.
    const float nape = clamped(-2.4f + 1.1f * (p.z + 1.5f), -8.0f, -2.4f);    // behind the ear it runs down to the neck
    grows *= step_up(-0.6f, 0.6f, p.y - nape + 0.4f * noise(p * 1.3f));
    return grows;
}

namespace {

struct Lock { std::vector<Vec3> path; float thick; };

// A piece of a lock, and for every corner of the air around the head the pieces that are near.
struct Strand { Vec3 from, to; float thick, thin; };
// A grid of 20 cells of 3 cm along each side, set low to make room for long hair: from 43.2 cm
// below the origin to 16.8 above. A point then tries only the pieces listed for its cell.
struct Strands {
    static constexpr int SIDE = 20;
    static constexpr float CELL = 3.0f, REACH = 1.8f;    // cm
    std::vector<Strand> all;
    std::vector<std::vector<int>> near = std::vector<std::vector<int>>(SIDE * SIDE * SIDE);

    // Number of the cell, x running fastest, or -1 outside the grid. The constructor fills near by
    // the same formula, so change both together.
    static int cell(Vec3 p) {
        const int x = int((p.x + SIDE * CELL / 2) / CELL), y = int((p.y + SIDE * CELL * 0.72f) / CELL),
            z = int((p.z + SIDE * CELL / 2) / CELL);
        return x < 0 || y < 0 || z < 0 || x >= SIDE || y >= SIDE || z >= SIDE ? -1 : (z * SIDE + y) * SIDE + x;
    }
    // Fillet between pieces, in cm. join divides by it, so it must be above 0 once there are
    // locks.
    float melt;

    Strands(const std::vector<Lock>& locks, float melt) : melt(melt) {
        for (const Lock& lock : locks) {
            const int count = int(lock.path.size());
            // 0.42 of the lock's thickness at the root, about 0.75 shortly before the middle, 0.22
            // at the tip. A path of one point makes no piece, so count - 1 is never 0 here.
            const auto thick = [&](int i) { const float t = float(i) / (count - 1); return lock.thick * (0.42f +
                1.5f * t - 1.7f * t * t); };
            for (int k = 0; k + 1 < count; ++k) all.push_back({lock.path[k], lock.path[k + 1], thick(k), thick(k + 1)});
        }
        for (int z = 0; z < SIDE; ++z)
            for (int y = 0; y < SIDE; ++y)
                for (int x = 0; x < SIDE; ++x) {
                    const Vec3 at = Vec3{x + 0.5f - SIDE / 2.0f, y + 0.5f - SIDE * 0.72f, z + 0.5f - SIDE / 2.0f} * CELL;
                    for (size_t i = 0; i < all.size(); ++i)
                        if (tube(at, all[i].from, all[i].to, all[i].thick, all[i].thin) < CELL * 0.87f +
                            REACH) near[(z * SIDE + y) * SIDE + x].push_back(int(i));
                }
    }
    float distance(Vec3 p) const {
        const int at = cell(p);
        // REACH caps the answer: off the grid or far from every lock it is 1.8 cm, perhaps too
        // short but not too long, as a Field demands.
        float d = REACH;
        if (at >= 0) for (int i : near[at]) d = join(d, tube(p, all[i].from, all[i].to, all[i].thick, all[i].thin), melt);
        return d;
    }
};

std::vector<Lock> combed(const Figure& body, const Hair& style) {
    std::vector<Lock> locks;
    Random chance(uint64_t(style.seed) + 77);
    const Field head = [&](Vec3 p) { return body.head(body.from_face(p)) / body.cm; };
    constexpr float GOLDEN = 2.399963f;
    const int tries = style.locks * 3;
    for (int i = 0; i < tries; ++i) {
        // Equal steps in height, with the golden angle between them, spread the roots evenly over
        // the ball; high ends near -0.55.
        const float high = 1 - (i + 0.5f) / tries * 1.55f, ring = std::sqrt(std::max(0.0f, 1 - high * high)), turn = i * GOLDEN;
        Vec3 out{ring * std::sin(turn), high, ring * std::cos(turn)};
        // Drawn before a root can be dropped: each try uses up three numbers, so another hairline
        // leaves size and bend of the other locks alone.
        const float jitter = chance.uniform(-0.05f, 0.05f), size = chance.uniform(0.75f, 1.2f), bend = chance.uniform(0, 2 * PI);
        out = unit(out + Vec3{jitter, 0, -jitter});
        Vec3 p = Vec3{0, 3.2f, -1.4f} + out * Vec3{7.4f, 8.4f, 9.6f};
        p = onto(head, p, 3);
        if (scalp(style, p) < 0.75f) continue;
        if (style.sides < 0.1f && p.y < 5.0f) continue;
        if (style.length < 15 && p.y < 1.5f && p.z > -4) continue;    // around the ears it is cut short

        Lock lock;
        const float side = p.x - style.part;
        // A part above 50 means none, and the comb direction holds. Otherwise hair is also pushed
        // away from the part, not at all on the line itself and fully from 2.5 cm on.
        Vec3 way = style.part > 50 ? style.comb : unit(style.comb + Vec3{side > 0 ? 1.0f : -1.0f, 0,
            0} * (0.9f * step_up(0, 2.5f, std::abs(side)) * step_up(-2, 5, p.y)));
        if (p.z < -5 || p.y < 2) way = unit(way * 0.35f + Vec3{0, -1, 0});
        const float low = step_up(6, -2, p.y);
        // Length 10, size 1 and sides 0.5 give 10 cm at y = 6, but 10 * 0.5 * 0.4 = 2 cm at y =
        // -2.
        const float far = style.length * size * lerp(1.0f, style.sides,
            low) * (style.length < 14 ? lerp(0.4f, 1.0f, step_up(1, 6, p.y)) : 1);
        constexpr int STEPS = 6;
        const float stride = far / STEPS;
        lock.path.push_back(p - unit(slope_of(head, p, 0.1f)) * 0.2f);
        for (int k = 1; k <= STEPS; ++k) {
            const Vec3 normal = unit(slope_of(head, p, 0.2f));
            // Takes out most of what points into the head or away from it, so the lock follows the
            // curve of the skull.
            way = unit(way - normal * dot(way, normal) * 0.8f);
            way = unit(way + Vec3{0, -style.fall * k / STEPS, 0});
            p += way * stride;
            if (style.curl > 0) p += Vec3{std::cos(bend + k * 1.9f), 0, std::sin(bend + k * 1.9f)} * style.curl;
            // The least distance from the skin: largest around the third step, 0.35 cm at the tip,
            // where the sine is 0. Points further out are not pulled in, so long hair hangs free.
            const float stand = style.lift * std::sin(PI * std::min(1.0f, (k + 0.8f) / (STEPS + 0.8f))) * lerp(1.0f, 0.45f, low) + 0.35f;
            const float gap = head(p);
            if (gap < stand) p += unit(slope_of(head, p, 0.2f)) * (stand - gap);
            if (p.y < 2 && p.z > -2 && std::abs(p.x) < 7.4f) p.x = std::copysign(7.4f, p.x);    // never over the face
            lock.path.push_back(p);
        }
        lock.thick = style.thick * size;
        locks.push_back(std::move(lock));
    }
    return locks;
}

}  // namespace

// Combs once, here; all copies of the returned field share the locks. With style.locks at 0 only
// the cap is left.
Field hair(Body body, const Hair& style) {
    const auto locks = std::make_shared<Strands>(style.locks ? combed(*body, style) : std::vector<Lock>(), style.melt);
    return [=](Vec3 point) {
        const Vec3 p = body->in_face(point);
        const float head = body->head(point) / body->cm;
        // Where hair grows the cap lies style.cap above the skin; elsewhere it sinks 1.3 cm under
        // it and is hidden.
        float d = head - lerp(-1.3f, style.cap, scalp(style, p));
        d = join(d, locks->distance(p), 0.1f + style.melt);
        // Grooves, long in y and narrow in x. At a melt of 1 they shift the surface by 0.18 cm at
        // most, so further out they can be left away.
        if (d > -0.5f && d < 0.5f)    // strands
            d += (0.05f + 0.09f * style.melt) * noise({p.x * 4.5f, p.y * 0.7f, p.z * 1.8f}) +
                0.04f * noise({p.x * 11, p.y * 1.5f, p.z * 4});
        return d * body->cm * 0.85f;
    };
}

Color hair_color(const Looks& looks, Vec3 p) {
    const float strand = noise({p.x * 620, p.y * 30, p.z * 260}) * 0.6f + noise({p.x * 230, p.y * 14, p.z * 110}) * 0.4f;
    return hair_color(looks, 0.5f + 0.5f * strand);
}

Color hair_color(const Looks& looks, float light) {
    const Color c = hex(looks.hair);
    return mixed(c * 0.72f, lerp(c, Color{1, 0.9f, 0.75f, 1}, 0.16f), light);
}

// Paints in layers, each over those before, so the order counts. Below y = -14 only hands and
// elbows get extras, and the face is skipped.
Color skin_color(const Figure& body, const Looks& looks, Vec3 point, Vec3) {
    const Color base = hex(looks.skin);
    const float dark = 1 - (base.r + base.g + base.b) / 3;
    Color c = base * (1 + 0.025f * noise(point * 55.0f) + 0.015f * noise(point * 240.0f));
    const Color red = {base.r * 1.0f, base.g * 0.72f, base.b * 0.70f, 1};
    const Vec3 p = body.in_face(point), q = folded(p);
    const auto spot = [&](Vec3 at, float reach) { const Vec3 d = q - at; return std::exp(-dot(d, d) / (reach * reach)); };
    if (p.y < -14) {    // knuckles, elbows
        const Pose& pose = sculpting_pose();
        // Static although elbow comes from one body: every Figure takes its joints from the same
        // sculpting pose.
        static const Vec3 knuckles = pose.at[rig_bone("LeftHandMiddle1")], elbow = body.elbow;
        const Vec3 s = folded(point);
        c = mixed(c, red, 0.35f * std::exp(-dot(s - knuckles, s - knuckles) / 0.0012f) +
            0.25f * std::exp(-dot(s - elbow, s - elbow) / 0.0016f));
        if (length(s - body.wrist) > 0.25f) return c;
        const Vec2 finger = body.fingers(s);
        // finger.x is 0 at a nail's rim and -1 without a nail. The rim is darkened first, then the
        // pale nail covers the inside.
        c = mixed(c, c * 0.62f, std::max(0.45f * finger.y, step_up(-0.3f, 0.0f, finger.x)));
        return mixed(c, mixed(base, {1, 0.88f, 0.83f, 1}, 0.7f), step_up(0.0f, 0.2f, finger.x));
    }

    const Face& f = body.build.face;
    const float w = body.build.woman;
    c = mixed(c, red, 0.7f * looks.blush * (spot({4.6f, -2.8f, 6.6f}, 2.4f) + 0.8f * spot({0, -3.2f * f.nose_long, 10.0f}, 1.7f) +
        0.8f * spot({7.6f, -0.9f, -1}, 2.6f)));
    c = mixed(c, c * 0.86f, 0.6f * spot({3.1f, -1.35f, 7.7f}, 1.1f));    // below the eyes
    c = mixed(c, lerp(c, Color{1, 0.93f, 0.8f, 1}, 0.12f), spot({0, 4.5f, 8.5f}, 3.5f));

    // Brows, lids and lips are placed by x and y alone; without this test they would show on the
    // back of the head too.
    if (p.z > 3.5f) {
        // Brows, made of short hairs
        const float lifted = 2.15f + 0.22f * w + 0.42f * std::sin((q.x - 1.2f) * 0.78f) + f.slant * 0.3f;
        const float thick = (lerp(0.46f, 0.33f, w) * step_up(5.4f, 2.6f, q.x) + 0.07f) * looks.brows;
        const float hairs = 0.75f + 0.25f * noise({q.x * 9 + q.y * 5, q.y * 3, 1});
        const float brow = step_up(thick, thick * 0.35f, std::abs(q.y - lifted)) * step_up(0.9f, 1.5f, q.x) * step_up(5.6f, 4.7f, q.x);
        c = mixed(c, hex(looks.hair) * 0.65f, 0.92f * brow * hairs);

        // Lids: shadow, crease, lashes
        const Vec3 e = q - Figure::EYE;
        // The same lid curves as in Figure::head; change them together, or the lashes leave the
        // lid. A man's lids without slant are at 0.54 and -0.43 above the middle of the eye.
        const float x = e.x, open = lerp(1.08f, 1.26f, w), tilt = f.slant * x * 0.4f;
        const float upper = (0.50f - 0.150f * x * x - 0.020f * x) * open + tilt,
            lower = (-0.40f + 0.125f * x * x + 0.02f * x) * open + tilt;
        const float wide = step_up(2.3f, 1.6f, std::abs(x));
        if (looks.shadow) c = mixed(c, hex(looks.shadow), 0.55f * step_up(1.55f, 0.7f,
            e.y - 0.25f * x) * step_up(upper - 0.05f, upper + 0.1f, e.y) * step_up(2.7f, 1.7f, std::abs(x)));
        const float lash = lerp(0.11f, 0.28f, w);        // across a street, too, one sees where somebody looks
        c = mixed(c, {0.09f, 0.06f, 0.05f, 1}, 0.9f * wide * step_up(lash, lash * 0.3f, std::abs(e.y - upper - lash * 0.4f)));
        c = mixed(c, c * 0.45f, 0.75f * wide * step_up(0.14f, 0.05f, std::abs(e.y - lower + 0.03f)));

        // Lips
        const float m = f.mouth * lerp(1.0f, 0.95f, w), lx = p.x / (2.5f * m), lips = f.lips * lerp(1.0f, 1.15f, w);
        if (std::abs(lx) < 1) {
            // Follows the slit that Figure::head cuts, with the same -6.52 and 0.030. round falls
            // to 0 at the corners and ends the lips there.
            const float line = -6.52f - 0.030f * p.x * p.x + body.smiles(p.x), round = 1 - lx * lx;
            const float top = (0.74f * round - 0.14f * std::exp(-p.x * p.x * 4)) * lips, low = 1.0f * round * lips;
            const float lip = std::min(step_up(top + 0.10f, top - 0.14f, p.y - line), step_up(low + 0.12f, low - 0.16f, line - p.y));
            const Color plain = {base.r * lerp(0.86f, 0.72f, dark), base.g * 0.62f, base.b * 0.62f, 1};
            c = mixed(c, looks.lips ? hex(looks.lips) : plain, (looks.lips ? 0.92f : 0.75f) * lip);
            c = mixed(c, c * 0.4f, step_up(0.13f, 0.03f, std::abs(p.y - line)) * step_up(1.0f, 0.8f, std::abs(lx)));
            const float teeth = 0.42f * step_up(0.5f, 1.0f, f.smile) * round;      // between the lips, half as high as they are
            if (teeth > 0.05f) {
                // Dark gaps every 0.8 cm from the middle on: the shade is 0.82 at x = 0 and 1 at
                // 0.4, inside a tooth.
                const float gap = 0.82f + 0.18f * step_up(0.02f, 0.10f, std::abs(std::fmod(std::abs(p.x) + 0.4f, 0.8f) - 0.4f));
                c = mixed(c, Color{0.93f, 0.91f, 0.86f, 1} * gap, step_up(teeth, teeth - 0.10f, std::abs(p.y - line + 0.05f)));
            }
        }
        c = mixed(c, {0.12f, 0.05f, 0.04f, 1}, 0.7f * step_up(0.5f, 0.25f, length(q - Vec3{0.55f * f.nose, -4.15f * f.nose_long, 9.2f})));
    }
    // A default Hair sets the edge of the shade, whatever style is worn.
    if (looks.shaved > 0) c = mixed(c, mixed(hex(looks.hair), base * 0.5f, 0.25f),
        0.85f * looks.shaved * scalp({}, p) * (0.85f + 0.15f * noise(p * 9.0f)));
    if (looks.stubble > 0) {    // beard shade: chin, jaw, upper lip
        float beard = step_up(-4.2f, -6.6f, p.y) * step_up(-0.5f, 1.8f, p.z + 0.3f * q.x);
        beard *= (1 - spot({0, -5.3f, 10.4f}, 0.8f) * 0.2f) * step_up(-12.0f, -8.5f, p.y);
        if (p.y > -8.0f && q.x < 2.6f && p.y < -5.9f) beard *= 0.25f;
        const float grain = 0.8f + 0.2f * noise(p * 9.0f);
        c = mixed(c, mixed(hex(looks.hair), base * 0.55f, 0.4f), 0.42f * looks.stubble * beard * grain);
    }
    // p, not q, so on one side only, leaning from x = -4.65 at y = -4.2 to -2.85 at y = 3.
    if (looks.scar) c = mixed(c, hex(looks.scar), 0.7f * step_up(0.16f, 0.05f,
        std::abs(p.x + 3.6f - 0.25f * p.y)) * step_up(3.6f, 2.6f, std::abs(p.y + 0.6f)));
    return c;
}

Part skin_part(Body body, const Looks& looks, const std::string& mesh, const std::string& material, float share, float from) {
    Part part;
    part.mesh = mesh, part.material = material, part.share = share;
    part.form = [body](Vec3 p) { return body->skin(p); };
    part.box = {{-0.78f, from, -0.24f}, {1.56f, 1.83f - from, 0.50f}};
    part.cell = 0.0038f, part.rough = 0.55f, part.skin = true;
    part.paint = [body, looks](Vec3 p, Vec3 n) { return skin_color(*body, looks, p, n); };
    return part;
}

Part eyes_part(Body body, const Looks& looks, const std::string& mesh, const std::string& material) {
    Part part;
    part.mesh = mesh, part.material = material, part.share = 0.010f;
    part.form = [body](Vec3 p) {
        const Vec3 e = folded(body->in_face(p)) - Figure::EYE;
        return std::max(length(e) - body->eyeball, 0.2f - e.z) * body->cm;    // the front half is enough
    };
    const Vec3 middle = body->from_face({0, 0, Figure::EYE.z});
    part.box = {middle - Vec3{0.055f, 0.02f, 0.02f}, {0.110f, 0.04f, 0.04f}};
    part.cell = 0.0016f, part.rough = 0.25f, part.on_head = part.from_front = true, part.sharp = 5.0f;
    part.fine = [](Vec3) { return 1.0f; };
    part.paint = [body, looks](Vec3 point, Vec3) {
        // In eyeball radii, so that r is 1 at the rim and iris and pupil grow with the eyeball.
        const Vec3 e = (folded(body->in_face(point)) - Figure::EYE) / body->eyeball;
        const float r = std::sqrt(e.x * e.x + e.y * e.y), turn = std::atan2(e.y, e.x);
        Color c = mixed({0.90f, 0.87f, 0.84f, 1}, {0.78f, 0.58f, 0.52f, 1}, step_up(0.62f, 1.0f, r));
        const Color iris = hex(looks.eyes);
        const float rays = 0.95f + 0.10f * noise({turn * 7, r * 3, 2});
        c = mixed(c, iris * rays * lerp(1.25f, 0.6f, step_up(0.24f, 0.46f, r)), step_up(0.49f, 0.455f, r));
        c = mixed(c, {0.02f, 0.02f, 0.02f, 1}, step_up(0.215f, 0.185f, r));
        const float glint = length(Vec2{e.x - 0.17f, e.y - 0.19f});
        c = mixed(c, {1, 1, 1, 1}, 0.85f * step_up(0.10f, 0.05f, glint));
        return mixed(c, c * 0.68f, step_up(0.16f, 0.44f, e.y));    // the lid's shadow
    };
    return part;
}

Part hair_part(Body body, const Looks& looks, const Hair& style, const std::string& mesh, const std::string& material) {
    Part part;
    part.mesh = mesh, part.material = material, part.share = style.length > 12 ? 0.21f : 0.15f;
    part.form = hair(body, style);
    // Each centimetre over 7 makes room for 1.1 more. At length 27 long_ is 0.22: the bottom drops
    // from 1.50 to 1.28 m, while the top stays at 1.90 and the front at 0.19.
    const float long_ = std::max(0.0f, style.length - 7) * 0.011f;
    part.box = {{-0.17f - long_ * 0.35f, 1.50f - long_, -0.19f - long_ * 0.3f},
        {0.34f + long_ * 0.7f, 0.40f + long_, 0.38f + long_ * 0.3f}};
    part.cell = 0.0030f, part.rough = 0.62f, part.on_head = true, part.hair = part.both_sides = true;
    part.fine = [](Vec3) { return 1.0f; };
    part.paint = [looks](Vec3 p, Vec3) { return hair_color(looks, p); };
    return part;
}
