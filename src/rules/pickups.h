#pragma once
#include "platform/node.h"

#include <string>
#include <vector>

class Game;

// What lies about to be taken, and what shops sell. Hidden stashes and what the dead had on them are cash; the rest comes
// back a minute after somebody has taken it.
class Pickups : public Node {
public:
    explicit Pickups(Game& game) : game(game) {}

    struct Cash { Vec3 pos; int val = 0; Handle<Node> node; bool small = false; };       // small: dropped, no stash
    std::vector<Cash> cash;
    struct Item {
        Vec3 pos;
        std::string type;                        // health, armor, bribe, pistol, smg; w_uzi and so on; shop_gun, shop_tool
        Handle<Node> node;
        float wait = 0, cd = 0;                  // s until it lies there again; until the shop serves again
        bool is_shop() const { return type.starts_with("shop_"); }
    };
    std::vector<Item> items;
    int mission_stage = 0;                       // 0: the helipad's bonus is open, 1: the stash hunt is on, 2: all is found

    void _spawn_pickups(), _spawn_items(), _spawn_arsenal();             // when a campaign begins
    void _drop_cash(Vec3 beside);                // none in the arena
    int _big_left() const;                       // stashes not found yet
    bool _elevator();                            // the hotel's, for who stands at one of its doors
    void collect(float dt);                      // every frame: cash
    void _items_update(float dt);                // every frame of the campaign

private:
    void _helipad_bonus(), _end_the_hunt();
    bool _take(const Item& item);                // false: he has no use for it

    Game& game;
};
