#pragma once
#include <string_view>

// What several parts of the game tell each other about a thing (platform/marks.h):
//   car->mark(marks::DYN);    if (car->has_mark(marks::KEEP_CREW)) ...
// A mark that only one file sets and asks stays in that file.
namespace marks {

inline constexpr std::string_view
    // on a car
    DYN = "dyn",                                 // goes once it is far away and unseen; on a person, too
    KEEP_CREW = "keep_crew",                     // a mission, job or race needs it as it is: its people stay in it, and it stays in town
    KNOCKED = "knocked",                         // s since it was pushed off its way; it finds back to its lane by itself
    RACE_RIVAL = "race_rival",                   // drives for a race, not in traffic
    SWAT = "swat",                               // a van of the special unit
    PHELI = "pheli",                             // the police's helicopter, while the police flies it
    INSTANT = "instant",                         // blows up without having burnt
    FLATTENED = "flattened",                     // a tank has rolled over it
    JOB_FIRE = "job_fire",                       // the firefighter's job is to put it out
    MISSION_STEAL = "mission_steal",             // the mission is to steal it
    ROAD_HAS_COLLIDERS = "road_has_colliders",   // what others bump into follows its model
    TEST_DRIVE = "test_drive",                   // a trial flies it: it answers before its pilot sits
    HARNESS_DRIVE = "harness_drive",             // a trial drives it, also where nobody may

    // on a person, or the body that is seen of him
    CITY_PRESENCE = "city_presence_t358",        // one of those who make the streets round the player look lived in
    PRESENCE_FULL_RATE = "presence_full_rate",   // false: far away, he thinks less often
    KIND = "kind",                               // whose model it is: who gets out is who sat there. On a thing in hand: what it is
    OUTFIT = "outfit",                           // the number by which his clothes were chosen
    SEAT_SLOT = "seat_slot",                     // the seat he has in his car; 0 drives
    HIP = "hip",                                 // m from soles to hips
    HDX = "hdx",                                 // m that he is moved aside to sit in the middle of his seat
    ENTERING = "t566_entering",                  // on his way into a car: his seat doesn't slide yet
    SEAT_SLIDE = "t566_dz",                      // m that his seat has slid forward
    REACH_GAP = "t566_gap",                      // m that his hands are short of the wheel
    HIP_STAND = "t566_hip_stand", SPINE = "t566_spine_l",        // m from the ground to his hips, and from there to his head

    // on parts of a model
    R0 = "r0",                                   // a door: the angle at which it is shut. A paint: how rough it was when new
    C0 = "c0",                                   // a paint: its colour when new
    BRK = "brk",                                 // a shape: which of the city's breakable things it belongs to

    // on others
    YACHT_BOARDING = "yacht_boarding", PAD = "pad",              // a yacht's ladder; where one stands at its foot
    PED_ANIM_LOD_OFF = "ped_anim_lod_off";       // on the game: far people, too, move in every frame

}  // namespace marks
