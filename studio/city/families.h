#pragma once

class Mason;

// The kinds of houses, one function each. Front +z, origin on the ground in the middle; `far` builds the version for the distance.

void town_shop(Mason& m, bool far);          // town_houses.cpp    shop below, homes above
void narrow_shop(Mason& m, bool far);
void town_wide(Mason& m, bool far);
void apartment(Mason& m, bool far);
void deco_hotel(Mason& m, bool far);         // deco_hotel.cpp
void motel(Mason& m, bool far);              // motel.cpp
void shop_row(Mason& m, bool far);           // shop_row.cpp
void diner(Mason& m, bool far);              // night_life.cpp
void club(Mason& m, bool far);
void bungalow(Mason& m, bool far);           // small_houses.cpp   house_1
void porch_house(Mason& m, bool far);        //                    house_2
void cube_house(Mason& m, bool far);         //                    house_3
void villa(Mason& m, bool far);              //                    house_4
void tower(Mason& m, bool far);              // towers.cpp
void office(Mason& m, bool far);
void warehouse(Mason& m, bool far);          // halls.cpp
void sound_stage(Mason& m, bool far);
void hangar(Mason& m, bool far);
void barracks(Mason& m, bool far);
void control_tower(Mason& m, bool far);
void garage(Mason& m, bool far);             // public_buildings.cpp
void police_station(Mason& m, bool far);
void fire_station(Mason& m, bool far);
void hospital(Mason& m, bool far);
void seaview_hotel(Mason& m, bool far);      // around_the_start.cpp
void beach_club(Mason& m, bool far);
void kiosk(Mason& m, bool far);
