#pragma once
#include "studio/city/cells.h"
#include "studio/city/heights.h"

#include "platform/json.h"

#include <map>
#include <string>
#include <vector>

// What the game takes for granted about the city's models, pictures and lists: it searches them by name and stands colliders,
// lights and shop fronts around sizes of its own. A wrong name or size would only switch something off there, so it fails here.

// A piece of a model as its file has it.
struct Piece {
    struct Triangle { Vec3 a, b, c; int surface; };
    struct Surface {
        std::string material, shader, picture;
        float glow = 0, cut = 0;                     // red, green and blue together; the alpha at which it is cut out, 0: never
        Vec2 uv_low{1e9f, 1e9f}, uv_high{-1e9f, -1e9f};
    };
    std::vector<Triangle> triangles;
    std::vector<Surface> surfaces;
    Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};
    Vec3 at;                                         // of its node
    bool moved = false;                              // it, or what it hangs on, is moved, turned or scaled
    bool wears(const std::string& word) const;       // in the name of a material
};
using Pieces = std::map<std::string, Piece>;

Pieces pieces_of(const std::string& glb, const char* name, bool only_boxes = false);

// Each breaks a rule, with the name of what is wrong, where something is not as the game expects it.
void keep_street_kit(const Pieces& kit);             // contract.cpp            names, boxes, materials
void keep_city_kit(const Pieces& kit);
void keep_ferris_wheel(const Pieces& wheel);
void keep_roof_kit(const Pieces& details, const Pieces& tank, const Pieces& pipe);
void keep_seagull(const Pieces& gull);

void measure_street_kit(const Pieces& kit);          // contract_measures.cpp   what lies inside of the boxes
void measure_city_kit(const Pieces& kit);
void measure_ferris_wheel(const Pieces& wheel);
void measure_roof_kit(const Pieces& details, const Pieces& tank);
void measure_seagull(const Pieces& gull);

void keep_pictures();                                // contract_pictures.cpp

// The lists and grids in data/ as they were made, whoever made them.
struct CityFiles {
    Json layout, kerbs, quays, bridges, zebras;
    Json floors, blocks, roofs, windows;             // of the houses, by model
    Json placements, crowd;
    Cells cells;
    Heights heights;
    struct Lamp { Vec3 at, color; float energy, reach, prop; };
    std::vector<Lamp> lights;
};
CityFiles read_city_files();
void keep_ground(const CityFiles& city);             // contract_ground.cpp     cells, heights, kerbs, quays, bridges, zebras
void keep_layout(const CityFiles& city);             // contract_layout.cpp     streets, shops, doors, props, places of the game
void keep_houses(const CityFiles& city);             // contract_houses.cpp     what is known of every house
void keep_house_models(const Json& lots, const std::map<std::string, Pieces>& families);
void keep_scenery(const Json& layout, const Pieces& scenery);
void keep_view_from_above(const Pieces& far_city, const Pieces& scenery);
void keep_known_places(const CityFiles& city);       // contract_places.cpp     what must stand, or must not, at certain places
void keep_placements(const CityFiles& city);         // contract_layout.cpp     promenade, landmarks, trees, the size of the crowd

// Asks the same of many things, and names the first that fails. `spared`: the share that may.
class Each {
public:
    explicit Each(const char* rule, float spared = 0) : _rule(rule), _spared(spared) {}
    ~Each();
    void is(bool good, const std::string& name);
    void is(bool good, Vec2 place);

private:
    const char* _rule;
    float _spared;
    int _all = 0, _bad = 0;
    std::string _first;
};
