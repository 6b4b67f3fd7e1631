#pragma once

class Car;

// Every police car has a number and a registration of its own, written into the picture that it wears.
struct PolicePlates {
    static void apply(Car& car);                 // does nothing to other kinds
    static void alloc(Car& car);                 // its numbers, once and for all: marks t511_unit, t511_plate
    static void prepare();                       // loads what is written with
};
