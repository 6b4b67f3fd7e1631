#pragma once
#include "platform/image.h"
#include "platform/task.h"

class Sound;
struct Shader;

// Models, pictures, sounds and shaders from files: one load for each path, shared by everybody.
// one load for each path; null and one warning when there is nothing
std::unique_ptr<Node> load_model(std::string_view path), copy_of(const Node& model);        // without a parent
std::shared_ptr<Texture> load_texture(std::string_view path);
std::shared_ptr<Sound> load_sound(std::string_view path);
std::shared_ptr<Shader> load_shader(std::string_view name);                      // "ground" is shaders/ground.glsl

// All below `top`, and its marks: places, bodies, visuals, lights, texts. Classes of the game's own become plain ones.
// Loading hands them to `into`, child by child; await it. A broken file costs a warning and adds nothing.
bool save_tree(const Node& top, std::string_view path);
Task load_tree(std::string path, Handle<Node> into, float ms_per_frame);

namespace assets {
    void want(const std::vector<std::string>& paths);                            // in the background, kept for the next scene
    float progress(std::string_view path);                                       // 0 to 1, 1 also when it failed
    bool loaded(std::string_view path), refresh(std::string_view path);          // refresh: a texture in use reads its file anew
    void aside(std::function<void()> work, Node* owner, std::function<void()> then);
}
