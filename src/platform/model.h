#pragma once
#include "platform/mesh.h"
#include "platform/skeleton.h"

// A model file as it was read: all that any thread may make of it. Nodes and textures come later, in assets.cpp.
struct Model {
    struct Part {
        std::string name;
        enum Kind { PLAIN, VISUAL, SKELETON, FOLLOWER } kind = PLAIN;
        int parent = -1;                         // in `parts`, where parents stand first; -1: the model itself
        Vec3 position, scale{1, 1, 1};
        Quat rotation;
        std::shared_ptr<Mesh> mesh;              // VISUAL
        bool skinned = false;                    // VISUAL: its parent is the skeleton
        std::shared_ptr<const std::vector<Bone>> bones;     // SKELETON
        std::string bone;                        // FOLLOWER
    };
    struct Picture {
        std::string path;                        // of a file of its own
        Image image;                             // or this one, which lies in the model
    };
    struct Wears {                               // a material that still lacks its picture or shader
        std::shared_ptr<Material> material;
        Material::Map Material::*slot = nullptr;
        int picture = -1;
        std::string shader;
    };

    std::string path;
    std::vector<Part> parts;
    std::vector<Picture> pictures;
    std::vector<std::shared_ptr<Texture>> textures;         // of the pictures, as far as they are made
    std::vector<Wears> wears;
    std::shared_ptr<Clips> clips;                // null: it has none
};

// Reads binary glTF. Null, and one warning that names the file, when there is nothing to be had.
std::shared_ptr<Model> read_model(std::string_view path);
Image picture_in(std::string_view path, int number);         // one of `pictures` that lies in the model
