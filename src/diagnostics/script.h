#pragma once
#include "platform/task.h"

#include <memory>
#include <string>
#include <vector>

class Game;

// Plays the game as a person would, by keys and mouse, and tells what comes of it. Each part of the text ends with a
// semicolon; the program ends after the last one. With --menu it begins in the title menu:
//
//   tolvgame --headless --film=30 --outdir=shots --script='at -35 -20 0; W+SHIFT 2; pic sprint; tell; SPACE+W 0.5; 3; RIGHT+LEFT 1; pic fire'
//
//   W+SHIFT 2        holds keys for seconds of game time; LEFT, RIGHT, MIDDLE are mouse buttons; without a time: a tap
//   down W+SHIFT     holds them until  up W+SHIFT
//   look 200 -30     moves the mouse by pixels
//   at X Z H         puts the player there, facing H
//   find w_uzi 30    looks at the city's first one from so many metres; the kinds stand in finds.h
//   car KIND 2       stands one to his right, with so many people in it;  traffic N adds cars that follow lanes
//   by boat 2        puts the player beside the third boat that waits somewhere, which is the newest car from now on
//   wall 12          a wall across the newest car's way, so many m ahead;  wall 12 1  1 m high;  roll 15  lets it go at 15 m/s;  siren  on or off (a van turns into SWAT's)
//   put X Z H        puts the newest car there, facing H;  put goal  7 m before where the gold line leads
//   left 80          leaves the newest car 80 hit points;  wreck  burns it out;  paint 0.2 0.4 0.9  mends it
//   shot X Y Z  X Y Z  fires a rifle from the first place at the second, seen from the newest car: x to its left, z ahead
//   beside X Y Z  X Y Z  looks from there to there, likewise; a seventh number is the angle of view
//   boom X Z         something explodes there;  boom X Z 0.3  a small thing
//   from X Y Z  X Y Z  looks from the first place at the second, without the display;  back: as the player sees it
//   pic NAME         saves NAME.png;  strip NAME 12 0.1 saves 12 small pictures 0.1 s apart as one
//   film NAME 2      from here on saves NAME-001.png, NAME-002.png and so on every so many seconds, whatever else goes on
//   fight KIND KIND  two passers-by before him come to blows;  fight  two of those who walk there, and looks at them
//   person KIND 1.3  stands one so many metres before him (without a number 7), to be shot at, and then:
//   passer KIND 3 1  stands a passer-by there, and so many metres to his right, who answers as he likes
//   struck heavy 9 4            by a fist, with damage and push;  struck upper 12 3  by a bullet there;  struck blast 60 6
//   struck car 39 4.7 5.4       by a car that comes from his left: damage, m/s along its way and up
//   severed LeftArm 7           that comes off the dead, with so much force
//   arm              gives him every weapon and rounds for it
//   arm 17           leaves him so many rounds for the pistol and none for the rest, as an arrest does
//   hurt 40          takes hit points from him
//   hour 20          of the clock
//   pad A+RT 0.5     holds buttons and triggers of a pad; without a time: a tap;  pad left 0 -1  tilts a stick until it is
//                    told otherwise;  pad off  unplugs it;  pad on  plugs it in again
//   wait 2           seconds of game time;  started  until the game runs
//   drive X Z        follows the gold line to there in the car that he sits in, by W, A, S and D;  drive X Z 32  at up to 32 m/s
//   go X Z           gets there on foot, or takes a car where it is far
//   drives 20 7      so many drives across the city, each in a new sedan; another number: other places;  drives 20 7 moto 40  on
//                    motorbikes, by somebody who looks no more than 40 m ahead
//   story 1 3        plays these missions of the story by keys and mouse;  story 6 6 5  in at most five tries
//   mission 4        makes this the next one, and puts the player before its mark
//   work taxi 10     does that vehicle's side job so many times, as far as he gets, and tells what a minute of it pays
//   race 1 gt        drives the city's first race in that car
//   luck 7           from here on chance falls as this number has it
//   flee 120         drives from the police for so many seconds at most, and tells whether they have lost him
//   getaways van 10 2 7  flees ten times from level 2, each time in a van and from somewhere else, and counts how often he gets away
//                        getaways foot 10 3 7 500  on foot until he has found a car, and with $500, which he takes to a garage
//   hides foot 10 2 7   stands still in ten back yards, two minutes each, and counts how often level 2 loses him;  hides van 10 2 7  at the wheel
//   turfs            walks through every gang's turf, unarmed and then with a drawn gun;  turfs 3  only the third
//   crews            stands three men each of two gangs before him, side by side
//   texts            from here on prints whatever the screen says, and for how long
//   people           prints where everybody is and what he does, and how many are in view
//   near 60          prints where each vehicle and each person is within so many metres, where it faces, and how fast it is
//   wanted 3         so many stars;  hunt  prints who is after him
//   arrest           he is taken to the station, wherever he is
//   besieged 3       from here on so many stars that never cool, but nobody can arrest or kill him, or wreck his car
//   watch            from here on counts what is odd about people;  watched  tells
//   ride 2000 15     carries the player so many metres along the streets, at that many m/s;  stroll 90 5  along his pavement
//   tell             prints where he is, how fast, where the gold line leads, what he has left and is armed with, and how much
//                    the last frame held
class Script : public Node {
public:
    Script();
    explicit Script(Game&);
    bool read(const std::string& text) { return _text = text, true; }
    void entered() override;
    ~Script() override;

private:
    Game* game = nullptr;                                    // null while the menu shows, or the city still loads
    std::string _text;

    Task _play();
    Task _strip(std::string name, int pictures, float apart), _film(std::string name, float apart);
    Task _ride(float metres, float speed), _stroll(float metres, float speed), _carry(Vec2 from, Vec2 to, float speed);
    bool _hold(const std::string& keys, bool pressed);       // false: one of them is unknown
    void _look(Vec3 from, Vec3 at, float fov);
    void _tell() const, _tell_people() const, _tell_near(float far) const, _tell_hunt() const;
    void _try(class Car& car, const std::string& what, Vec3 a, Vec3 b, float fov);
    void _save(const class Image& picture, const std::string& name);
    Handle<class Car> _car;                                  // the newest that it made
    Task _drive(Vec2 goal, float fastest = 20), _drives(int many, uint64_t seed, std::string kind, float sees), _flee(float patience);
    Task _getaways(std::string kind, int many, int level, uint64_t seed, int cash), _hides(std::string kind, int many, int level, uint64_t seed), _besieged(int level), _turfs(int only);
    void _put_into(const std::string& kind, Vec2 at, class Random& chance);
    Task _press_pad(std::vector<std::string> words);
    Handle<class Driver> _driver;
    std::unique_ptr<class VirtualPad> _pad;
    Handle<class Camera> _eye;                               // where `from` put it
    Handle<class Ped> _person;                               // the last one
    void _quarrel();
    Ped& _passer(const std::string& kind, float far, float aside);
    void _strike(const std::string& how, float damage, float push, float up);
    Handle<class CrowdWatch> _watch;
    int _status = 0;
};
