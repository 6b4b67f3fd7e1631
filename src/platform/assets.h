#pragma once
#include "platform/image.h"
#include "platform/task.h"

class Mesh;
class Sound;
struct Shader;

// Models, pictures, sounds and shaders from files. Each file is loaded once and shared by everybody; where there is
// nothing to be had, the answer is null and one warning names the file.
std::unique_ptr<Node> load_model(std::string_view path);             // without a parent; its meshes, materials and clips are shared
std::unique_ptr<Node> copy_of(const Node& model);                    // skeletons get a pose of their own
std::shared_ptr<Texture> load_texture(std::string_view path);        // "assets/tex/walls/": 0.png, 1.png and so on as layers
std::shared_ptr<Sound> load_sound(std::string_view path);
std::shared_ptr<Shader> load_shader(std::string_view name);          // "ground" is shaders/ground.glsl

// All below `top`, and its marks: places, bodies, visuals, lights, texts. Classes of the game's own become plain ones.
// Loading hands them to `into`, child by child; await it. A broken file costs a warning and adds nothing.
bool save_tree(const Node& top, std::string_view path);
Task load_tree(std::string path, Handle<Node> into, std::function<float()> ms_per_frame);

namespace assets {
    // Loads in the background: .glb, .ogg and pictures. They stay for the next scene.
    // `awaited`: before all that was wanted earlier.
    void want(const std::vector<std::string>& paths, bool awaited = false);
    float progress(std::string_view path);       // 0 to 1, 1 also when it failed
    bool loaded(std::string_view path);
    bool refresh(std::string_view path);         // a texture in use reads its file anew
    bool refreshes(std::string_view path);       // the same, one layer a call; true while some are missing

    // Models whose path begins so are only drawn from here on: what the card has of them needn't be kept beside it. The next scene
    // reads their files again.
    void only_drawn(std::string_view beginning);
    void only_drawn(const Node& top);            // and meshes below it that were made in code and belong to nobody else
    void only_drawn(Mesh& mesh);                 // and this one, with its shadow

    void forget_unseen(std::string_view beginning);          // pictures whose path begins so and that nobody holds; they can be loaded again

    // `work` touches no node and runs on another thread; `then` is called between two frames, while `owner` lives.
    void aside(std::function<void()> work, Node* owner, std::function<void()> then);
}
