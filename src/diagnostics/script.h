#pragma once
#include "platform/task.h"

#include <cstdlib>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Game;

// Plays the game as a person would, by keys and mouse, and tells what comes of it. Each part of the text ends with a
// semicolon; the program ends after the last one. With --menu it begins in the title menu:
//
//   tolvgame --headless --film=30 --outdir=shots --script='at -35 -20 0; W+SHIFT 2; pic sprint; tell; SPACE+W 0.5; 3; RIGHT+LEFT 1; pic fire'
//
//   W+SHIFT 2        holds keys for seconds of game time; LEFT, RIGHT, MIDDLE are mouse buttons; without a time: a tap
//
// All other words stand in script_words.cpp, with what they do; --script=help prints them.
class Script : public Node {
public:
    Script();
    explicit Script(Game&);
    bool read(const std::string& text) { return _text = text, true; }
    static void help();                                      // prints every word
    void entered() override;
    ~Script() override;

private:
    Game* game = nullptr;                                    // null while the menu shows, or the city still loads
    std::string _text;

    // A part of the text: its word, and what follows it. Absent numbers are 0, or what is asked for.
    struct Said {
        std::vector<std::string> words;
        bool has(size_t i) const { return i < words.size(); }
        std::string text(size_t i) const { return has(i) ? words[i] : ""; }
        float number(size_t i, float absent = 0) const { return has(i) ? std::strtof(words[i].c_str(), nullptr) : absent; }
        Vec3 place(size_t i) const { return {number(i), number(i + 1), number(i + 2)}; }
    };
    // Some do their work at once, some take their time. `anywhere`: in the menu, too.
    struct Word {
        std::string_view word, example, help;
        void (*at_once)(Script&, const Said&) = nullptr;
        Task (*lasts)(Script&, const Said&) = nullptr;
        bool anywhere = false;
        Word(std::string_view word, std::string_view example, std::string_view help, void (*does)(Script&, const Said&))
            : word(word), example(example), help(help), at_once(does) {}
        Word(std::string_view word, std::string_view example, std::string_view help, Task (*does)(Script&, const Said&), bool anywhere = false)
            : word(word), example(example), help(help), lasts(does), anywhere(anywhere) {}
    };
    struct Words;                                            // script_words.cpp
    static const std::vector<Word>& words();
    static Game* running();                                  // null while the menu shows, or the city still loads

    Task _play();
    Task _strip(std::string name, int pictures, float apart), _film(std::string name, float apart);
    Task _ride(float metres, float speed), _stroll(float metres, float speed), _carry(Vec2 from, Vec2 to, float speed);
    bool _hold(const std::string& keys, bool pressed);       // false: one of them is unknown
    void _look(Vec3 from, Vec3 at, float fov);
    void _tell() const, _tell_people() const, _tell_near(float far) const, _tell_hunt() const;
    void _save(const class Image& picture, const std::string& name);
    Handle<class Car> _car;                                  // the newest that it made
    Task _drive(Vec2 goal, float fastest = 20), _drives(int many, uint64_t seed, std::string kind, float sees), _flee(float patience);
    Task _getaways(std::string kind, int many, int level, uint64_t seed, std::string means), _hides(std::string kind, int many, int level, uint64_t seed), _besieged(int level), _turfs(int only), _falls(int many, uint64_t seed, int only);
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
    bool _free = false;                                      // the last flight ended well
};
