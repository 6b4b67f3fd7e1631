#pragma once
#include "platform/emitter.h"
#include "platform/node.h"

#include <string>
#include <string_view>
#include <vector>

class Body;

// What flashes, sparks, bleeds and smokes for a moment. Pools with a cap reuse their oldest member; a point that is not
// finite is ignored. All directions and normals have length 1.
class FX : public Node {
public:
    static int max_decals;             // marks on walls and ground; the oldest goes
    static float particle_factor;      // 0.5, 0.75, 1: by the setting

    // Guns
    void muzzle(const Transform& frame, bool strong = false, float factor = 1);     // along the frame's z
    void shell(const Transform& frame, Vec3 sideways);
    void backblast(Vec3 at, Vec3 dir, float strength = 1.4f);
    void tracer(Vec3 from, Vec3 to, std::string_view gun = "");

    // Hits
    void impact(Vec3 at, Vec3 normal, bool flesh = false);
    void impact_surface(Vec3 at, Vec3 normal, std::string_view kind, Node* attach = nullptr);    // as surface_of tells
    static std::string surface_of(const Node* body);       // "metal", "glass", "wood", "flesh", "concrete"
    void corpse_hit(Vec3 at, Vec3 normal);
    void splash(Vec3 at);
    void impact_flash(Vec3 at, Vec3 normal, Color color, float size = 0.3f);
    void sparks(Vec3 at, Vec3 normal, float strength = 1, bool metal_sound = true);

    // Vehicles
    void tyre_smoke(Vec3 at, Vec3 velocity = UP, float strength = 1);
    std::unique_ptr<Emitter> make_skid_emitter(), make_wake_emitter(bool centre = false);        // idle, without a parent

    // For those who make effects of their own: a template bursts once at a point and is gone
    std::unique_ptr<Emitter> dust_tpl, smoke_tpl, spark_tpl, shard_tpl, glass_fall_tpl;
    Emitter* _emit(const Emitter& tpl, Vec3 at, Vec3 dir);
    std::shared_ptr<Mesh> _soft_quad(Color color, float size);
    void _decal(Vec3 at, Vec3 normal, std::shared_ptr<Texture> picture, float size, Node* attach = nullptr);
    bool _blood_splat(Vec3 at, Vec3 normal);
    float _splat_t = 0;                // s until blood may fall again
};
