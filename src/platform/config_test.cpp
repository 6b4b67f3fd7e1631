/*
 * Feeds short texts to Config and checks what can be read back. The tests cover values as people
 * type them, a text changed and written again, texts that are refused as a whole, and paths that
 * give no file. Each test builds its own Config, so none depends on another.
 */
#include "platform/json.h"

#include <gtest/gtest.h>

TEST(Config, ReadsWhatPeopleWrite) {
    Config config;
    ASSERT_EQ(config.parse("; a remark\r\n[gfx]\r\nscale=0.75\r\n  fps = true\n\n[side]\nname = \"Neon = good\"\n"
                           "jumps = {\"3\": true, \"-12\": false}\nbest = {\"taxi\": 4}\nlist = [1, 2.5]\nhuge = 1e300\n"), Config::READ);
    EXPECT_FLOAT_EQ(config.get("gfx", "scale", 1.0f), 0.75f);
    EXPECT_TRUE(config.get("gfx", "fps", false));
    EXPECT_EQ(config.get<std::string>("side", "name", ""), "Neon = good");
    EXPECT_EQ((config.get<std::map<int, bool>>("side", "jumps", {})), (std::map<int, bool>{{3, true}, {-12, false}}));
    EXPECT_EQ((config.get<std::map<std::string, int>>("side", "best", {})), (std::map<std::string, int>{{"taxi", 4}}));
    EXPECT_EQ((config.get<std::vector<float>>("side", "list", {})), (std::vector<float>{1, 2.5f}));
    // 1e300 fits no int, so get gives the largest int and not the default 0.
    EXPECT_EQ(config.get("side", "huge", 0), 2147483647) << "clamped";
    EXPECT_EQ(config.get("side", "name", 7), 7) << "another kind of value";
    EXPECT_EQ(config.get("gfx", "name", 7), 7) << "key of another section";
}

TEST(Config, KeepsWhatItDoesNotKnow) {
    Config config;
    config.parse("[story]\ndone = 3\n[later]\nodd = [1,{\"a\":null}]\n");
    config.set("story", "done", 4);
    config.set("jobs", "best", std::map<int, bool>{{7, true}});
    // A map with int keys is written as a list of pairs, though the first test reads one from an
    // object; both forms have to stay readable.
    EXPECT_EQ(config.text(), "[story]\ndone = 4\n\n[later]\nodd = [1,{\"a\":null}]\n\n[jobs]\nbest = [[7,true]]\n");
    Config again;
    again.parse(config.text());
    EXPECT_EQ((again.get<std::map<int, bool>>("jobs", "best", {})), (std::map<int, bool>{{7, true}}));
}

TEST(Config, NothingIsTakenFromABrokenText) {
    // Each case starts with a sound fps line, which a parser that stored lines as it went would
    // keep. Length 19 is 17 characters and two zero bytes; without it the string would end before
    // the first zero.
    const std::string CASES[] = {
        "[gfx]\nfps = true\nscale = 0.7.5\n", "[gfx]\nfps = true\nscale", "[gfx]\nfps = true\n[vid", "[gfx]\nfps = true\nname = \"cut",
        "[gfx]\nfps = true\nx = Object(1)\n", "[gfx]\nfps = true\n" + std::string(1 << 20, '\n'), std::string("[gfx]\nfps = true\n\0\0", 19),
    };
    for (const auto& text : CASES) {
        Config config;
        EXPECT_EQ(config.parse(text), Config::UNREADABLE) << text.substr(0, 60);
        EXPECT_FALSE(config.get("gfx", "fps", false));
    }
}

TEST(Config, MissingIsNotUnreadable) {
    Config config;
    EXPECT_EQ(config.load("/nowhere/settings.cfg"), Config::MISSING);
    EXPECT_EQ(config.load("/"), Config::UNREADABLE);
}
