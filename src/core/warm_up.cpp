// Shaders, textures and meshes are prepared while the loading screen still stands, so that nothing stutters when it
// first comes into sight.
#include "core/game.h"
#include "core/loading_screen.h"

#include "platform/camera.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/visual.h"

#include <set>

namespace { constexpr int64_t SHARE = 40000; }    // us of each frame; the bar may jerk a little

Task Game::_warm_up() {
    // Behind the loading screen the scene would be drawn for nobody, at the price of the warm-up itself.
    const Handle<Camera> eye = Camera::current();
    Camera* const shut = add<Camera>("Shut");
    shut->look_through();
    shut->retire();

    std::set<std::pair<const Mesh*, const Material*>> seen;
    std::vector<Handle<Visual>> waiting;
    for (Visual* visual : all<Visual>())
        if (visual->mesh && seen.insert({visual->mesh.get(), visual->material.get()}).second) waiting.push_back(visual);

    int64_t began = scene::clock_us();
    for (size_t done = 0; done < waiting.size(); ++done) {
        if (const Visual* visual = waiting[done].get()) view::warm(*visual);
        if (scene::clock_us() - began < SHARE) continue;
        if (LoadingScreen* const bar = load_bar.get()) bar->raise(0.88f + 0.12f * float(done) / float(waiting.size()));
        co_await next_frame();
        began = scene::clock_us();
    }
    if (Camera* const open = eye.get()) open->look_through();
    _sub("warm-up");
}
