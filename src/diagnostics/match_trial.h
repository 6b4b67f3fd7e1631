#pragma once
#include "platform/node.h"

#include <map>
#include <string>
#include <string_view>

class Fighter;
class Game;
class ModeBR;

// One match of Battle Royale without anybody at the keys, and a line that tells how it went: --brtrial=still for a player who
// does nothing, --brtrial=plays for middling hands. With --brgod he sees the last rival fall.
class MatchTrial : public Node {
public:
    explicit MatchTrial(Game& game) : game(game) { runs = ALWAYS; }
    bool read(const std::string& how);
    void step(float dt) override;

private:
    struct Track { std::string first_gun; bool armed = false; Vec2 at; float still = 0, outside = 0; };
    void _watch(const ModeBR& match, float dt), _tell(const ModeBR& match) const;
    void _play(ModeBR& match, float dt);
    void _walk(ModeBR& match, Vec2 to);
    bool _fight(ModeBR& match, float dt);

    Game& game;
    bool _plays = false;
    float _fire_t = 0, _route_t = 0;             // s until he fires, and until he looks for the way
    std::vector<Vec2> _way;
    std::map<const Fighter*, Track> _tracks;
    const Fighter* _last = nullptr;              // who fell last
    float _still = 0, _outside = 0;              // the longest of all, s
    std::string _where;                          // of the longest standstill
};
