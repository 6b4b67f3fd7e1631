// The window on the desktop.
#include "platform/window.h"

#include "platform/frame.h"
#include "platform/gl.h"
#include "platform/print.h"

#include <SDL2/SDL.h>
#include <chrono>
#include <cstdio>
#include <thread>

namespace {
using Clock = std::chrono::steady_clock;

SDL_Window* opened = nullptr;
run::Window shown_as = run::WINDOWED;
int fps_limit = 0;
Clock::time_point next_picture;

struct Size { int width = 1280, height = 720; };
Size size_asked() {
    Size size;
    if (const auto text = run::option("--size=")) {
        Size asked;
        if (std::sscanf(text->c_str(), "%dx%d", &asked.width, &asked.height) == 2 && asked.width >= 16 && asked.height >= 16 &&
            asked.width <= 8192 && asked.height <= 8192)
            size = asked;
        else
            warn("--size=%s is no size; 1280x720 is one", text->c_str());
    }
    return size;
}

SDL_Window* make_window(Size size) {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);                 // the picture is drawn elsewhere and only copied here
    const Uint32 how = SDL_WINDOW_OPENGL | (run::headless() ? 0 : SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    return SDL_CreateWindow("TOLVGAME", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width, size.height, how);
}

// A screen takes a picture when it is finished. Where there is none the driver would put off more and more of them, until
// one that has to wait halts for a second.
void wait_for_last() {
    static GLsync last = nullptr;
    if (last) glClientWaitSync(last, 0, GL_TIMEOUT_IGNORED), glDeleteSync(last);
    last = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
}

void close_window() {
    SDL_DestroyWindow(opened);
    opened = nullptr;
    SDL_Quit();
}
}

void frame::open_window() {
    if (!run::draws() || opened) return;
    if (run::headless()) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // Without a card the driver keeps a thread for each processor. One is better left to the game. Another thread takes the
    // game's orders, so that it can go on with the next picture.
    setenv("mesa_glthread", "true", 0);
    setenv("MESA_DEBUG", "silent", 0);           // or it tells the player about that
    setenv("LP_NUM_THREADS", std::to_string(std::max(run::processors() - 1, 1)).c_str(), 0);
    if (SDL_Init(SDL_INIT_VIDEO) == 0) opened = make_window(size_asked());
    if (!opened || !SDL_GL_CreateContext(opened)) {
        std::fprintf(stderr, "No window with OpenGL ES 3: %s\n", SDL_GetError());
        std::exit(1);
    }
    SDL_GL_SetSwapInterval(run::headless() ? 0 : 1);
    run::pages_for_large_pieces(true);
    std::atexit(close_window);
}

bool window::open() { return opened; }
SDL_Window* window::handle() { return opened; }

Vec2 window::pixels() {
    int width = 1280, height = 720;
    if (opened) SDL_GL_GetDrawableSize(opened, &width, &height);
    return {float(width), float(height)};
}

void window::show() {
    SDL_GL_SwapWindow(opened);
    if (run::headless()) return wait_for_last();
    if (fps_limit <= 0) return;
    std::this_thread::sleep_until(next_picture);
    next_picture = std::max(next_picture, Clock::now() - std::chrono::milliseconds(50)) + std::chrono::microseconds(1000000 / fps_limit);
}

void window::hand(bool on) {
    if (!opened || run::headless()) return;
    static SDL_Cursor* const shapes[] = {SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW), SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_HAND)};
    SDL_SetCursor(shapes[on]);
}

run::Window run::window() { return shown_as; }

void run::window(Window how, bool vsync, int most_fps) {
    fps_limit = most_fps;
    if (!opened || headless()) {
        shown_as = how;
        return;
    }
    const Uint32 modes[] = {0, SDL_WINDOW_FULLSCREEN_DESKTOP, SDL_WINDOW_FULLSCREEN};
    if (SDL_SetWindowFullscreen(opened, modes[how]) == 0) shown_as = how;
    else warn("The window stays as it is: %s", SDL_GetError());
    SDL_GL_SetSwapInterval(vsync ? 1 : 0);
}

Edges run::safe_area() { return {}; }
bool run::phone() { return false; }
float run::pixel_ratio() { return 1; }
bool run::touch_screen() { return opened && SDL_GetNumTouchDevices() > 0; }

void run::open_address(std::string_view url) {
    if (SDL_OpenURL(std::string(url).c_str()) != 0) warn("Nothing here opens %s", std::string(url).c_str());
}
