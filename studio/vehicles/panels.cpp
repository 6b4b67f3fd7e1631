/*
 * Turns forms, which are functions used as distances to a surface, and simple solids into
 * triangles on the nodes of a glTF model. The central path meshes a form into a Skin, cuts it into
 * zones, thins it, finds normals and builds each zone with its joints and walls. Decals are a
 * single zone sent down that same path, while the other builders fill a Pile directly. Every Pile
 * ends in hang, which moves points into the node's space, adds picture coordinates and part
 * numbers, and makes the mirrored copy where the piece asks for both sides.
 */
#include "studio/vehicles/panels.h"

#include <algorithm>
#include <map>

namespace {

constexpr float CREASE = 0.86f;          // cosine: a surface that bends more than 30 degrees at a line shows the line
constexpr float WALL = 0.018f;           // m that the edge of a door or lid reaches in
constexpr float LEDGE = 0.020f;          // m of the rebate that it closes against; no light comes through the joint

// Relies on the order of Part: each right-hand part comes directly after its left-hand one. Parts
// that are not in the list are their own other side.
Part other_side(Part part) {
    constexpr Part LEFT[] = {MIRROR_L, HEAD_L, TAIL_L, GLASS_L, GLASS_RL};
    for (Part left : LEFT) {
        if (part == left) return Part(left + 1);
        if (part == left + 1) return left;
    }
    return part;
}

// Only a final L is changed, so pieces are described on the left. The name must not be empty,
// since back() needs a last letter.
std::string other_side(std::string node) {
    if (node.back() == 'L') node.back() = 'R';
    return node;
}

// Collects triangles of one piece, then hangs them on their node, on one side or on both.
struct Pile {
    std::vector<Vec3> points, normals;
    std::vector<Vec2> uv;
    std::vector<uint32_t> indices;
    // The sum of the left and right edge of a picture in u. A mirrored copy subtracts its u from
    // this so that writing still reads forward; 0 leaves u alone.
    float reads_until = 0;

    uint32_t point(Vec3 at, Vec3 normal) {
        points.push_back(at), normals.push_back(normal);
        return uint32_t(points.size() - 1);
    }
    void face(uint32_t a, uint32_t b, uint32_t c) { indices.insert(indices.end(), {a, b, c}); }
    // Corners run counterclockwise as seen from the front. The normal comes from a, b and c alone,
    // so d should lie in their plane. The four points are not shared with neighbours, which keeps
    // the edges sharp.
    void four(Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
        const Vec3 n = unit(cross(b - a, c - a));
        const uint32_t first = point(a, n);
        point(b, n), point(c, n), point(d, n);
        face(first, first + 1, first + 2), face(first, first + 2, first + 3);
    }
};

// Pictures without a place of their own repeat every ten centimetres.
Vec2 flat_on(Vec3 p, Vec3 n) {
    // Looks along the axis the normal leans to most. With a normal mostly along x, the point (1,
    // 0.65, 0.3) gets (3, -6.5).
    const Vec3 a{std::abs(n.x), std::abs(n.y), std::abs(n.z)};
    return (a.x > a.y && a.x > a.z ? Vec2{p.z, -p.y} : a.y > a.z ? Vec2{p.x, p.z} : Vec2{p.x, -p.y}) * 10;
}

// Points arrive in the space of the whole model and are stored relative to the node. A node that
// the model lacks is passed over silently, but one that is found must have a mesh. Several piles
// may land in the same surface, so indices are shifted by the points already there.
void hang_once(gltf::Model& model, const Pile& pile, const Piece& piece, bool right) {
    const std::string node = right ? other_side(piece.node) : piece.node;
    const Part part = right ? other_side(piece.part) : piece.part;
    const int number = model.node(node);
    if (number < 0 || pile.indices.empty()) return;
    const Vec3 origin = model.place(number).origin;
    gltf::Surface& to = model.meshes[model.nodes[number].mesh].surface(piece.material);
    const uint32_t first = uint32_t(to.points.size());
    for (size_t i = 0; i < pile.points.size(); i++) {
        Vec3 p = pile.points[i], n = pile.normals[i];
        if (right) p.x = -p.x, n.x = -n.x;
        to.points.push_back(p - origin);
        to.normals.push_back(n);
        Vec2 uv = i < pile.uv.size() ? pile.uv[i] : flat_on(pile.points[i], pile.normals[i]);
        // With a picture from 0.2 to 0.5, `reads_until` is 0.7, so the point at 0.2 gets 0.5 and
        // the other way round.
        if (right && pile.reads_until > 0) uv.x = pile.reads_until - uv.x;
        to.uv.push_back(uv);
        // The middle of the part's cell in a row of 64, so part 3 gets 3.5 / 64; the half keeps
        // the value clear of cell borders.
        to.uv2.push_back({(int(part) + 0.5f) / 64, 0});
    }
    for (size_t i = 0; i < pile.indices.size(); i += 3) {
        const uint32_t a = pile.indices[i], b = pile.indices[i + 1], c = pile.indices[i + 2];
        // Mirroring turns a triangle inside out, so two corners change places to keep its front
        // outside.
        to.indices.insert(to.indices.end(), {first + a, first + (right ? c : b), first + (right ? b : c)});
    }
}

void hang(gltf::Model& model, const Pile& pile, const Piece& piece) {
    hang_once(model, pile, piece, false);
    if (piece.both) hang_once(model, pile, piece, true);
}

// Normals come from the form, felt a little inside each triangle: smooth where it is smooth, split where it has an edge.
std::vector<std::array<Vec3, 3>> normals_of(const Skin& skin, const Form& form) {
    constexpr float BENT = 0.6f;
    std::vector<std::array<Vec3, 3>> normals(skin.faces.size());
    for (size_t i = 0; i < skin.faces.size(); i++) {
        const auto& c = skin.faces[i].corners;
        const Vec3 a = skin.points[c[0]], b = skin.points[c[1]], d = skin.points[c[2]];
        const Vec3 flat = unit(cross(b - a, d - a)), middle = (a + b + d) / 3;
        for (int k = 0; k < 3; k++) {
            const Vec3 corner = skin.points[c[k]], in = middle - corner;
            const float way = length(in);
            // Steps 4 mm towards the middle, but at most half the way: a corner 6 mm from the
            // middle moves 3 mm. Exactly on an edge the slope could belong to either side.
            const Vec3 near = corner + in * (way > 0 ? std::min(0.004f, way * 0.5f) / way : 0);
            // The triangle only approximates the form, so the sample is first moved along the flat
            // normal by its distance, back to the surface.
            const Vec3 out = unit(slope(form, near - flat * form(near)));
            // More than about 53 degrees off the triangle, the slope is taken to belong to another
            // face and the flat normal is used.
            normals[i][k] = dot(out, flat) < BENT ? flat : out;
        }
    }
    return normals;
}

// Large faces that end in a narrow rounding would take on its shade far into their flat part. So each point faces the way
// that most of the surface around it does; a crease stays one, since what meets there is of two zones.
std::vector<std::array<Vec3, 3>> broad_normals_of(const Skin& skin, const Form& form) {
    constexpr float ROUND = 0.87f, BORDER = 0.9962f;      // cosines between neighbours that are one surface: 30 and 5 degrees
    struct Corner { Vec3 out; float area; int zone; };
    std::vector<std::vector<Corner>> around(skin.points.size());
    std::vector<std::array<Vec3, 3>> normals(skin.faces.size());
    for (size_t i = 0; i < skin.faces.size(); i++) {
        const auto& c = skin.faces[i].corners;
        const Vec3 a = skin.points[c[0]], b = skin.points[c[1]], d = skin.points[c[2]], across = cross(b - a, d - a), flat = unit(across), middle = (a + b + d) / 3;
        for (int k = 0; k < 3; k++) {
            // Feels the form 40 percent of the way to the middle, further in than normals_of does,
            // to get away from roundings at the border.
            const Vec3 near = lerp(skin.points[c[k]], middle, 0.4f), out = unit(slope(form, near - flat * form(near)));
            normals[i][k] = dot(out, flat) < 0.9f ? flat : out;
            // The length of the cross product is twice the area, which serves as well as a weight
            // because the sum is made unit length later.
            around[c[k]].push_back({normals[i][k], length(across), skin.faces[i].zone});
        }
    }
    for (size_t i = 0; i < skin.faces.size(); i++)
        for (int k = 0; k < 3; k++) {
            Vec3 sum;
            // Neighbours count within 30 degrees in the same zone, but only within 5 across a
            // border. The corner itself is in the list too, so the sum has at least its own share.
            // The entries in `around` are copies, so overwriting `normals` does not affect later
            // corners.
            for (const Corner& one : around[skin.faces[i].corners[k]])
                if (dot(one.out, normals[i][k]) > (one.zone == skin.faces[i].zone ? ROUND : BORDER)) sum += one.out * one.area;
            normals[i][k] = unit(sum);
        }
    return normals;
}

}    // namespace

// A strip 4 mm to each side of the line where `around` is zero: at 3 mm the value is -0.001,
// inside, and at 6 mm it is 0.002, outside. `along` makes panel cut on the line itself as well.
Zone seam(Form around) {
    Zone line{"Seal", [=](Vec3 p) { return std::abs(around(p)) - 0.004f; }};
    line.lift = -0.004f, line.along = around;
    return line;
}

// The row is picked by the tier's number, not by its first field, so a new tier needs a row at its
// own place. The table is static, which keeps the returned reference valid.
const Detail& detail_of(Tier tier) {
    static const Detail DETAILS[] = {
        {Tier::SPECK, 0.030f, 0.0140f, 2.00f, 10},
        {Tier::FAR, 0.030f, 0.0140f, 2.00f, 10},
        {Tier::BASE, 0.018f, 0.0090f, 2.00f, 12, false},
        {Tier::BASE, 0.018f, 0.0094f, 0.205f, 18, true, true, true},
        {Tier::NEAR, 0.014f, 0.0011f, 0.165f, 28},
    };
    return DETAILS[int(tier)];
}

// Returns a copy, because the shared table must not change.
Detail curved_detail(Tier tier) {
    Detail detail = detail_of(tier);
    if (detail.dents) detail.off = 0.0030f;
    return detail;
}

// Picked by the tier's number, as in detail_of.
const Detail& craft_detail(Tier tier) {
    static const Detail DETAILS[] = {
        {Tier::SPECK, 0.030f, 0.0140f, 2.00f, 8},
        {Tier::BASE, 0.024f, 0.0080f, 2.00f, 10},
        {Tier::MID, 0.024f, 0.0070f, 2.00f, 12},
        {Tier::BASE, 0.018f, 0.0035f, 0.40f, 18},
        {Tier::NEAR, 0.014f, 0.0012f, 0.20f, 28},
    };
    return DETAILS[int(tier)];
}

// Cuts come first, then thinning, then normals, then one pass per zone. A face's zone is its index
// in `zones`, which also picks its entry in `care`. After the normals are made the faces must keep
// their order, since normals[i] belongs to faces[i].
void panel(gltf::Model& model, const Form& form, Box room, const std::vector<Zone>& zones, const Detail& detail) {
    // Both marks must lie above every index of `zones`.
    constexpr int OTHER_HALF = 1000, NOWHERE_ELSE = 1001;
    Skin skin(form, room, detail.cell);
    // A room that reaches over the middle is cut at x = 0, which gives an exact edge there for a
    // mirrored half to meet. The tests for |x| < 1e-4 below look for this edge.
    if (room.low.x < 0) {
        skin.cut([](Vec3 p) { return p.x; }, OTHER_HALF, form);
        skin.drop(OTHER_HALF);
    }
    for (size_t i = 0; i < zones.size(); i++) {
        if (zones[i].along) skin.cut(zones[i].along, -1, form);
        skin.cut(zones[i].where, int(i), form);
    }
    // Faces at -1 have to go before the next line, which uses the zone as an index.
    skin.drop(-1);
    // A zone without material is a hole. It is dropped only after all cuts, so its outline remains
    // as an open rim of its neighbours.
    for (Skin::Face& f : skin.faces) if (zones[f.zone].material.empty()) f.zone = NOWHERE_ELSE;
    skin.drop(NOWHERE_ELSE);
    std::vector<Skin::Care> care;
    for (const Zone& zone : zones) {
        // Only coated, visible zones that are not stiff keep short edges for dents. With `dents`
        // on and `longest` at 0.2, such a zone keeps 0.2 and other visible ones get 0.6. The limit
        // of 100 leaves hidden zones practically free.
        const bool hidden = zone.material == "Underside", bends = !hidden && !zone.stiff && model.material(zone.material).coat > 0;
        care.push_back({hidden ? 100 : detail.dents && !bends ? std::max(detail.longest, 0.6f) : detail.longest, hidden});
    }
    skin.thin_out(detail.off, detail.longest, care);
    if (detail.dents) {
        for (int i = 0; i < 3; i++) skin.even_out(form);
        skin.thin_out(detail.off, detail.longest, care);
    }
    const auto normals = detail.dents && !detail.lines ? broad_normals_of(skin, form) : normals_of(skin, form);

    // Who lies across each edge, which way is in from it, and how the whole surface faces at each point.
    std::map<std::pair<int, int>, int> across;          // from a to b, as a face runs: its zone
    std::vector<Vec3> facing(skin.points.size());
    for (size_t i = 0; i < skin.faces.size(); i++) {
        const auto& c = skin.faces[i].corners;
        for (int k = 0; k < 3; k++) {
            // Neighbours run along a shared edge in opposite directions, so a face that runs a to
            // b finds the zone beyond it under b to a.
            across[{c[k], c[(k + 1) % 3]}] = skin.faces[i].zone;
            facing[c[k]] += normals[i][k];
        }
    }
    for (Vec3& n : facing) n = unit(n);
    // What stands out or lies deeper without a wall beside it would leave a slit that light comes through.
    const bool walls = !detail.plain() && detail.joints;
    // Lifts up to this size are flattened to zero where zones adjoin. The -0.004 of a seam is
    // dropped with `dents` (0.008) but kept without them (0.0005). Without walls the limit of 1 m
    // flattens practically all. A lone zone keeps its lift, as no neighbour is there to open a
    // slit.
    const float least = walls ? detail.dents ? 0.008f : 0.0005f : 1;
    const auto lift = [&](const Zone& z) { return zones.size() > 1 && std::abs(z.lift) <= least ? 0 : z.lift; };
    const auto is_lid = [&](const Zone& z) { return z.part >= HOOD && z.part <= BUMPER_R ? int(z.part) : 0; };

    for (size_t z = 0; z < zones.size(); z++) {
        const Zone& zone = zones[z];
        if (zone.material.empty()) continue;
        // Lids and bumpers are told apart even on one node; two materials of the same panel are
        // not a joint.
        const auto other_panel = [&](const Zone& o) { return o.node != zone.node || is_lid(o) != is_lid(zone); };
        // An edge of the zone as its face runs, the direction into the zone along the surface, and
        // the zone across it, or null where the surface is open.
        struct Rim { int a, b; Vec3 in; const Zone* beyond; };
        std::vector<Rim> rims;
        std::map<int, std::vector<Vec3>> shrink;        // at points of joints: the ways in
        for (size_t i = 0; i < skin.faces.size(); i++) {
            const auto& c = skin.faces[i].corners;
            if (skin.faces[i].zone != int(z)) continue;
            const Vec3 flat = cross(skin.points[c[1]] - skin.points[c[0]], skin.points[c[2]] - skin.points[c[0]]);
            for (int k = 0; k < 3; k++) {
                const int a = c[k], b = c[(k + 1) % 3];
                const auto at = across.find({b, a});
                if (at != across.end() && at->second == int(z)) continue;
                // An open edge in the middle plane is no real rim, since the other half goes on
                // there; a wall would stand inside the body.
                if (at == across.end() && std::abs(skin.points[a].x) < 1e-4f && std::abs(skin.points[b].x) < 1e-4f) continue;
                const Vec3 in = unit(cross(flat, skin.points[b] - skin.points[a]));
                const Zone* beyond = at == across.end() ? nullptr : &zones[at->second];
                rims.push_back({a, b, in, beyond});
                if (zone.gap > 0 && beyond && other_panel(*beyond)) shrink[a].push_back(in), shrink[b].push_back(in);
            }
        }
        const auto place = [&](int point) {
            Vec3 p = skin.points[point] + facing[point] * lift(zone);
            const auto at = shrink.find(point);
            if (at == shrink.end()) return p;
            Vec3 way;
            for (Vec3 in : at->second) way += in;
            way = unit(way);
            // Points in the middle plane must stay in it, or the halves would part.
            if (std::abs(skin.points[point].x) < 1e-4f) way.x = 0;
            // Dividing by the cosine keeps the gap even around corners: at a right angle with a
            // gap of 4 mm the point moves 5.7 mm, which is 4 mm from each edge. The floor of 0.5
            // stops sharp corners at twice the gap.
            return p + way * (zone.gap / std::max(dot(way, at->second.front()), 0.5f));
        };

        Pile pile;
        std::map<int, std::vector<uint32_t>> made;      // of each point, one for each way it faces
        for (size_t i = 0; i < skin.faces.size(); i++) {
            if (skin.faces[i].zone != int(z)) continue;
            uint32_t corner[3];
            for (int k = 0; k < 3; k++) {
                const int point = skin.faces[i].corners[k];
                Vec3 n = normals[i][k];
                // Without its x part the normal is its own mirror image, so no line shows in the
                // shading where the halves meet.
                if (std::abs(skin.points[point].x) < 1e-4f) n = unit(Vec3{0, n.y, n.z});
                auto& known = made[point];
                // Corners at a point share one vertex while their normals lie within the crease
                // angle; beyond that the point is made again, which draws the edge sharp.
                const auto like = std::find_if(known.begin(), known.end(), [&](uint32_t v) { return dot(pile.normals[v], n) > CREASE; });
                if (like == known.end()) known.push_back(corner[k] = pile.point(place(point), n));
                else corner[k] = *like;
            }
            pile.face(corner[0], corner[1], corner[2]);
        }
        Pile rebate;
        for (const Rim& rim : rims) {
            const Zone* o = rim.beyond;
            const bool joint = o && other_panel(*o) && (zone.gap > 0 || o->gap > 0);
            const float step = o ? lift(zone) - lift(*o) : zone.edge;
            if (!walls) continue;
            // In a joint the wall reaches in 18 mm, plus the step if this side stands higher: with
            // a step of 4 mm it is 22 mm. Elsewhere only the higher side builds a wall, 1 mm
            // deeper than the step so that it ends below its neighbour.
            const float deep = joint ? WALL + std::max(step, 0.0f) : step > least ? step + 0.001f : 0;
            if (deep == 0) continue;
            const Vec3 a = place(rim.a), b = place(rim.b), down_a = a - facing[rim.a] * deep, down_b = b - facing[rim.b] * deep;
            // The side of a joint that has no gap of its own is the fixed frame. It carries the
            // ledge, which runs outward under the neighbour and closes the view through the gap.
            const bool frame = joint && zone.gap == 0;
            if (frame && !detail.near()) {      // wall and ledge in one slope
                rebate.four(b, a, down_a - rim.in * LEDGE, down_b - rim.in * LEDGE);
                continue;
            }
            (frame ? rebate : pile).four(b, a, down_a, down_b);
            if (frame) rebate.four(down_b, down_a, down_a - rim.in * LEDGE, down_b - rim.in * LEDGE);
        }
        // Has to follow the walls, so that their points get picture coordinates too.
        if (zone.uv) for (Vec3 p : pile.points) pile.uv.push_back(zone.uv(p));
        pile.reads_until = zone.reads_until;
        hang(model, pile, {zone.material, zone.node, zone.part});
        hang(model, rebate, {"Seal", zone.node, zone.part});
    }
}

// Lays a picture over a form by cutting a rectangle out of the form's own surface and lifting it a
// little, so it follows every curve. The height follows from the field: 400 by 100 at a width of
// 0.8 is 0.2 high.
void decal(gltf::Model& model, const Form& form, const Field& field, const std::string& node, Reader way, Vec3 middle, float width, const Detail& detail) {
    const Vec2 size{width, width * field.at.size.y / field.at.size.x};
    const auto seen = [=](Vec3 p) {        // as the reader sees it, from the middle of the field
        const Vec3 q = p - middle;
        return way == Reader::BESIDE ? Vec2{-q.z, q.y} : way == Reader::AHEAD ? Vec2{q.x, q.y} : way == Reader::BEHIND ? Vec2{-q.x, q.y} : Vec2{-q.x, q.z};
    };
    const Vec2 from = field.at.at / field.sheet, to = field.at.size / field.sheet;
    // Negative inside the rectangle: with a width of 0.8, a point 0.3 beside the middle gives -0.1
    // if it is no nearer to the upper or lower edge.
    Zone zone{field.material, [=](Vec3 p) { const Vec2 q = seen(p); return std::max(std::abs(q.x) - size.x / 2, std::abs(q.y) - size.y / 2); }, PLAIN, node};
    zone.lift = detail.far() ? 0.03f : 0.010f;
    // v grows downward on the sheet while q.y grows upward, hence the opposite signs. A field from
    // 0.25 to 0.75 in u is met at its left edge with q.x = -0.5.
    zone.uv = [=](Vec3 p) { const Vec2 q = seen(p) / size; return Vec2{from.x + (q.x + 0.5f) * to.x, from.y + (0.5f - q.y) * to.y}; };
    zone.reads_until = 2 * from.x + to.x;
    // 3 cm more than the picture on each side, so the cut falls inside the mesh, and some depth
    // along the view to catch a curved surface.
    const Vec3 reach = way == Reader::BESIDE ? Vec3{0.16f, size.y / 2 + 0.03f, size.x / 2 + 0.03f} :
                       way == Reader::ABOVE ? Vec3{size.x / 2 + 0.03f, 0.12f, size.y / 2 + 0.03f} : Vec3{size.x / 2 + 0.03f, size.y / 2 + 0.03f, 0.12f};
    Box room{middle - reach, reach * 2};
    // The room now ignores middle.x, so these pictures belong on the middle line. Starting below
    // zero makes panel cut at x = 0; through `reads_until` a mirrored half then shows the rest of
    // the picture instead of its reflection.
    if (way != Reader::BESIDE) room = {{-0.04f, room.low.y, room.low.z}, {reach.x + 0.04f, room.size.y, room.size.z}};
    Detail flat = detail;
    flat.longest = 1;
    panel(model, form, room, {zone}, flat);
}

// One form in one material, without zones, joints or walls. The tolerance grows as detail falls:
// an `off` of 2 mm stays 2 when near, is 16 when far, 10 when plain or without joints, and
// otherwise 7 with dents or 4.4 without.
void shape(gltf::Model& model, const Piece& piece, const Form& form, Box room, const Detail& detail, float off, float longest) {
    Skin skin(form, room, detail.cell);
    skin.thin_out(detail.near() ? off : detail.far() ? off * 8 : detail.plain() || !detail.joints ? off * 5 : off * (detail.dents ? 3.5f : 2.2f), detail.plain() || !detail.joints ? 4 : longest);
    const auto normals = normals_of(skin, form);
    Pile pile;
    std::map<int, std::vector<uint32_t>> made;
    for (size_t i = 0; i < skin.faces.size(); i++) {
        uint32_t corner[3];
        for (int k = 0; k < 3; k++) {
            auto& known = made[skin.faces[i].corners[k]];
            const Vec3 n = normals[i][k];
            const auto like = std::find_if(known.begin(), known.end(), [&](uint32_t v) { return dot(pile.normals[v], n) > CREASE; });
            if (like == known.end()) known.push_back(corner[k] = pile.point(skin.points[skin.faces[i].corners[k]], n));
            else corner[k] = *like;
        }
        pile.face(corner[0], corner[1], corner[2]);
    }
    hang(model, pile, piece);
}

// `size` is the full extent, so corners lie at plus and minus half of it before turning.
void slab(gltf::Model& model, const Piece& piece, Vec3 middle, Vec3 size, Vec3 turned) {
    const Basis way = basis(turned);
    const auto at = [&](float x, float y, float z) { return middle + way * (Vec3{x, y, z} * size * 0.5f); };
    Pile pile;
    // Flipping the sign of a second coordinate along with the side keeps all six faces wound
    // outward.
    for (float s : {1.0f, -1.0f}) {
        pile.four(at(s, -1, s), at(s, -1, -s), at(s, 1, -s), at(s, 1, s));
        pile.four(at(-1, s, s), at(1, s, s), at(1, s, -s), at(-1, s, -s));
        pile.four(at(-s, -1, s), at(s, -1, s), at(s, 1, s), at(-s, 1, s));
    }
    hang(model, pile, piece);
}

// A flat disc seen from above and below: two fans with points of their own, since their normals
// are opposite, and with opposite winding.
void turned_up(gltf::Model& model, const Piece& piece, Vec3 middle, float radius, int sides) {
    Pile pile;
    for (const float up : {1.0f, -1.0f}) {
        const uint32_t first = pile.point(middle, {0, up, 0});
        for (int k = 0; k < sides; k++) pile.point(middle + Vec3{radius * std::sin(2 * PI * k / sides), 0, radius * std::cos(2 * PI * k / sides)}, {0, up, 0});
        for (int k = 0; k < sides; k++) {
            const uint32_t a = first + 1 + k, b = first + 1 + (k + 1) % sides;
            up > 0 ? pile.face(first, a, b) : pile.face(first, b, a);
        }
    }
    hang(model, pile, piece);
}

// Has a front only; the corners run counterclockwise as seen from there.
void plate(gltf::Model& model, const Piece& piece, Vec3 a, Vec3 b, Vec3 c, Vec3 d) {
    Pile pile;
    pile.four(a, b, c, d);
    hang(model, pile, piece);
}

// Takes node and part from `on`, but the material from the field, and hangs on one side only. The
// uv list must keep the order of the corners: top left, bottom left, bottom right, top right.
void picture(gltf::Model& model, const Field& field, const Piece& on, Vec3 corner, Vec3 right, Vec3 down) {
    Pile pile;
    pile.four(corner, corner + down, corner + down + right, corner + right);
    const Vec2 a = field.at.at / field.sheet, b = (field.at.at + field.at.size) / field.sheet;
    pile.uv = {a, {a.x, b.y}, b, {b.x, a.y}};
    hang(model, pile, {field.material, on.node, on.part, false});
}

// Needs at least two points, since the ends look at their neighbours. `up` is carried from ring to
// ring, so the tube does not twist along a bend.
void tube(gltf::Model& model, const Piece& piece, const std::vector<Vec3>& line, float radius, int sides) {
    Pile pile;
    Vec3 up = UP;
    for (size_t i = 0; i < line.size(); i++) {
        const Vec3 along = unit(line[std::min(i + 1, line.size() - 1)] - line[i > 0 ? i - 1 : 0]);
        // A direction within about 26 degrees of `up` gives a poor cross product, so an axis that
        // lies well across the tube takes its place.
        if (std::abs(dot(along, up)) > 0.9f) up = std::abs(along.x) < 0.7f ? Vec3{1, 0, 0} : Vec3{0, 0, 1};
        const Vec3 right = unit(cross(along, up));
        up = cross(right, along);
        for (int k = 0; k <= sides; k++) {
            const float angle = 2 * PI * k / sides;
            const Vec3 out = right * std::cos(angle) + up * std::sin(angle);
            pile.point(line[i] + out * radius, out);
        }
    }
    // One more than `sides`, because each ring repeats its first point at the end; so k + 1 needs
    // no wrapping.
    const uint32_t ring = sides + 1;
    for (uint32_t i = 0; i + 1 < line.size(); i++)
        for (uint32_t k = 0; k < uint32_t(sides); k++) {
            const uint32_t a = i * ring + k, b = a + 1, c = a + ring, d = b + ring;
            pile.face(a, d, b), pile.face(a, c, d);
        }
    for (bool end : {false, true}) {        // flat ends
        const uint32_t from = end ? uint32_t(line.size() - 1) * ring : 0;
        const Vec3 out = unit(end ? line.back() - line[line.size() - 2] : line[0] - line[1]);
        const uint32_t middle = pile.point(end ? line.back() : line[0], out), first = uint32_t(pile.points.size());
        // The rim is copied with the end's normal, so the cap shades flat. point takes its
        // arguments by value, so the list may grow while one of its own elements is passed.
        for (int k = 0; k < sides; k++) pile.point(pile.points[from + k], out);
        for (int k = 0; k < sides; k++) {
            const uint32_t a = first + k, b = first + (k + 1) % sides;
            end ? pile.face(middle, b, a) : pile.face(middle, a, b);
        }
    }
    hang(model, pile, piece);
}

// Turns a line of (x, radius) pairs around the x axis through `middle`. Angle 0 points along +z
// and a quarter turn along +y; `from` and `to` allow part of a circle.
void turned(gltf::Model& model, const Piece& piece, Vec3 middle, const std::vector<Vec2>& line, int sides, float from, float to) {
    Pile pile;
    // The normal lies to the right of the line's direction: a stretch that runs towards -x gets
    // one pointing away from the axis, and one towards +x faces inward.
    const auto out = [](Vec2 a, Vec2 b) { const Vec2 way = unit(b - a); return Vec2{way.y, -way.x}; };
    for (size_t i = 0; i + 1 < line.size(); i++) {
        // Each stretch has points of its own, and shares the normal with its neighbour where the line hardly bends.
        const Vec2 flat = out(line[i], line[i + 1]);
        // A bend of up to about 41 degrees is smoothed by averaging the two normals; a sharper one
        // stays an edge.
        Vec2 ends[2] = {flat, flat};
        if (i > 0) if (const Vec2 n = out(line[i - 1], line[i]); dot(n, flat) > 0.75f) ends[0] = unit(n + flat);
        if (i + 2 < line.size()) if (const Vec2 n = out(line[i + 1], line[i + 2]); dot(n, flat) > 0.75f) ends[1] = unit(n + flat);
        const uint32_t first = uint32_t(pile.points.size());
        for (int k = 0; k <= sides; k++) {
            const float angle = from + (to - from) * k / sides, s = std::sin(angle), c = std::cos(angle);
            for (int e = 0; e < 2; e++) {
                const Vec2 at = line[i + e], n = ends[e];
                pile.point(middle + Vec3{at.x, at.y * s, at.y * c}, {n.x, n.y * s, n.y * c});
            }
        }
        for (int k = 0; k < sides; k++) {
            const uint32_t a = first + 2 * k;
            // Where the radius is 0, neighbouring steps fall on one point and the triangle on that
            // side has no area, so a tip gets one triangle per step instead of two.
            if (line[i].y > 0) pile.face(a, a + 2, a + 1);
            if (line[i + 1].y > 0) pile.face(a + 1, a + 2, a + 3);
        }
    }
    hang(model, pile, piece);
}
