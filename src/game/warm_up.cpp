// Shaders, textures and meshes are prepared while the loading screen still stands, so that nothing stutters when it
// first comes into sight. Whatever was forgotten leaves a file in an empty MESA_SHADER_CACHE_DIR after the game has started.
#include "characters/humanoid.h"
#include "city/kerbs.h"
#include "city/world.h"
#include "core/game.h"
#include "core/loading_screen.h"
#include "core/settings.h"
#include "core/sfx.h"
#include "effects/boom.h"
#include "effects/breakables.h"
#include "effects/fx.h"
#include "effects/pictures.h"
#include "game/start_up.h"
#include "pedestrians/ped.h"
#include "pedestrians/street_life.h"
#include "player/bullet_time.h"
#include "vehicles/car.h"

#include "platform/print.h"
#include "platform/random.h"
#include "platform/run.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <array>
#include <map>
#include <set>

namespace {

constexpr int64_t SHARE = 120000;                // us of each frame; the bar may jerk a little

// Whoever looks for the cause of a long frame asks for thousands of these.
const std::string& text_of(const std::array<int, 24>& traits) {
    static std::map<std::array<int, 24>, std::string> known;
    std::string& text = known[traits];
    if (!text.empty()) return text;
    text = "Material";
    for (size_t k = 0; k < traits.size(); ++k) text += (k <= 12 ? "|" : "") + std::to_string(traits[k]);
    return text;
}

}  // namespace

// Every effect once, deep below the ground and unheard: what flashes and burns is seldom in the scene when it is prepared.
void StartUp::_rehearse() {
    FX* const fx = game.fx;
    Boom* const boom = game.boom;
    if (!fx || !boom) return;
    Sfx* const ears = std::exchange(Sfx::I, nullptr);
    const Random chances = luck;                 // runs that draw nothing meet the same ones
    const Vec3 there{0, -500, 0};
    for (const char* surface : {"metal", "glass", "wood", "concrete", "flesh"}) fx->impact_surface(there, UP, surface);
    fx->muzzle({{}, there}, true, 1.5f);
    fx->tracer(there, there + UP * 9);
    fx->shell({{}, there}, UP);
    fx->fountain(there, 0.1f);
    for (const auto& stain : {pictures::blood(), pictures::scorch()}) fx->_decal(there, UP, stain, 0.5f);
    boom->explode(there);
    boom->make_fire(boom, there, 1, 0.1f);
    Car::rehearse(*boom, there);
    if (BulletTime::I) BulletTime::I->rehearse(there);
    std::vector<std::string> kinds = Ped::crowd_kinds();
    kinds.insert(kinds.end(), {"tb_police", "tb_swat", "tb_swat2"});
    for (const std::string& kind : kinds)        // who comes later, in his own clothes and in those of a gang
        for (const CharacterOpts& worn : {CharacterOpts(), StreetLife::clothes("")}) {
            Humanoid* const one = game.add<Humanoid>()->setup(kind, worn);
            one->position = there;
            _models.push_back(one);
        }
    Sfx::I = ears;
    luck = chances;
    kerb_height(0, 0);                           // reads them
    if (Breakables::I) Breakables::I->find_lights();
}

// Its colours and numbers cost nothing; what is named here may cost a shader.
std::string Game::_warm_mat_key(const Material* material) {
    if (!material) return "-";
    const Material& m = *material;
    std::string key;
    if (m.shader) {
        key = format("S%llu", static_cast<unsigned long long>(reinterpret_cast<uintptr_t>(m.shader.get())));
    } else {
        key = text_of({m.way, m.unlit, m.both_sides, m.writes_depth, m.wraps_light, m.faces_camera, m.sharp, m.soft_cut > 0, m.from, m.detail_from,
                       m.vertex_colors, m.clings > 0,
                       m.rough < 0.62f || m.metal > 0.02f, m.coat > 0, m.rim > 0, m.skin > 0, m.tests_depth, m.fogged, m.picture != nullptr,
                       m.normals != nullptr, m.rough_map != nullptr, m.metal_map != nullptr, m.glow_map != nullptr, m.detail != nullptr});
    }
    return m.next ? key + ">" + _warm_mat_key(m.next.get()) : key;
}

Task StartUp::_warm_up() {
    // Most of what was rehearsed is over within a second, long before its turn. So it holds still until then.
    std::vector<std::pair<Node*, Node::Runs>> still;
    for (Node* const one : std::initializer_list<Node*>{game.fx, game.boom, BulletTime::I})
        if (one) still.push_back({one, std::exchange(one->runs, Node::NEVER)});
    co_await next_frame(2);                      // smoke and sparks have their colours only once they fly

    std::set<std::pair<const Mesh*, const Material*>> seen;
    std::vector<Handle<Visual>> waiting;
    const bool cells = !run::flag("--nochunkwarm") && !Settings::url_flag("nochunkwarm");          // of the city
    for (Visual* visual : game.all<Visual>())
        if (visual->mesh && (cells || visual->parent() != game.world) && seen.insert({visual->mesh.get(), visual->material.get()}).second) waiting.push_back(visual);

    for (const Handle<Node>& model : _models)    // on the same meshes, in other clothes
        for (Visual* visual : model ? model.get()->all<Visual>() : std::vector<Visual*>())
            if (visual->mesh && !visual->materials.empty()) waiting.push_back(visual);

    // First all are begun, so that the driver works on many at once; then each is waited for.
    const bool at_once = run::flag("--prewarmfirst");      // in a single frame
    int64_t began = scene::clock_us();
    for (size_t done = 0; done < waiting.size() * 2; ++done) {
        const Visual* const visual = waiting[done % waiting.size()].get();
        if (visual && done < waiting.size()) view::begin_to_warm(*visual);
        else if (visual) view::warm(*visual);
        if (at_once || scene::clock_us() - began < SHARE) continue;
        if (LoadingScreen* const bar = _load_bar.get()) bar->raise(0.88f + 0.06f * float(done) / float(waiting.size()));
        co_await next_frame();
        began = scene::clock_us();
    }
    for (const auto& [one, runs] : still) one->runs = runs;
    _sub("warm-up");
}
