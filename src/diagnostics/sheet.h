#pragma once
#include "platform/image.h"
#include "platform/task.h"

#include <string>
#include <vector>

// Contact sheets by which the studio's work is judged:
//   tolvgame --headless --sheet=car_taxi --outdir=shots          from four sides, by day and by night; vehicles also
//                                                                    with people aboard, cut open, and in parts
//   tolvgame --headless --sheet=vehicles --outdir=shots          all 19 of them, by day and by night
//   tolvgame --headless --seatcheck=van,heli                     how people fit their seats; without kinds, in all vehicles
//   tolvgame --headless --sheet='houses/*' --size=480x320 --outdir=shots    each, near and far, by day and by night
//   tolvgame --headless --sheet='tb_*' --outdir=shots            people at eye level, their faces close by; --pose=CLIP --bone=LeftHand
//   tolvgame --headless --sheet=kit --outdir=shots               files of many pieces: in rows, each by day and by night
//   tolvgame --headless --sheet=mx_walk --body=tb_tolv --outdir=...  a clip as a film strip
//   tolvgame --headless --film=30 --sheet='act_*' --outdir=shots everybody in every action
// Names are files below assets/models, assets/anim, assets/fauna and art/hq_t404/kit, without ".glb"; '*' shows all of them.
// --clip=NAME shows one clip of a model or file, --frames=12 the pictures of a strip. An unknown name lists those there are.
class Sheet : public Node {
public:
    void entered() override;
    static std::vector<std::string> effects();   // effect_sheet.cpp
    static std::vector<std::string> acts();      // people_sheet.cpp
    static std::vector<std::string> fights();    // fight_sheet.cpp

private:
    Task _take();
    Task _four_sides(std::string name, std::string folder);
    Task _pieces(std::string name);              // sheet_pieces.cpp
    Task _houses(std::string family);            // house_sheet.cpp
    Task _vehicle(std::string name), _garage();  // vehicle_sheet.cpp
    Task _seats(std::string kinds);              // vehicle_sheet.cpp: --seatcheck
    struct Aboard;
    Task _board(std::string kind, std::string tier, Color paint, Aboard* in);
    static void _tell_seats(const std::string& kind, const Aboard& in);
    Task _line_up(std::vector<std::string> names);
    Task _faces(std::vector<std::string> names);     // sheet_faces.cpp
    static bool _is_person(const std::string& name);
    Task _strip(std::string name);
    Task _effect(std::string name);
    Task _act(std::string name, std::vector<std::string> kinds);
    Task _fight(std::string name);
    void _save(const Image& sheet, const std::string& name);

    class Yard* _yard = nullptr;
    int _status = 0;
};
