#pragma once
#include "platform/task.h"

#include <string>
#include <string_view>
#include <vector>

class Camera; class Car; class CityLife; class Game; class Humanoid; class Image; class Ped; class Player; class World;

// Unattended pictures of the running game: --shot=NAME stages one of the captures below, lets it play, saves the last picture
// and ends the program. ./check pictures takes them all.
//
//   tolvgame --headless --shot=tb_combo --outdir=shots     --frames=200 the last frame (else 40), or --frames=all: as many as it needs,
//                                                          --capture=5,10 more pictures on the way, --tod=21 the hour
//   tolvgame --blind --shot=list                           all of them, and how many frames each needs
//
//   captures_views.cpp     places, close-ups and the display     captures_fights.cpp   blows, dodges, the dive, the bail-out
//   captures_city.cpp      streets, districts, corners, filters  captures_play.cpp     crews, police, gore, blasts, touch
//   captures_people.cpp    guns, props, lamps, the dead          captures_holds.cpp    hands on guns, line-up, hits at heads
//   captures_vehicles.cpp  line-ups, seats, drives, explosions
class Capture : public Node {
public:
    explicit Capture(Game& game);
    bool read(const std::string& name);
    void step(float dt) override;

    Game& game;
    World* world = nullptr;                      // from the first frame on
    std::string name;                            // as it was asked for: "vclose_sedan_door"
    int frame = 0, last = 40;                    // so many have passed; after this one it is saved, and the program ends
    std::string after(std::string_view part) const { return name.substr(std::min(part.size(), name.size())); }       // "sedan_door"

    // What its camera sees. Until then it's the player's, with his display.
    Camera& eye();
    void look(Vec3 from, Vec3 at, float fov = 60, Vec3 up = UP);
    void as_player(bool with_display = true);
    void turn_view(float yaw, float pitch);      // the player's; it stays so for a moment, as if he had moved the mouse
    void show_display(bool on);
    void hour(float of_day);                     // the clock stands there from now on

    Task until(int frame);
    Task chk_save(std::string name);             // chk_NAME.png
    Task save(std::string file);                 // FILE.png or .jpg
    void ends_in(int frames);                    // sooner than asked for
    void save_as_last(const Image& picture);     // in place of what its camera sees, and the end
    [[gnu::format(printf, 3, 4)]] void expect(bool right, const char* what, ...);        // wrong ones are told, and the run fails

    // Stages that many captures share
    Vec3 ground(Vec2 at, float above = 0) const;
    void stand(Vec2 at, float heading);          // the player
    Car* park(const std::string& kind, Vec2 at, float heading, Color paint, const std::string& mode = "parked");
    void seat(Car& car);                         // the player, at once
    void clear(Vec2 around, float cars, float people = 0);
    Humanoid* body(const std::string& kind, float height, const std::string& holds, Vec3 at, float heading);

    // Places that suit any city
    struct Street { Vec2 at, way{0, 1}; float width = 10; Vec2 right() const { return right_of(way); } float heading() const; };
    Street _street_view(Vec2 centre, float radius = 260) const;          // straight, with houses on both sides
    Street _road_view(Vec2 centre, float least_width = 9) const;
    struct Rig { Vec3 middle, way, side, end; float width = 10; };
    Rig _shot_road();                                                    // a long straight street near the start
    Vec2 _district(std::string_view name) const;
    Vec2 start() const;

private:
    void _set_up();
    Task _in_the_arena();
    Task _save_shot(std::string file, bool last);
    void _save(const Image& picture, const std::string& file, bool last);
    void _tell_cost() const, _tell_rotors(const Car& car) const, _tell_player() const;

    std::string _outdir;
    std::vector<int> _extra;                     // saved on the way
    Handle<Camera> _eye;
    bool _set = false, _all = false;
    int _wrong = 0;
};

// One kind of capture. Names that end with a star stand for all that begin so. `play` stages it, and goes on while it lasts.
struct NamedCapture {
    std::string_view name;
    int frames;                                  // that show all of it; 0: it never ends
    Task (*play)(Capture& c);
    std::string_view examples = "";              // for a name with a star: "sedan heli_side"
};
using Captures = std::vector<NamedCapture>;
extern const Captures VIEW_CAPTURES, CITY_CAPTURES, PEOPLE_CAPTURES, VEHICLE_CAPTURES, FIGHT_CAPTURES, PLAY_CAPTURES, HOLD_CAPTURES;
