#pragma once
#include "platform/visual.h"

#include <map>
#include <string>
#include <vector>

// Models by name, and the small things of the street that stand everywhere: benches, palms, kiosks.
struct Kit {
    // A new instance of assets/models/NAME.glb, without a parent. Instances share meshes, materials and clips.
    // Null, and one warning, when there is none.
    static std::unique_ptr<Node> load_glb(std::string_view name);

    // The street's things, by their names in assets/models/kit.glb: "Bench", "palm:Crown0", "yacht:Hull"; and those of
    // t549_citykit.glb: "t549:Fountain".
    using Meshes = std::map<std::string, std::shared_ptr<Mesh>, std::less<>>;
    using Places = std::map<std::string, Transform, std::less<>>;
    static Meshes& meshes();
    static Places& xforms();                     // where each stands within its file; absent: at the origin

    static Transform _local_to(const Node* root, const Node* node);      // the node's place, seen from the root
};

// Draws thousands of things in few calls: equal models within 100 m of each other become one node.
//
//   Batcher batch;
//   Batcher::Placed bench = batch.add("Bench", place, 90);      // seen from 90 m
//   batch.build(world);
//   Batcher::hide(bench);                                       // somebody drove into it
class Batcher {
public:
    struct Cell {
        std::string key;                         // "Bench|3|-2": model, then the cell's place
        std::shared_ptr<Mesh> mesh;
        std::vector<Transform> copies;           // until it is built; then they are in `node`
        float from = 0, range = 0;               // m; range 0: seen from everywhere
        bool shadow = true;
        Handle<Visual> node;
    };
    struct Placed {                              // one thing; empty when the kit lacks its model
        std::shared_ptr<Cell> cell;
        int index = -1;
        std::shared_ptr<Cell> far = nullptr;     // where a plainer one stands for it
        int far_index = -1;
        explicit operator bool() const { return cell != nullptr; }
    };

    // Where the kit has "NAMELod" beside "NAME", that one is seen from afar.
    Placed add(std::string_view model, const Transform& at, float range, bool shadow = true);
    Placed add_mesh(std::string_view key, std::shared_ptr<Mesh> mesh, const Transform& at, float range, bool shadow = true, float from = 0);
    int build(Node* parent);                     // the number of nodes made; then it is empty again
    void adopt(Node* parent);                    // takes over what another run built and saved below it
    Placed placed(std::string_view key, int index) const;        // of what was built, by cell key
    void set_range_scale(float k);               // of everything that it ever built; palms also heed the setting `veg`
    static void hide(const Placed& thing), show(const Placed& thing);    // the second takes back the first

private:
    void _apply_range(Cell& cell) const;

    std::map<std::string, std::shared_ptr<Cell>, std::less<>> _open, _built;
    float _scale = 1;
};
