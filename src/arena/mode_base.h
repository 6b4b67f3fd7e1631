#pragma once
#include "arena/nav.h"

#include "platform/node.h"

#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class Fighter; class Game; struct HudMap; struct HudPen; class Player; class World;

// What every arena mode needs: rivals, loot, the player's end, the last page. The game and its HUD call the hooks.
class ModeBase : public Node {
public:
    struct Loot { Handle<Node> node; Vec2 p2; float y = 0; std::string type; bool taken = false; };      // y: where it floats
    using Item = std::shared_ptr<Loot>;

    Game* game = nullptr;
    World* world = nullptr;
    Nav nav;
    std::vector<Handle<Fighter>> agents;         // the dead stay in it
    std::vector<Item> loot;
    bool over = false;                           // the last page is open, or on its way
    float t = 0;                                 // s of the match
    int kills = 0;                               // the player's
    bool player_dead = false;
    static constexpr float HURT = 0.35f;         // s that the red edge lasts
    float dead_t = 0, hurt_t = 0;                // s since then; s left of it
    Vec2 hurt_from;                              // where who hit him stood

    // Hooks
    virtual void setup(Game* game);
    virtual void on_death(Fighter&, Node* /* source: the player, a rival, or this mode */, bool /* head */, std::string_view /* gun */) {}
    virtual void on_player_hit(Fighter& by, float damage);
    virtual void on_player_dead();
    virtual std::vector<std::pair<Vec3, std::string>> map_icons() const;
    virtual void minimap(const HudMap&) const {}
    virtual void draw_hud(const HudPen&) const {}
    virtual float corner() const { return 0; }   // how far down it fills the screen's upper right one, in units

    std::vector<Node*> combatants() const;       // who has landed and lives, the player last
    int alive_agents() const;                    // those in the air too
    Fighter* spawn_agent(std::string_view kind, Vec2 at);
    Item spawn_loot(std::string_view type, Vec2 at);
    Item nearest_loot(Vec2 from, const Fighter& who, float most) const;
    bool take_loot(Loot& item, Fighter* who);    // null: the player
    void end_screen(const std::string& title, Color color, const std::vector<std::string>& lines);

protected:
    void _loot_tick();

private:
    bool _player_takes(std::string_view type), _rival_takes(std::string_view type, Fighter& who);
};
