#pragma once
#include "platform/image.h"

// How people's floors and streets are laid: a picture of the whole city, one pixel a metre, that the ground's shader lays slabs,
// joints and tracks by. Red: which way they run, as part of a quarter turn; green: how far it is to the kerb, up to 3 m.
//          blue                                                                     alpha
// walks    how far it is to the rim of a square, up to 3 m                          0; the pattern of their stones comes in here
// squares  the same                                                                 1
// streets  how far right of their middle, in lanes: 0.5 is the middle, 1/8 a lane   0.1 where cars drive, up to 0.45 where they stop
// tarmac   nothing                                                                  0.9: poured in slabs
Image floors();
