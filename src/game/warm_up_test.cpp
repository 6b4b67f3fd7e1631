/*
 * Compares the keys that Game::_warm_mat_key gives to a default material and to ones changed in a
 * single respect.
 */
#include "core/game.h"

#include "platform/image.h"
#include "platform/material.h"

#include <gtest/gtest.h>

TEST(WarmUp, MaterialsThatAreDrawnAlikeHaveOneKey) {
    // Each call starts from a fresh default Material, so a difference in keys comes from the
    // change alone.
    const auto key = [](auto change) {
        Material m;
        change(m);
        return Game::_warm_mat_key(&m);
    };
    const std::string plain = key([](Material&) {});
    const auto swaying = std::make_shared<Shader>();
    const auto with_shader = [&](Material& m) { m.shader = swaying; };
    EXPECT_EQ(Game::_warm_mat_key(nullptr), "-");
    EXPECT_EQ(key([](Material& m) { m.color = {1, 0, 0}, m.glow = {0, 1, 0}; }), plain);
    EXPECT_NE(key([](Material& m) { m.both_sides = true; }), plain);
    EXPECT_NE(key([](Material& m) { m.picture = texture(Image(1, 1)); }), plain);
    EXPECT_EQ(key(with_shader)[0], 'S');
    // With a shader the key is its address and no trait counts. Both sides must therefore share
    // "swaying": a second Shader would have another address.
    EXPECT_EQ(key([&](Material& m) { with_shader(m), m.both_sides = true; }), key(with_shader));
    EXPECT_EQ(key([](Material& m) { m.next = std::make_shared<Material>(); }), plain + ">" + plain);
}
