// How a body is built, and its step.
#include "characters/humanoid.h"

#include "characters/retarget.h"
#include "characters/tb_anim.h"
#include "core/kit.h"
#include "pose/pose_mod.h"

#include "platform/print.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/visual.h"

#include <algorithm>

namespace {

constexpr const char* SUBSTITUTE = "tb_tolv";    // wears everybody's clips, so it is there or nobody is

}  // namespace

// Names with "tb_" get the rigged body with clips, all others the single model, which can still
// turn into a rigged one if its file doesn't load.
Humanoid* Humanoid::setup(std::string_view character_kind, const CharacterOpts& opts) {
    kind = character_kind == "male" ? "tb_street" : character_kind == "tb_woman" ? "tb_tourist_w" : character_kind;
    tb = kind.starts_with("tb_");
    if (tb) _build_rigged(opts);
    else _build_single(opts);
    // Comes last, as it marks only what the body wears by now.
    char_layer(this);
    return this;
}

void Humanoid::_build_rigged(const CharacterOpts& opts) {
    const int64_t began = scene::clock_us();
    auto loaded = Kit::load_glb(kind);
    // Without the substitute an empty node stands in, so that `model` is never null.
    if (!loaded && kind != SUBSTITUTE) loaded = Kit::load_glb(SUBSTITUTE);
    model = add(loaded ? std::move(loaded) : std::make_unique<Node>());
    const int64_t have_model = scene::clock_us();

    skel = Retarget::find_skel(model);
    if (!skel) skel = model->add<Skeleton>("Skeleton");      // nobody to see, but whoever asks for a bone gets an answer
    const Transform chain = Retarget::chain_xf(model, skel);
    float top_y = 1.8f;
    if (const int top = skel->bone("mixamorig_HeadTop_End"); top >= 0) top_y = (chain * skel->global(top).origin).y;
    // A model 1.8 m tall that is asked for 1.76 m gets 0.978; the floor of 0.5 keeps a very low
    // bone from making it huge.
    const float scale = opts.height > 0 ? opts.height / std::max(0.5f, top_y) : 1;
    model->scale = {scale, scale, scale};

    const TbAnim::Shared& shared = TbAnim::shared_for(model, skel);
    ap = skel->clips = shared.lib;
    _info = shared.info;
    // A smaller body covers less ground per cycle: at 0.978 a clip of 1.4 m/s is good for 1.37.
    for (const auto& [clip, speed_of] : _info->speeds) spd_ref[clip] = speed_of * scale;
    for (Node* child : skel->children())
        if (auto* const worn = dynamic_cast<Visual*>(child)) Looks::finish(*worn);
    Looks::dress(*this, Looks::drawn(kind, opts));
    if (kind == "tb_dre" && !opts.no_cap) Looks::add_cap(*this);
    Looks::shade_plainly(*this);
    const int64_t prepared = scene::clock_us();

    _build_graph();
    if (run::env_set("TB_PROF"))
        say("TBPROF %s load=%lld prep=%lld tree=%lld", kind.c_str(), (long long)(have_model - began) / 1000,
            (long long)(prepared - have_model) / 1000, (long long)(scene::clock_us() - prepared) / 1000);
    _add_pose_layer();
}

void Humanoid::_build_single(const CharacterOpts& opts) {
    auto loaded = Kit::load_glb("michelle");
    if (!loaded) {
        // Kind and `tb` change before the build, since loading, looks and later step() go by them.
        kind = "tb_tourist_w";                   // of the same size and as good a walker
        tb = true;
        return _build_rigged(opts);
    }
    model = add(std::move(loaded));
    skel = Retarget::find_skel(model);
    if (!skel) skel = model->add<Skeleton>("Skeleton");
    float top_y = 1.68f;
    // The head bone sits below the crown, hence 0.12 m more.
    if (const int head = skel->bone("mixamorig_Head"); head >= 0) top_y = (Retarget::chain_xf(model, skel) * skel->global(head).origin).y + 0.12f;
    const float scale = (opts.height > 0 ? opts.height : 1.68f) / std::max(0.5f, top_y);
    model->scale = {scale, scale, scale};
    Looks::dress(*this, Looks::drawn(kind, opts));
    Looks::shade_plainly(*this);

    skel->clips = Retarget::library_for(kind, model, skel);
    tree = skel->add<Mixer>("Tree");
    // The places on the row are speeds in m/s and must match WALK and RUN in step().
    Mixer::Part* const loco = tree->row("loco", {{{0, 0}, "idle"}, {{1.67f, 0}, "walk"}, {{4.3f, 0}, "run"}}, true);
    tree->output(tree->pace("ts", loco));
    _add_pose_layer();
}

void Humanoid::_add_pose_layer() {
    auto layer = std::make_unique<PoseMod>();
    layer->name = "PoseMod";
    layer->hum = this;
    layer->setup(skel);
    pose = skel->add(std::move(layer));
}

void Humanoid::fade_to(float shown) {
    // exchange() stores the new value and returns the old one, so an unchanged value costs no walk
    // over the parts.
    if (shown == std::exchange(_shown, shown)) return;
    for (Visual* const part : all<Visual>()) part->opacity = shown;
}

void Humanoid::char_layer(Node* n) {
    for (Visual* visual : n->all<Visual>()) visual->layers |= CHAR_LAYER;
}

void Humanoid::step(float dt) {
    if (!tree || ragdoll) return;
    if (tb) return _drive(dt);

    // The single model has one row of gaits, which the mixer moves by itself.
    constexpr float WALK = 1.67f, RUN = 4.3f;    // m/s at which its steps fit
    // Closes a sixth of the gap in a frame of 1/60 s; from 0.1 s on it closes all of it, without
    // overshooting.
    sm_speed += (speed - sm_speed) * std::clamp(dt * 10, 0.0f, 1.0f);
    tree->part("loco")->at.x = std::clamp(sm_speed, 0.0f, 8.0f);
    float& rate = tree->part("ts")->rate;
    rate = 1;
    // Below a walk the steps slow down, at 1 m/s to 1 / 1.67 = 0.6, but not under 0.55. Between
    // walk and run the rate stays 1, as the mix of clips sets the pace.
    if (sm_speed > 0.15f && sm_speed < WALK) rate = std::max(0.55f, sm_speed / WALK);
    if (sm_speed > RUN) rate = std::min(1.5f, sm_speed / RUN);
    pose->set_speed(speed);
}
