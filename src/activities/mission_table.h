#pragma once
#include <string>
#include <string_view>
#include <vector>

// The story: eight missions in their order, each a list of steps. Which rule a step follows stands in mission_steps.cpp.
// Places: "dist:Neon Point" the middle of a district; "safe:Seaview" in front of the hotel; "poi:3" a square, by distance.
struct MissionStep {
    std::string_view t;                          // its rule
    std::string_view txt;                        // what the player reads; empty: the rule has words of its own
    std::string_view at;                         // its goal
    float time = 0;                              // s; 0: no limit
    std::string_view kind;                       // of vehicle
    std::string_view gang;                       // a district
    int n = 0;                                   // attackers, drops, stars
    float hp = 200;                              // of a boss
    bool road_only = false, carry = false;
    std::vector<std::string> waits{};            // kinds of people at its goal
    std::string_view w, alt;                     // weapons that count
    std::vector<std::string> weapons{"pistol", "smg"};       // of attackers, in turn
    std::vector<std::string_view> lines;
};

struct MissionRecord {
    std::string_view name, giver;
    int reward;                                  // dollars
    std::string_view intro;                      // read in 6 s
    std::vector<MissionStep> steps;              // their lines: in 4 s each
    std::string_view outro;                      // in 4.5 s
};

// Who speaks: MARTY owns the hotel and loses money with charm. NINA mends radios and counts favours. LOLA takes cars that
// belong to others. DEX knows everybody and regrets it. The CLIENT says little, and none of it is true. But for him they all
// speak by phone: nobody of them is ever there.
inline const std::vector<MissionRecord> M = {
    {"Palm Drive: Last Broadcast", "safe:Seaview", 2000,
     "MARTY: Palm Drive Radio is off the air. Nina has a spare relay. You have two hands and no plans.",
     {{.t = "say", .lines = {"NINA: Stop in my golden ring. The relay loads itself. It's 1986.",
                             "MARTY: Then three minutes to the port. Take my pink coupe, I'm brave."}},
      {.t = "car", .txt = "Find a road vehicle for the radio run", .road_only = true},
      {.t = "relay_pickup", .txt = "Stop at Nina's loading zone to collect the relay", .at = "dist:Neon Point"},
      {.t = "relay_deliver", .txt = "Deliver the relay to the Port broadcast crew", .at = "dist:Port Lumiere", .time = 180, .waits = {"tb_street", "tb_biz_w"}}},
     "NINA: We're back on air, and you're paid. Lola waits at Neon Point."},

    {"Borrowed Thunder", "dist:Neon Point", 3500,
     "LOLA: A man owes me a sports car. He doesn't know it yet. Fetch it before he learns to lock things.",
     {{.t = "steal", .txt = "Steal the marked sports car", .kind = "sports"},
      {.t = "goto", .txt = "Bring it to Coral Beach", .at = "dist:Coral Beach", .time = 140}},
     "LOLA: It arrived, and so did you. Keep it, I forget his name. Stay on the line."},

    {"Red Mirror", "dist:Coral Beach", 4500,
     "LOLA: A courier has our calls on tape. Wreck his red car. On foot? Take Marty's pink coupe.",
     {{.t = "chase", .txt = "Chase and wreck the courier's sports car", .kind = "sports"}, {.t = "escape", .txt = "Lose the police"}},
     "LOLA: The tapes are ash. Odd, though. One voice on them was ours."},

    {"Soft Target", "dist:Downtown Calvessa", 5000,
     "DEX: I have a witness who can name the cartel's top man. Bring him to Port Lumiere. Alive is best.",
     {{.t = "say", .lines = {"DEX: He's quiet, he's slow, and he's my whole retirement.", "CLIENT: I've heard how you drive. I made a will."}},
      {.t = "escort", .txt = "Escort the client to Port Lumiere", .at = "dist:Port Lumiere", .time = 180}},
     "DEX: He'll find his boat. Smiling, you say? Witnesses never smile. Ah, well."},

    {"Deadline Dash", "dist:Port Lumiere", 5500,
     "NINA: The witness left a satchel in Salsa Quarter. Names, dates, all of it. Bring it to the Seaview.",
     {{.t = "goto", .txt = "Pick up the satchel", .at = "dist:Salsa Quarter", .carry = true},
      {.t = "goto", .txt = "Deliver to the Seaview", .at = "safe:Seaview", .time = 160}},
     "NINA: No names in it? Just a photo of the Seaview, our window circled? Oh."},

    {"Hold the Deck", "safe:Seaview", 7000,
     "MARTY: So that's what the photo was for. Two gangs are on their way, and the bar isn't even open.",
     {{.t = "say", .lines = {"LOLA: Los Cuchillos come first. They dress loud and aim low.", "MARTY: Mind the palms. I'm still paying them off."}},
      {.t = "defend", .txt = "Defend the Seaview - wave 1", .at = "safe:Seaview", .gang = "Salsa Quarter", .n = 6},
      {.t = "defend", .txt = "Defend the Seaview - wave 2", .at = "safe:Seaview", .gang = "Port Lumiere", .n = 5}},
     "MARTY: They knew your name. Apart from the four of us, one man did."},

    {"Night Heat", "dist:Salsa Quarter", 8000,
     "DEX: The witness was the top man. I lent him a driver: you. Take my van and warn three friends.",
     {{.t = "steal", .txt = "Steal the marked van", .kind = "van"},
      {.t = "checkpoints", .txt = "Hit every drop", .time = 110, .n = 3, .waits = {"tb_hoody"}},
      {.t = "heat", .n = 2},
      {.t = "escape", .txt = "Lose the police"}},
     "DEX: They're out of town. I'd be too, but I owe you a city."},

    {"Neon Reckoning", "safe:Seaview", 20000,
     "MARTY: Your client is downtown and wants a duel. People get so formal once they have lost.",
     {{.t = "say", .lines = {"LOLA: Caps Lock slows time. Nobody knows why. Use it.", "MARTY: Win, and the station plays what you like. Lose: polka.",
                             "DEX: I'd come along, but somebody has to regret all this."}},
      {.t = "goto", .txt = "Go to Downtown Calvessa", .at = "dist:Downtown Calvessa"},
      {.t = "boss", .txt = "Defeat the cartel lieutenant (bullet time)", .gang = "Downtown Calvessa", .hp = 220},
      {.t = "escape", .txt = "Lose the heat"}},
     "MARTY: Palm Drive Radio, live and unbothered. This one's for you."},
};

inline constexpr std::string_view WELCOME = "MARTY: Marty here. Walk into the pink light. I have work, and you sound like you have none.";
inline constexpr std::string_view RELOADED = "NINA: The spare relay is in. It's my last, so drive as if it were yours. Three minutes, from now.";
inline constexpr std::string_view FIRST_CHECKPOINT_ID = "last_broadcast_v2";
