#pragma once
#include "studio/people/person.h"

#include <memory>

using Body = std::shared_ptr<const Figure>;              // whom the clothes are made for

Color hex(uint32_t rgb);                                 // 0xf2b8c6, as the screen shows it
Color mixed(Color a, Color b, float k);

// An outline seen from the front: below 0 inside, in metres.
float outline(const std::vector<Vec2>& corners, float x, float y);

// Creases of cloth that run along `way`; 0 to 1, sharp valleys between soft folds.
float creases(Vec3 p, Vec3 way, float wide, float along);

// What hangs from shoulders and chest. Angles and places are those of the figure at rest.
struct Top {
    float hem = 0.87f;                                   // m above the ground
    float sleeve = 0.45f;                                // 0 none, 1 to the elbow, 2 to the wrist
    float ease = 0.010f, loose = 0.012f;                 // m of room at the chest; more at the hem
    float sleeve_ease = 0.008f, flare = 0.012f;          // at the shoulder; more at the cuff
    float falls = 0.85f;                                 // 1: straight down from the chest; 0: along the body
    enum Neck { CREW, SCOOP, OPEN, TIE, HIGH, ROUND } neck = CREW;    // OPEN: collar and V; TIE: collar closed; HIGH: stands up
    float depth = 0.10f;                                 // of the opening, m below the throat
    float gap = 0;                                       // half width of a coat that hangs open, m at the chest; 0 closed
    float gap_low = 0;                                   // and at the hem
    float lapels = 0;                                    // width of the lapels, m
    float pads = 0;                                      // shoulder pads, m
    float armhole = 0;                                   // sleeveless coats: room around the arm, m
    float rolled = 0;                                    // cuffs turned up: their length, m
    float wrinkles = 1;
    bool pockets = false, buttons = false, cuffs = false;    // cuffs: knitted bands at hem and wrists
};
Field top(Body body, const Top& cut, Field inner = {});      // lies over `inner` everywhere
float lapel(const Top& cut, Vec3 p);                         // how deep in a lapel, m; below 0 outside

struct Trousers {
    float waist = 1.030f, hem = 0.045f;                  // m above the ground
    float knee = 0.020f, ankle = 0.036f;                 // m of room
    float ease = 0.008f;                                 // at the hips
    float wrinkles = 1;
    bool crease = false, jeans = false, belt = false, cuffs = false;
};
Field trousers(Body body, const Trousers& cut);
Field lining(Body body, Trousers cut);                    // their hips without belt and edge: what a shirt lies on

enum Shoe { SNEAKER, LOAFER, BOOT, PUMP };
Field shoes(Body body, Shoe kind);
Field soles(Body body);                                  // a sneaker's rubber, with its cap over the toes

// Hair grows from the scalp in locks that are combed and then fall.
struct Hair {
    float length = 7, thick = 1.0f;                      // of a lock, cm
    int locks = 110;
    Vec3 comb{0, 0, -1};                                 // where it is combed to
    float part = 0.0f;                                   // of the parting to the left, cm; 99: none
    float lift = 1;                                      // how far it stands off at the root, cm
    float fall = 0.35f;                                  // how soon it hangs down
    float curl = 0;                                      // cm
    float melt = 0.22f;                                  // how much locks flow into each other, cm
    float line = 6.6f;                                   // height of the hairline on the forehead, cm
    float recede = 0, sides = 1;                         // temples; 0: shaved sides
    float cap = 0.45f;                                   // thickness of the short hair below the locks, cm
    int seed = 1;
};
Field hair(Body body, const Hair& style);
float scalp(const Hair& style, Vec3 in_face);            // 1 where hair grows, 0 on the face, soft in between

// How skin, hair and eyes are painted.
struct Looks {
    uint32_t skin = 0xd9a27e, hair = 0x3a2618, eyes = 0x4a6a86;
    uint32_t lips = 0;                                   // lipstick; 0 none
    uint32_t shadow = 0;                                 // on the lids
    float stubble = 0, brows = 1, blush = 0.3f, shaved = 0;    // shaved: a scalp with stubble
    uint32_t scar = 0;
};
Color skin_color(const Figure& body, const Looks& looks, Vec3 p, Vec3 n);
Color hair_color(const Looks& looks, Vec3 p);
Color hair_color(const Looks& looks, float light);      // 0 between the strands, 1 where they shine

// Whole parts, named as the game wants them.
Part skin_part(Body body, const Looks& looks, const std::string& mesh, const std::string& material, float share,
               float from = 0.77f);                      // m: what is lower is never seen
Part eyes_part(Body body, const Looks& looks, const std::string& mesh, const std::string& material);
Part hair_part(Body body, const Looks& looks, const Hair& style, const std::string& mesh, const std::string& material);
Part cloth_part(const std::string& mesh, Field form, const Box& box, Color color, float share);
Part trim_part(const std::string& mesh, Field form, const Box& box, Color color, float share, float rough, float metal);

// Boxes in which to look for things, arms included.
inline const Box TOP_BOX{{-0.62f, 0.70f, -0.26f}, {1.24f, 0.90f, 0.56f}};
inline const Box LEGS_BOX{{-0.32f, -0.01f, -0.24f}, {0.64f, 1.10f, 0.48f}};
inline const Box FEET_BOX{{-0.28f, -0.01f, -0.13f}, {0.56f, 0.32f, 0.36f}};
inline const Box HEAD_BOX{{-0.24f, 1.38f, -0.26f}, {0.48f, 0.56f, 0.50f}};

// What people wear on head and neck (extras.cpp). Each is a part of its own, in the colours given.
enum Glasses { AVIATORS, WAYFARERS };
std::vector<Part> glasses(Body body, Glasses kind, const std::string& lens, const std::string& frame, Color lens_color,
    Color frame_color);
Part moustache(Body body, const Looks& looks, float size, const std::string& mesh, const std::string& material);
Part beard(Body body, const Looks& looks, float length, const std::string& mesh, const std::string& material);
Part chain(Body body, float hangs, float thick, const std::string& mesh, const std::string& material, Field over = {});
Part earrings(Body body, float radius, const std::string& mesh, const std::string& material);
Part straw_hat(Body body), police_cap(Body body), helmet(Body body, bool goggles), headphones(Body body),
    headband(Body body, Color color);
Part cigar(Body body);
Part belt(Body body, Field over, float low, float high, Color color, bool holster);
