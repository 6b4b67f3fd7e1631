#pragma once
#include "platform/emitter.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

class Game;
class Light;

// What flashes, sparks, bleeds and smokes for a moment. Pools with a cap reuse their oldest member; a point that is not
// finite is ignored. Directions and normals have length 1.
class FX : public Node {
public:
    static int max_decals;             // marks on walls and ground; the oldest goes
    static float particle_factor;      // 0.5, 0.75, 1: by the setting

    Game* game = nullptr;              // the effects live without one too

    // Guns: fx_guns.cpp
    void muzzle(const Transform& frame, bool strong = false, float factor = 1, const Node* gun = nullptr);     // along the frame's z; it goes where the gun's muzzle goes
    void shell(const Transform& frame, Vec3 sideways);
    void backblast(Vec3 at, Vec3 dir, float strength = 1.4f);
    void tracer(Vec3 from, Vec3 to, std::string_view gun = "");

    // Hits: fx_hits.cpp
    void impact(Vec3 at, Vec3 normal, bool flesh = false);
    void impact_surface(Vec3 at, Vec3 normal, std::string_view kind, Node* attach = nullptr);    // as surface_of tells
    static std::string surface_of(const Node* body);       // "metal", "glass", "wood", "flesh", "concrete"
    void corpse_hit(Vec3 at, Vec3 normal);
    void splash(Vec3 at), fountain(Vec3 at, float seconds);
    void plunge(Vec3 at, float size = 1);          // somebody falls into the sea; 2: a car
    void jet(Vec3 from, Vec3 to);      // of water; lasts as long as somebody calls it, some 20 times a second
    void impact_flash(Vec3 at, Vec3 normal, Color color, float size = 0.3f);
    void sparks(Vec3 at, Vec3 normal, float strength = 1, bool metal_sound = true);
    bool _blood_splat(Vec3 at, Vec3 normal);
    float _splat_t = 0;                // s until blood may fall again

    // Vehicles: fx_vehicles.cpp
    void tyre_smoke(Vec3 at, Vec3 velocity = UP, float strength = 1);
    std::unique_ptr<Emitter> make_skid_emitter(), make_wake_emitter(bool centre = false);        // idle, without a parent

    // For those who make effects of their own: fx_templates.cpp
    std::unique_ptr<Emitter> dust_tpl, smoke_tpl, spark_tpl, shard_tpl, glass_fall_tpl, blood_tpl, mist_tpl, chip_tpl,
        splinter_tpl, spray_tpl;
    Emitter* _emit(const Emitter& tpl, Vec3 at, Vec3 dir, float lasts = 1.6f);      // one burst; s until it is gone
    static std::unique_ptr<Visual> _soft_quad(Color color, float size);             // faces the camera
    static float clings();               // of marks; 0 without a card: one look at the scene's depths halts its driver until all is drawn
    void _decal(Vec3 at, Vec3 normal, std::shared_ptr<Texture> picture, float size, Node* attach = nullptr, bool folds = false);      // folds: over the form of `attach`

    FX();
    void entered() override;
    void step(float dt) override;

private:
    // The place of a flash, as long as it burns: whoever runs takes it along.
    class Muzzle : public Node {
    public:
        void hold(const Transform& frame, const Node* gun);
    private:
        void _find_carrier() override;
        Handle<const Node> _gun;
    };
    // A light and a glowing quad that burn for a moment.
    struct Flash { Visual* quad = nullptr; Light* light = nullptr; Muzzle* muzzle = nullptr; Node* tongue = nullptr; float left = 0, life = 1, energy = 0; bool fresh = false; };
    struct Tracer {
        Visual* streak = nullptr; Vec3 from, dir; float far = 0, at = 0, length = 0, width = 0, speed = 0; bool fresh = false;
        void show(float tail, float head);       // m from where it began
    };
    struct Shell { Visual* mesh = nullptr; Vec3 velocity, spin; float left = 0; };
    Flash& _light_up(std::vector<Flash>& pool, Vec3 at, Color color, float size, float energy, float life);

    std::vector<Flash> _muzzles, _flashes;
    std::vector<Tracer> _tracers;
    std::vector<Shell> _shells;
    std::deque<Handle<Visual>> _decals;
    size_t _next_tracer = 0, _next_shell = 0;
    float _pool_t = 0;                 // s until a corpse may bleed again
};
