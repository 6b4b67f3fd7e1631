/*
 * Makes clothes and shoes as fields: functions that give a point's rough distance to the surface,
 * below 0 inside. top() and trousers() measure the body once and return a function that holds body
 * and cut by value; per point it builds a solid form, adds folds, keeps clear of the flesh, and
 * then cuts hem and openings. The order matters, since a later join can fill what an earlier cut
 * took away. A garment may take another field as what is worn below it. cloth_part() and
 * trim_part() wrap a field as a part with colour and surface.
 */
#include "studio/people/wardrobe.h"

#include <cmath>

namespace {

constexpr float THICK = 0.005f;    // m: the least by which cloth stands off the skin

// The outer measures of trunk and thighs, from which cloth hangs: y, half width, depth in front and behind, middle.
Curve<4> measured(const Figure& body) {
    // Legs count below 0.99 m, so that the rows go on from the trunk into the thighs.
    const auto inside = [&](Vec3 p) { return std::min(body.trunk(p), p.y < 0.99f ? body.leg(folded(p)) : 1.0f) < 0; };
    // Walks inwards in steps of 2 mm until it meets the body, so a gap further in doesn't matter.
    // It never gives less than 2 cm, and section() can divide by the result.
    const auto reach = [&](Vec3 from, Vec3 way, float most) {
        for (float far = most; far > 0.02f; far -= 0.002f)
            if (inside(from + way * far)) return far;
        return 0.02f;
    };
    Curve<4> rows;
    // Rows are 3 cm apart and go upwards; hanging() and trousers() count on both.
    for (float y = 0.58f; y < 1.555f; y += 0.03f) {
        const float middle = body.trunk_rows.at(y)[3];
        const float wide = reach({0, y, middle}, {1, 0, 0}, 0.34f);
        // The deepest of three places counts, because chest and seat may stand out further beside
        // the middle than on it.
        float front = 0, back = 0;
        for (const float x : {0.0f, 0.05f, 0.095f}) {
            front = std::max(front, reach({x, y, middle}, {0, 0, 1}, 0.34f));
            back = std::max(back, reach({x, y, middle}, {0, 0, -1}, 0.30f));
        }
        // Within a row the height comes first, so width is row[1]. What at() returns has no
        // height, and there width is [0], front [1], back [2] and middle [3].
        rows.rows.push_back({y, wide, front, back, middle});
    }
    return rows;
}

Curve<4> hanging(Curve<4> rows, const Top& cut) {
    const float give = lerp(0.9f, 0.04f, cut.falls);    // m narrower for each m further down
    // Goes from the second row from the top downwards, so each row sees the one above already
    // widened. With falls at 0.6 the cloth may draw in by 0.384 m per m, or 11.5 mm per row; with
    // 1 it hangs almost straight.
    for (int i = int(rows.rows.size()) - 2; i >= 0; --i) {
        auto &row = rows.rows[i], &above = rows.rows[i + 1];
        if (row[0] > 1.36f) continue;
        for (int k = 1; k <= 3; ++k) row[k] = std::max(row[k], above[k] - 0.03f * give);
    }
    for (auto& row : rows.rows) {
        // Ease is the same everywhere, while loose comes in from 1.30 m down and is full at 0.90
        // m.
        const float more = cut.ease + cut.loose * step_up(1.30f, 0.90f, row[0]);
        for (int k = 1; k <= 3; ++k) row[k] += more;
    }
    return rows;
}

// The outline lies between an ellipse and a box, with depths of its own in front and behind. The
// distance is rough: with 0.18 m half width and 0.12 m depth, a point 2 cm out at the side gives
// 0.012.
float section(Vec3 p, const Curve<4>& rows, float ease = 0) {
    const auto row = rows.at(p.y);
    const float z = p.z - row[3], deep = (z > 0 ? row[1] : row[2]) + ease, wide = row[0] + ease;
    const float u = std::abs(p.x) / wide, v = std::abs(z) / deep;
    return (std::pow(std::pow(u, 2.4f) + std::pow(v, 2.4f), 1 / 2.4f) - 1) * std::min(wide, deep) * 0.9f;
}

// What is cut away for an arm, seen from the front: all that is further out than the strap and above the armpit.
float armhole(const Figure& b, Vec3 q, float room) {
    constexpr float ROUND = 0.045f;
    // Both values are below 0 within the cut, and the larger one counts, with a rounded corner. A
    // room of 0.036 sets the strap's edge 36 mm inside the shoulder and the armpit 136 mm below
    // it.
    const float out = b.shoulder.x - 0.018f - 0.5f * room - q.x, below = b.shoulder.y - 0.100f - room - q.y;
    const float x = std::max(out + ROUND, 0.0f), y = std::max(below + ROUND, 0.0f);
    return std::min(std::max(out, below) + ROUND, 0.0f) + std::sqrt(x * x + y * y) - ROUND;
}

// What is cut away for the neck: a U as in flat cloth, so that its edge never runs along the skin. Below 0 is the opening.
float neckline(Vec3 p, float half, float front, float back) {
    const float deep = lerp(back, front, step_up(-0.035f, 0.005f, p.z));
    // Above 1.510 m height no longer counts, so the opening runs straight up instead of closing
    // over the shoulders.
    const float x = p.x / half, y = std::min(0.0f, p.y - 1.510f) / deep;
    return (std::sqrt(x * x + y * y) - 1) * std::min(half, deep);
}

// A collar: a band that stands around the neck, and leaves that fall from it, longest at their points in front.
float collar(const Figure& body, Vec3 p, float opening, float high, float points, float room = 0) {
    const float neck = room + body.collar - 0.006f;
    const float z = p.z + 0.010f, r = std::sqrt(p.x * p.x + z * z), front = clamped(z / std::max(r, 0.01f), -1, 1);
    // The upper edge dips in front and climbs at the nape: with high at 0.010 and no room it goes
    // from 1.496 m in front to 1.542 m behind. All else is measured down from it.
    const float top = 1.512f + high - 0.026f * step_up(-0.3f, 1, front) + (0.020f + 1.8f * room) * step_up(0.1f, -0.8f, front), down = top - p.y;
    const float point = step_up(0.062f, 0.0f, std::abs(p.x) - opening) * step_up(0.1f, 0.6f, front);
    // The leaf leans outwards as it falls, more in front than behind.
    float falls = (r - neck - 0.011f - down * lerp(0.32f, 0.62f, step_up(-0.2f, 0.5f, front))) * 0.84f;
    if (falls < 0.05f && r < neck + 0.050f) falls = join(falls, body.torso(p) - 0.012f - room, 0.006f);    // strong shoulders lift it
    const float least = lerp(0.032f, 0.062f, step_up(0.2f, -0.6f, front));    // at the nape it meets the back
    // The band is what lies under the leaf's outer face, outside the neck, below the upper edge
    // and above the leaf's end, so the largest of the four decides.
    const float d = std::max(std::max(falls, neck - 0.001f - r), std::max(-down, down - lerp(least, points, point)));
    return z > 0 ? std::max(d, opening + 0.35f * std::max(0.0f, down) - std::abs(p.x)) : d;
}

// Half as wide as a coat with lapels hangs open at a height, m.
float opening(const Top& cut, float y) {
    // The coat is narrowest at 1.05 m, and both branches meet there at this value: a gap of 0.10
    // leaves 16 mm to each side. It reaches the full gap at 1.47 m.
    const float least = cut.gap * 0.12f + 0.004f;
    return y > 1.05f ? lerp(least, cut.gap, std::pow(clamped((y - 1.05f) / 0.42f, 0, 1.1f), 0.8f)) : lerp(least, cut.gap_low, clamped((1.05f - y) / 0.2f));
}

}  // namespace

// Above 0 on the lapel, with -1 where there can't be one. Points inside the opening come out above
// 0 too, so callers must cut the opening themselves.
float lapel(const Top& cut, Vec3 p) {
    if (cut.lapels == 0 || p.z < 0 || p.y < 1.06f) return -1;
    const float slit = std::abs(p.x) - opening(cut, p.y), width = cut.lapels * step_up(1.06f, 1.36f, p.y);
    const float notch = std::abs(p.y - 1.395f + (slit - 0.03f) * 0.6f) - (slit > cut.lapels * 0.45f ? 0.004f : -0.01f);
    return std::min(width - slit, notch);
}

Color hex(uint32_t rgb) { return {(rgb >> 16 & 255) / 255.0f, (rgb >> 8 & 255) / 255.0f, (rgb & 255) / 255.0f, 1}; }
// The share is clamped, so callers may pass a value that runs past 0 or 1.
Color mixed(Color a, Color b, float k) { return lerp(a, b, clamped(k)); }

// Distance to the nearest edge, with the side found by counting crossings. The last corner joins
// the first by itself, and either direction will do. Two equal corners in a row are not allowed,
// as an edge's length is divided by.
float outline(const std::vector<Vec2>& corners, float x, float y) {
    const Vec2 p{x, y};
    float far = 1e9f;
    bool inside = false;
    for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
        const Vec2 a = corners[i], b = corners[j], way = b - a, off = p - a;
        const Vec2 d = off - way * clamped(dot(off, way) / dot(way, way));
        far = std::min(far, dot(d, d));
        // Edges that don't cross this height fail the first test, so level ones never reach the
        // division.
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
    }
    return std::sqrt(far) * (inside ? -1 : 1);
}

// Noise stretched along `way`, which must be of length 1. The result is 0 where both noises pass
// through zero and grows away from there. Added to a distance it presses cloth in, so those lines
// stay as the crests.
float creases(Vec3 p, Vec3 way, float wide, float along) {
    const float t = dot(p, way);
    const Vec3 across = p - way * t;
    const Vec3 bent = across / wide + way * (t / along) + Vec3{0.6f, 0.3f, 0.5f} * noise(p * 9.0f);
    const float a = 1 - std::abs(noise(bent)), b = 1 - std::abs(noise(bent * 2.1f + Vec3{7, 3, 1}));
    return 1 - (a * a * 0.82f + b * b * 0.18f);
}

Field top(Body body, const Top& cut, Field inner) {
    const Curve<4> measures = measured(*body), rows = hanging(measures, cut);
    // What is the same for all points is worked out here, once, not in the function returned.
    const Vec3 arm_way = unit(body->elbow - body->shoulder);
    return [=](Vec3 p) {
        const Vec3 q = folded(p);
        const Figure& b = *body;
        const float along = b.along_arm(q), w = cut.wrinkles;

        float d = section(p, rows);
        // The trunk ends flat at 1.490 m; the shoulders come from the slope joined on next.
        d = std::max(d, p.y - 1.490f);
        const float level = cut.lapels > 0 ? p.y - 1.510f : -1;         // a jacket's shoulders don't climb the neck
        d = join(d, std::max(b.slope(q, cut.ease + cut.pads * 0.5f), level), 0.03f);
        if (cut.pads > 0) d = join(d, tube(q, {0.08f, 1.470f, -0.02f}, b.shoulder + Vec3{0.012f, 0.024f, -0.002f}, 0.030f,
            0.030f + cut.pads), 0.05f);
        const bool close = std::abs(d) < 0.03f;    // folds only matter near the cloth
        const float folds = !close ? 0.5f : creases({p.x, p.y, p.z}, unit(Vec3{0.25f, 1, 0.1f}), 0.055f, 0.30f);
        // Below the chest the folds press in by up to 4.5 mm; the second term is 0 at the neutral
        // 0.5 taken far from the cloth.
        d += w * 0.0045f * folds * step_up(1.36f, 1.15f, p.y) + w * 0.002f * (folds - 0.5f);

        if (cut.sleeve > 0 && q.x > 0.06f) {
            const float room = cut.sleeve_ease + cut.flare * clamped(along / std::max(cut.sleeve, 0.3f));
            float sleeve = b.arm(q, room);
            const float pull = step_up(0.55f, 0.95f, along) * step_up(1.5f, 1.1f, along) + 0.35f;    // most at the elbow
            if (std::abs(sleeve) < 0.03f) sleeve += w * 0.0038f * pull * (creases(q,
                unit(cross(arm_way, Vec3{0.2f, 0.2f, 1})), 0.035f, 0.11f) - 0.35f);
            // Turns the share of the arm into metres: with a sleeve of 0.62, a point at 0.72 lies
            // 29 mm past its end.
            const float end = cut.sleeve < 1 ? 0.29f : 0.27f, past = (along - cut.sleeve) * end;
            if (cut.rolled > 0) sleeve -= 0.0045f * step_up(-cut.rolled, -cut.rolled + 0.003f, past);
            // The cuff is drawn in by 6 mm over the last 4 to 6 cm, with fine ribs about 14 mm
            // apart.
            if (cut.cuffs) sleeve += 0.006f * step_up(-0.062f, -0.042f, past) + 0.0005f * std::sin(q.z * 450) * step_up(-0.05f,
                -0.045f, past);
            // Cut before it joins the trunk, so that the sleeve's end takes nothing off the body
            // of the garment.
            sleeve = cut_off(sleeve, past, 0.004f);
            d = join(d, sleeve, 0.035f);
        }
        if (p.y > cut.hem - 0.02f && d > -0.02f) {    // over chest and bust, and over what is worn below, but not its sleeves
            const auto fades = [&](float from) { const float up = std::max(0.0f, p.y - from); return 5 * up * up; };    // no edge across the back
            d = join(d, std::max(b.trunk(p, cut.ease) + fades(1.35f), p.y - 1.47f), 0.02f);
            if (inner) {
                // Pushes the inner garment's sleeves 6 cm inwards, so they don't swell this one;
                // its trunk is covered with 5.5 mm to spare.
                const float sleeve = step_up(0.0f, 0.25f, along) * step_up(0.08f, 0.04f, b.arm(q));
                d = join(d, std::max(inner(p) - 0.0055f + 0.06f * sleeve + fades(1.39f), p.y - 1.50f), 0.022f);
            }
        }
        if (std::abs(d) < 0.04f && p.y > cut.hem - 0.02f) {    // no flesh is fuller than what it wears
            float flesh = b.torso(p);
            // Arms count as flesh just as far as the sleeve goes, or the cloth would grow along
            // the bare arm.
            const float until = cut.sleeve > 0 ? cut.sleeve : 0.15f;
            if (q.x > 0.06f) flesh = join(flesh, std::max(b.arm(q), (along - until) * 0.28f + 0.012f), 0.032f);
            // Comes after the folds, which may have pressed in too far, and before the cuts, which
            // it would fill again. An ease of 0.020 keeps 14 mm off the flesh, a tight one at
            // least THICK.
            d = join(d, flesh - std::max(THICK, 0.7f * cut.ease), 0.008f);
        }
        if (cut.armhole > 0) d = without(d, armhole(b, q, cut.armhole), 0.004f);
        if (cut.cuffs) d += 0.007f * step_up(cut.hem + 0.066f, cut.hem + 0.044f, p.y);

        d = cut_off(d, cut.hem - p.y, 0.004f);

        // Neck
        const float neck = b.collar;
        const float round = std::sqrt(p.x * p.x + (p.z + 0.010f) * (p.z + 0.010f));
        // The V is 2 mm to each side at its lowest point and 62 mm at 1.495 m. An open neck needs
        // a depth above 0, since it is divided by.
        const float v = std::abs(p.x) - 0.060f * clamped((p.y - (1.495f - cut.depth)) / cut.depth, 0, 1.2f) - 0.002f;
        switch (cut.neck) {
        case Top::CREW: d = without(d, neckline(p, neck + 0.008f, 0.050f, 0.020f), 0.004f); break;
        case Top::ROUND: d = without(d, neckline(p, neck + 0.018f, 0.068f, 0.026f), 0.004f); break;
        case Top::SCOOP: d = without(d, neckline(p, neck + 0.028f, cut.depth + 0.010f, 0.036f), 0.004f); break;
        case Top::HIGH: {
            const float high = 1.548f - 0.3f * std::max(p.z, 0.0f);
            // The stand-up collar is a wall of 8 mm: joined on out to 12 mm from the neck, then
            // hollowed out to 4 mm.
            d = join(d, std::max(round - neck - 0.012f, std::max(p.y - high, 1.40f - p.y)), 0.014f);
            d = without(d, std::max(round - neck - 0.004f, 1.49f - p.y), 0.004f);
            d = std::max(d, p.y - high);
            break;
        }
        case Top::OPEN: case Top::TIE: {
            const bool open = cut.neck == Top::OPEN;
            d = without(d, neckline(p, neck + 0.004f, 0.040f, 0.018f), 0.004f);
            if (open && p.z > 0) d = without(d, std::max(v, 1.495f - cut.depth - p.y), 0.004f);
            if (cut.lapels == 0) d = join(d, collar(b, p, open ? 0.034f : 0.004f, 0.010f, open ? 0.066f : 0.056f), 0.004f);
            break;
        }
        }
        if (cut.gap > 0) {    // hangs open, with or without lapels
            // With lapels the gap follows opening(); without them it runs evenly from gap_low at
            // the hem to gap half a metre higher.
            const float open = opening(cut, p.y), slit = std::abs(p.x) - (cut.lapels > 0 ? open : lerp(cut.gap_low, cut.gap, clamped((p.y - cut.hem) / 0.5f)));
            if (cut.lapels > 0) {
                const float behind = p.z + 0.020f + 1.2f * std::max(0.0f, p.y - 1.47f);         // in front the lapels take over
                d = join(d, std::max(collar(b, p, open * 0.9f, 0.004f, 0.040f, 0.009f), behind), 0.008f);
                const float nape = std::max({std::abs(p.x) - 0.075f, std::abs(p.y - 1.478f) - 0.030f, p.z + 0.035f});
                if (inner && nape < 0.01f) d = join(d, std::max(inner(p) - 0.010f, nape), 0.008f);    // no gap below the collar
                // Raises the lapel by 4 mm. This has to come before the front is cut, or it would
                // spread cloth into the gap.
                d -= 0.0040f * step_up(-0.002f, 0.004f, lapel(cut, p));
            }
            if (p.z > 0) d = without(d, std::max(slit, -p.z), 0.004f);
        }
        if (p.z > 0 && cut.buttons && p.y < 1.50f - cut.depth) {
            d += 0.0018f * step_up(0.0036f, 0, std::abs(p.x - 0.015f));
            // Buttons repeat every 85 mm up the front, one of them at 1.20 m. The remainder goes
            // to both sides of zero, so each is round.
            const float at = std::remainder(p.y - 0.01f, 0.085f);
            d -= 0.0018f * step_up(0.0062f, 0.0045f, std::sqrt(p.x * p.x + at * at));
        }
        if (p.z > 0 && cut.pockets) {
            const float pocket = outline({{0.052f, 1.335f}, {0.128f, 1.335f}, {0.128f, 1.250f}, {0.090f, 1.238f},
                {0.052f, 1.250f}}, q.x, p.y);
            // The pocket stands out by 2.2 mm and its flap, above 1.310 m, by another 1.6 mm.
            d -= 0.0022f * step_up(0.0015f, -0.0015f, pocket) + 0.0016f * step_up(0.0015f, -0.0015f, std::max(pocket, 1.310f - p.y));
        }
        return d;
    };
}

Field trousers(Body body, const Trousers& cut) {
    Curve<4> measures = measured(*body);
    // Starts at the second row from the top and goes down. Front and back alone are held out, by
    // at most 13.5 mm less per row; the width stays as measured.
    for (size_t i = measures.rows.size() - 1; i--;)    // from the seat cloth hangs down
        for (int k : {2, 3})
            if (auto& row = measures.rows[i]; row[0] < 0.90f) row[k] = std::max(row[k], measures.rows[i + 1][k] - 0.030f * 0.45f);
    return [=](Vec3 p) {
        const Figure& b = *body;
        const Vec3 q = folded(p);
        const float along = b.along_leg(q);

        // Each leg is a tube of cloth that hangs from the thigh: its middle follows the bones.
        const float t = std::min(along, 2.0f);
        const Vec4 flesh = b.leg_section(std::max(t, 0.0f));
        const Vec3 upper = lerp(b.hip, b.knee, std::min(t, 1.0f)), middle = t > 1 ? lerp(b.knee, b.ankle, t - 1) : upper;
        const float room = t < 1 ? lerp(cut.ease, cut.knee, step_up(0, 1, t)) : lerp(cut.knee, cut.ankle, step_up(0, 1, t - 1));
        const float wide = flesh.x + room, deep = flesh.y + room * 1.05f;
        const float u = (q.x - middle.x - flesh.z) / wide, v = (q.z - middle.z - flesh.w * lerp(1.0f, 0.55f, step_up(0.9f, 1.2f, t))) / deep;
        float leg = (std::sqrt(u * u + v * v) - 1) * std::min(wide, deep) * 0.95f;
        leg = std::max(leg, p.y - 0.97f);
        // Folds are deepest where cloth piles up above the shoe, up to 6.5 mm, and at the knee, up
        // to 5 mm, each times the cut's wrinkles.
        const float stack = step_up(1.55f, 1.95f, along), behind = step_up(0.75f, 0.95f, along) * step_up(1.3f, 1.1f, along);
        if (std::abs(leg) < 0.03f) leg += cut.wrinkles * (0.0020f + 0.0045f * stack + 0.0030f * behind) * (creases(q,
            unit(Vec3{1, 0.25f, 0.2f}), 0.04f, 0.13f) - 0.4f);
        // A ridge along the middle of the leg, in front and behind alike, since v isn't asked: 6
        // mm at the line, 2.4 mm a tenth of the half width beside it.
        if (cut.crease) leg -= 0.006f * std::exp(-u * u * 90) * step_up(0.25f, 0.6f, along);

        // Grows with the square of the depth below 0.87 m: 7 cm further down the seat is already
        // 24.5 mm slimmer, so it leaves no edge on the thighs.
        const float below = std::max(0.0f, 0.87f - p.y), ends = 5 * below * below;    // the seat runs out into the legs
        float d = std::max(std::min(section(p, measures, cut.ease) + ends, 0.03f), std::max(0.765f - p.y, p.y - 1.2f));
        d = join(d, b.trunk(p, cut.ease), 0.02f);
        if (std::abs(d) < 0.03f) d += cut.wrinkles * 0.003f * (creases(q, unit(Vec3{0.7f, 1, 0.3f}), 0.04f,
            0.12f) - 0.5f) * step_up(0.99f, 0.93f, p.y);
        d = join(d, leg, 0.030f);
        if (cut.belt) d -= 0.0045f * step_up(cut.waist - 0.046f, cut.waist - 0.044f, p.y);
        d = cut_off(d, p.y - cut.waist, 0.004f);
        if (cut.cuffs) d -= 0.004f * step_up(cut.hem + 0.042f, cut.hem + 0.039f, p.y);
        // Points deeper inside are cut higher, up to 49 mm, which hollows the underside. The small
        // offset keeps the edge itself at the hem.
        const float hollow = cut.hem > 0.6f ? 0.7f * clamped(-d - 0.004f, 0, 0.07f) : 0;    // legs that are one skirt
        d = cut_off(d, cut.hem + hollow - p.y, 0.004f);

        if (cut.jeans) {
            const float side = std::abs(v) * deep;
            // Where v is 0 lies the side of the leg; the seam is a groove, shallower on the
            // inside.
            d += 0.0016f * step_up(0.0022f, 0, side) * (u > 0 ? 1.0f : 0.6f);                        // seams
            if (p.z > 0) d += 0.002f * step_up(0.002f, 0, std::abs(outline({{0.07f, 1.03f}, {0.10f, 0.94f}, {0.20f, 0.92f},
                {0.20f, 1.05f}}, q.x, p.y)));
            else d -= 0.0022f * step_up(0.0015f, -0.0015f, outline({{0.035f, 0.975f}, {0.125f, 0.975f}, {0.122f, 0.875f},
                {0.080f, 0.855f}, {0.038f, 0.875f}}, q.x, p.y));
        }
        return d;
    };
}

Field lining(Body body, Trousers cut) {
    // The cut is a copy, so the caller's stays as it was. Raised to 1.30 m and without belt or
    // seams, the hips give a shirt above them a smooth form to lie on.
    cut.waist = 1.30f, cut.belt = cut.jeans = false, cut.wrinkles *= 0.3f;
    return [hips = trousers(body, cut)](Vec3 p) { return hips(p) + 0.05f * step_up(1.02f, 1.15f, p.y); };    // no edge at the top
}

Field shoes(Body body, Shoe kind) {
    return [=](Vec3 p) {
        const Figure& b = *body;
        const Vec3 q = folded(p);
        const float w = lerp(1.0f, 0.88f, b.build.woman), x = b.ankle.x;
        // The sole's outline: a narrow heel, the ball, the toes
        const auto sole = [&](float more) {
            const Vec3 flat{q.x, 0, q.z};
            float s = tube(flat, {x - 0.002f, 0, -0.052f}, {x + 0.002f, 0, 0.010f}, 0.033f * w + more, 0.031f * w + more);
            s = join(s, tube(flat, {x + 0.002f, 0, 0.010f}, {x + 0.010f, 0, 0.105f}, 0.031f * w + more, 0.044f * w + more), 0.02f);
            return join(s, tube(flat, {x + 0.010f, 0, 0.105f}, {x + (kind == PUMP ? 0.000f : 0.002f), 0,
                kind == PUMP ? 0.188f : 0.165f}, 0.043f * w + more, (kind == PUMP ? 0.014f : 0.030f) * w + more), 0.02f);
        };
        const float heel = kind == PUMP ? 0.034f : kind == BOOT ? 0.024f : 0.020f,
            step = kind == PUMP ? 0.006f : kind == SNEAKER ? 0.020f : 0.010f;
        // The ground under the foot goes from the heel's height to the thinner front, between 2 cm
        // behind and 5 cm ahead of the origin.
        const float floor = lerp(heel, step, step_up(-0.02f, 0.05f, q.z));
        float d = std::max(sole(kind == SNEAKER ? 0.005f : 0.002f), std::max(p.y - floor, -p.y));
        if (kind == PUMP) {
            const float stem = tube(q, {x, 0, -0.062f}, {x, 0.045f, -0.056f}, 0.009f, 0.020f);
            // A pump has no solid block: a sheet 8 mm thick follows the slope, and the stem
            // carries it.
            d = std::min(std::max(sole(0.001f), std::max(p.y - floor - 0.004f, floor - 0.004f - p.y)), std::max(stem, -p.y));
        }

        // The upper: high over the toes, higher at the instep
        const float r = w;
        float upper = tube(q, {x, 0.030f + floor * 0.4f, -0.045f}, {x + 0.006f, 0.040f, 0.060f}, 0.036f * r, 0.040f * r);
        upper = join(upper, tube(q, {x + 0.006f, 0.036f, 0.060f}, {x + 0.004f, 0.022f, 0.160f}, 0.042f * r,
            (kind == PUMP ? 0.016f : 0.026f) * r), 0.025f);
        upper = join(upper, tube(q, {x, 0.060f, -0.030f}, {x + 0.003f, 0.055f, 0.060f}, 0.036f * r, 0.030f * r), 0.03f);
        float open = 0.085f;
        if (kind == BOOT) open = 0.215f, upper = join(upper, tube(q, b.ankle + Vec3{0, -0.02f, 0},
            lerp(b.ankle, b.knee, 0.42f), 0.046f * r, 0.056f * r), 0.03f);
        if (kind == SNEAKER) open = 0.098f, upper = join(upper, tube(q, {x, 0.070f, -0.020f}, {x, 0.100f, -0.016f},
            0.043f * r, 0.042f * r), 0.02f);
        // Joining foot and leg with 4 mm to spare must come before the cuts below, which open the
        // shoe again for the ankle.
        upper = std::max(join(upper, std::min(b.foot(q, 0.004f), b.leg(q, 0.004f)), 0.004f), 0.006f - p.y);    // no foot is wider than its shoe
        if (kind == PUMP || kind == LOAFER) {    // cut out over the instep
            const float low = kind == PUMP ? 0.040f : 0.070f;
            upper = std::max(upper, p.y - lerp(0.075f, low, step_up(-0.03f, 0.02f, q.z)));
            upper = without(upper, ball(q - Vec3{x + 0.002f, 0.095f, 0.035f}, {0.033f, 0.045f, kind == PUMP ? 0.085f : 0.060f}), 0.004f);
        }
        upper = std::max(upper, p.y - open);
        // Hollows out just the top 2 cm around the leg, enough to show a rim; further down the
        // shoe stays solid.
        if (p.y > open - 0.02f) upper = without(upper, std::min(b.leg(q, 0.002f), b.foot(q, 0.002f)), 0.002f);
        if (kind == SNEAKER) {
            // Two slanting stripes of 8 mm, 24 mm from middle to middle, that begin 3 cm above the
            // ground.
            upper -= 0.0016f * step_up(0.002f, -0.001f, std::abs(std::abs(q.z - 0.02f +
                p.y * 0.6f) - 0.012f) - 0.004f) * step_up(0.028f, 0.032f, p.y);    // side stripes
            if (std::abs(q.x - x) < 0.022f && q.z > 0.03f && q.z < 0.10f) upper -= 0.003f * step_up(0.3f, 0.8f,
                std::sin(q.z * 520));                          // laces
        }
        return join(d, upper, 0.003f);
    };
}

Field soles(Body body) {
    return [shoe = shoes(body, SNEAKER)](Vec3 p) {
        // The edge rises from 26 to 44 mm over the toes. It is the sneaker's own form, 2.8 mm
        // fuller, so it covers the shoe wherever it reaches.
        const float high = 0.026f + 0.018f * step_up(0.125f, 0.150f, p.z);
        return std::max(shoe(p) - 0.0028f, std::max(p.y - high, -p.y));
    };
}

Part cloth_part(const std::string& mesh, Field form, const Box& box, Color color, float share) {
    Part part;
    part.mesh = part.material = mesh;
    part.form = std::move(form), part.box = box, part.share = share;
    part.cell = 0.005f, part.cloth = true, part.rough = 0.88f;
    // The colour is copied into the paint, which is called long after this function has returned.
    part.paint = [color](Vec3 p, Vec3) { return color * (1 + 0.03f * noise(p * 420.0f)); };
    return part;
}

Part trim_part(const std::string& mesh, Field form, const Box& box, Color color, float share, float rough, float metal) {
    // Starts as cloth and then replaces what differs, so a new value in cloth_part() reaches trims
    // as well unless it is set again here.
    Part part = cloth_part(mesh, std::move(form), box, color, share);
    part.cloth = false, part.rough = rough, part.metal = metal;
    part.cell = 0.0025f;
    part.paint = [color](Vec3, Vec3) { return color; };
    return part;
}
