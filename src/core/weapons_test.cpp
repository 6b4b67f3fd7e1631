/*
 * Holds each row of WEAPONS against the other tables, the models and the sound files that it
 * relies on. What is missing is reported under the weapon's name and the test goes on, except when
 * a model file can't be loaded, which ends it.
 */
#include "core/kit.h"
#include "core/sfx.h"
#include "core/weapons.h"
#include "frontend/weapon_icons.h"
#include "pose/gun_grips.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <iterator>

namespace {

bool any(const auto& rows, auto is) { return std::any_of(std::begin(rows), std::end(rows), is); }

// Whoever adds a weapon reads here what it still lacks.
TEST(Weapons, HaveWhatTheirKindNeeds) {
    for (const Weapon& weapon : WEAPONS) {
        const std::string name(weapon.name);
        EXPECT_FALSE(weapon.shown.empty()) << name << " has no name for the display";
        EXPECT_TRUE(any(WEAPON_ICONS, [&](const WeaponIcon& icon) { return icon.weapon == name; })) << name << " has no picture: frontend/weapon_icons.h";
        // The grip has to be the name of a row of the same kind: the katana is held as "bat", and
        // both are SWUNG.
        EXPECT_TRUE(any(WEAPONS, [&](const Weapon& other) { return other.name == weapon.held_as && other.kind == weapon.kind; })) << name << " is held like nothing that pose/ knows";
        if (weapon.file) {
            const auto models = Kit::load_glb(weapon.file);
            ASSERT_TRUE(models) << "the studio has made no things yet: build/studio make";
            EXPECT_TRUE(models->find(weapon.node)) << name << " has no model: " << weapon.file << ".glb lacks " << weapon.node;
        }

        const Gun* const gun = gun_of(name);
        // Works both ways: a row in GUNS for something that doesn't shoot fails as well.
        EXPECT_EQ(gun != nullptr, weapon.kind == Weapon::SHOT) << name << ": exactly what shoots has a row in GUNS";
        if (!gun) continue;
        EXPECT_TRUE(any(GUN_GRIPS, [&](const GunGrip& grip) { return grip.item == weapon.node; })) << name << " has no hold points: pose/gun_grips.h";
        // Shots go by the family, the thump by the weapon itself: the uzi needs gun_smg,
        // gunfar_smg and thump_uzi.
        for (const std::string& sound : {"gun_" + std::string(gun->sfx), "gunfar_" + std::string(gun->sfx), "thump_" + name})
            EXPECT_FALSE(Sfx::files_of(sound).empty()) << name << " is silent: " << sound;
    }
}

}  // namespace
