/*
 * Puts a shader input into the renderer's shared table, replacing an earlier value of that name.
 */
#include "platform/material.h"

#include "platform/render.h"

void Material::everywhere(std::string_view name, Value value) { render::everywhere[std::string(name)] = std::move(value); }
