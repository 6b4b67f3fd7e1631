#pragma once
#include "studio/people/wardrobe.h"

#include <source_location>

class OrderBook;

// Everybody who walks through Calvessa. Each file of the cast has its people and writes down their recipes.
Person ray(), nico(), roxy(), deacon(), dre();                                     // heroes.cpp
Person street(), tourist(), business(), boss(), brute(), gang(), hoody();          // crowd_men.cpp
Person tourist_woman(), beach_woman(), business_woman(), michelle();               // crowd_women.cpp
Person police(), cop(), swat(), swat_two(), mutant(), zombie();                    // uniforms.cpp, arena.cpp

// Skin, eyes and hair; clothes follow. `name` begins the names of all meshes.
Person someone(const std::string& kind, const std::string& name, Body body, const Looks& looks, const Hair& style,
    float skin_from = 0.77f);

// Cloth that the game dyes and prints: nearly white, with its folds.
Part dyed(const std::string& mesh, Field form, const Box& box, float share, Color color = {0.93f, 0.93f, 0.94f, 1});

// Sneakers whose rubber stays white, whatever their colour.
void add_sneakers(Person& person, Body body, const std::string& name, float share);

// The same as a coat, with a line where its lapels end.
Part tailored(const std::string& mesh, const Top& cut, Body body, Field inner, float share);

// A coat of two halves with a seam down the back, since the game looks for both words.
void add_halves(Person& person, const Part& coat, const std::string& left, const std::string& right);

void add_recipe(OrderBook& book, Person (*who)(), const std::string& kind, std::source_location where = std::source_location::current());

// Printed cloth, in metres of cloth: for heroes, whose prints are part of them.
Color tropical(Vec3 p, Vec3 n, Color ground, Color petal, Color petal2, Color leaf);
