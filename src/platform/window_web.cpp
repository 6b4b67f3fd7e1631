// The page's canvas as the window.
#include "platform/window.h"

#include "platform/frame.h"
#include "platform/input.h"
#include "platform/print.h"
#include "platform/view.h"

#include <algorithm>
#include <emscripten.h>
#include <emscripten/html5.h>

// What the browser keeps free on that side for notches and round corners, measured on an element that is nowhere to be seen.
// clang-format off
EM_JS(double, page_inset, (const char* name), {
    const side = UTF8ToString(name);
    const probe = document.createElement("div");
    probe.style.cssText = "position:fixed;visibility:hidden;padding-" + side + ":env(safe-area-inset-" + side + ",0px)";
    document.body.append(probe);
    const found = parseFloat(getComputedStyle(probe).getPropertyValue("padding-" + side));
    probe.remove();
    return found || 0;
});
// clang-format on

namespace {

constexpr const char* CANVAS = "#canvas";
EMSCRIPTEN_WEBGL_CONTEXT_HANDLE context = 0;

// The canvas has as many pixels as the screen behind it.
void fit() {
    double width = 0, height = 0;
    emscripten_get_element_css_size(CANVAS, &width, &height);
    const double fine = emscripten_get_device_pixel_ratio();
    emscripten_set_canvas_element_size(CANVAS, std::max(int(width * fine), 16), std::max(int(height * fine), 16));
}

}  // namespace

void frame::open_window() {
    if (!run::draws() || context) return;
    fit();
    EmscriptenWebGLContextAttributes how;
    emscripten_webgl_init_context_attributes(&how);
    how.majorVersion = 2;
    how.depth = how.antialias = how.alpha = false;
    how.powerPreference = EM_WEBGL_POWER_PREFERENCE_HIGH_PERFORMANCE;
    context = emscripten_webgl_create_context(CANVAS, &how);
    if (context <= 0 || emscripten_webgl_make_context_current(context) != EMSCRIPTEN_RESULT_SUCCESS) {
        warn("This browser has no WebGL 2");
        emscripten_force_exit(1);
    }
    emscripten_webgl_enable_extension(context, "WEBGL_debug_renderer_info");    // or nobody learns that a processor draws
    emscripten_set_resize_callback(EMSCRIPTEN_EVENT_TARGET_WINDOW, nullptr, true, [](int, const EmscriptenUiEvent*, void*) -> EM_BOOL {
        fit();
        input::send({.kind = Event::RESIZED});
        return true;
    });
}

bool window::open() { return context; }

Vec2 window::pixels() {
    int width = 1280, height = 720;
    if (context) emscripten_get_canvas_element_size(CANVAS, &width, &height);
    return {float(width), float(height)};
}

void window::show() {}                           // the browser does when a frame returns

void window::hand(bool on) {
    EM_ASM({ Module.canvas.style.cursor = $0 ? "pointer" : "default"; }, on);
}

run::Window run::window() {
    EmscriptenFullscreenChangeEvent now;
    return emscripten_get_fullscreen_status(&now) == EMSCRIPTEN_RESULT_SUCCESS && now.isFullscreen ? FULLSCREEN : WINDOWED;
}

void run::window(Window how, bool, int) {
    if (how == window()) return;
    if (how == WINDOWED) emscripten_exit_fullscreen();
    else emscripten_request_fullscreen(CANVAS, true);    // at the next click or key: browsers want one
}

Edges run::safe_area() {
    const auto side = [](const char* name) { return float(page_inset(name) * emscripten_get_device_pixel_ratio()) / std::max(view::ui_scale, 0.01f); };
    return {side("left"), side("top"), side("right"), side("bottom")};
}
bool run::phone() { return EM_ASM_INT({ return /Android|iPhone|iPad|Mobile/i.test(navigator.userAgent) || matchMedia("(pointer: coarse)").matches ? 1 : 0; }); }
float run::pixel_ratio() { return std::max(float(emscripten_get_device_pixel_ratio()), 1.0f); }
bool run::touch_screen() { return EM_ASM_INT({ return navigator.maxTouchPoints > 0 ? 1 : 0; }); }

void run::open_address(std::string_view url) {
    EM_ASM({ window.open(UTF8ToString($0), "_blank", "noopener"); }, std::string(url).c_str());
}
