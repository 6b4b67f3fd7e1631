#pragma once
#include "platform/image.h"

// How people's floors are laid: a picture of the whole city, one pixel a metre, that the ground's shader lays slabs by.
// Red: which way they run, as part of a quarter turn; green and blue: how far it is to the kerb and to the rim of a square,
// up to 3 m; alpha: 1 on squares, else 0.
Image floors();
