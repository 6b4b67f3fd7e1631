#pragma once
#include "platform/node.h"

#include <string>
#include <string_view>
#include <vector>

struct CharacterOpts;
class Game;
class Gangster;
class Ped;

// Who belongs to a place: gangs on their turfs, and people who stroll along the water's edge. They are there while the
// player is about, and missions send for crews of their own.
class StreetLife : public Node {
public:
    static StreetLife* I;                        // null in the arena

    struct Turf { Vec3 pos; std::string gang; std::vector<Handle<Gangster>> crew; };         // gang: its district
    std::vector<Turf> turfs;
    std::vector<Handle<Ped>> beach;

    StreetLife* setup(Game* game);
    static CharacterOpts clothes(std::string_view district);             // in the colour of its gang
    std::vector<Handle<Gangster>> spawn_crew(Vec3 at, std::string_view district, int n, bool hostile = false, bool mission = false,
                                             const std::vector<std::string>& weapons = {"pistol", "smg"});
    void _free(std::vector<Handle<Gangster>>& crew);
    void step(float dt) override;
    void leaving() override;

private:
    void _mind_turfs(Vec3 player), _mind_the_beach(Vec3 player);
    bool _add_stroller(Vec3 player);
    void _take_out(Ped& person);
    bool _unseen(Vec3 at) const;

    Game* _game = nullptr;
    float _t = 0;                                // s to the next look
};
