/*
 * Runs ContentPack, HdPack and HdTex against a fake page, whose packs map holds what has arrived
 * and whose zgFetch keeps its arguments in asked. A test writes a list, adds a service, puts packs
 * into the page and lets frames pass, then looks at the state and at what can be read. The lists'
 * paths and the states of ContentPack and HdPack are static, so SetUp() and TearDown() put them
 * back between tests.
 */
#include "core/content_pack.h"
#include "core/hd_pack.h"
#include "core/hd_tex_t196.h"

#include "platform/fake_page.h"
#include "platform/json.h"
#include "platform/stage.h"

#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

// A page that holds packs and hands out those that have arrived.
class Packs : public testing::Test {
protected:
    void SetUp() override {
        page.functions["zgFetch"] = [this](const Json& arguments) { return asked = arguments; };
        // The key alone counts: a pack with empty or damaged bytes has arrived too.
        page.functions["zgChunks"] = [this](const Json& name) { return Json(page.packs.contains(name[0])); };
        ContentPack::state = "idle", ContentPack::progress = 0;
        HdPack::state = "off", HdPack::progress = 0;
        list("");
    }
    void TearDown() override {
        std::filesystem::remove(file);
        ContentPack::list = "data/content_version.txt", HdTex::list = "data/hdtex_version.txt";
        ContentPack::state = "idle", HdPack::state = "off";
    }
    // Both services read this one file, though their lines differ, so a test fills it for the
    // service that it adds.
    void list(std::string_view text) {
        files::write(file, text);
        ContentPack::list = HdTex::list = file;
    }
    static std::string holding(const std::string& path, const std::string& bytes = "here") { return files::pack({{path, bytes}}); }
    static std::string line(const std::string& name, const std::string& pack) { return name + " " + std::to_string(pack.size()) + "\n"; }

    const std::string file = "/tmp/tolvgame-packs-" + std::to_string(getpid());
    Json asked;
    Stage stage;
    FakePage page;
};

}  // namespace

TEST_F(Packs, OpenAsTheyArrive) {
    const std::string first = holding("data/test/first.txt"), second = holding("data/test/second.txt");
    // Two lines must drop out: one is for phones, and nonsense has no size. The spaces before
    // second.pack do no harm, as reading by words skips them.
    list(line("first.pack", first) + "only.pack 9 phone\nnonsense\n  " + line("second.pack", second));
    auto* const service = stage.top()->add<ContentPack>();
    EXPECT_EQ(asked, Json::parse(R"([["first.pack", "second.pack"], 1])"));
    EXPECT_EQ(ContentPack::status_text(), "Downloading Calvessa... 0%");

    page.packs["second.pack"] = second;
    stage.frame(0.1f, 2);
    EXPECT_EQ(files::read("data/test/second.txt"), "here") << "the first in the list that is there";
    EXPECT_EQ(ContentPack::state, "downloading");
    // Three quarters by the page's count, which is more than the one mounted pack. 0.75 is exact
    // in binary, so cutting to whole percents leaves 75.
    page.values["zgBytes"] = double(first.size() + second.size()) * 0.75;
    stage.frame();
    EXPECT_EQ(ContentPack::status_text(), "Downloading Calvessa... 75%");

    page.packs["first.pack"] = first;
    stage.frame();
    EXPECT_EQ(ContentPack::state, "ready");
    EXPECT_EQ(files::read("data/test/first.txt"), "here");
    EXPECT_EQ(service->mounted.size(), 2u);
}

TEST_F(Packs, WhatIsWrongIsNotOpened) {
    // lacks is how much shorter the bytes are than the list promises. The two odd names fail at
    // plain_name(), the two wrong lengths at the size; the other two have a good name and length,
    // so files::mount() itself has to refuse them.
    struct { const char *why, *name; std::string bytes; int lacks; } const CASES[] = {
        {"climbs out of its folder", "bad.pack", holding("data/../../tmp/out.txt"), 0},
        {"its name climbs out", "../bad.pack", holding("data/test/bad.txt"), 0},
        {"a hidden file", ".bad", holding("data/test/bad.txt"), 0},
        {"cut off", "bad.pack", holding("data/test/bad.txt").substr(0, 30), 30},
        {"another one than was promised", "bad.pack", holding("data/test/bad.txt"), 1},
        {"no pack at all", "bad.pack", "<html>", 0},
    };
    for (const auto& c : CASES) {
        ContentPack::state = "idle";
        list(c.name + (" " + std::to_string(c.bytes.size() + size_t(c.lacks))));
        page.packs = {{c.name, c.bytes}};
        auto* const service = stage.top()->add<ContentPack>();
        stage.frame(0.1f, 3);
        EXPECT_EQ(ContentPack::state, "downloading") << c.why;
        EXPECT_EQ(asked, Json::array({Json::array({c.name}), 1})) << c.why << ": it is fetched again";
        // Taking a pack removes it from the page, so the three frames above made one try. Putting
        // it back twice makes the second and the third.
        for (int tries = 0; tries < 2; ++tries) page.packs = {{c.name, c.bytes}}, stage.frame(0.1f, 3);
        EXPECT_EQ(ContentPack::state, "error") << c.why << ": three times is enough";
        EXPECT_FALSE(files::exists("data/test/bad.txt") || std::filesystem::exists("/tmp/out.txt")) << c.why;
        service->retire();
        stage.frame();
    }
}

TEST_F(Packs, EveryMemberOfThePageMayBeMissing) {
    const std::string pack = holding("data/test/any.txt");
    for (const char* missing : {"zgFetch", "zgChunks", "zgTake", "zgBytes", "zgErr"}) {
        ContentPack::state = "idle";
        list(line("any.pack", pack));
        page.packs.clear();
        // Leaving the pack out stands for a zgTake that gives nothing.
        if (missing != std::string("zgTake")) page.packs["any.pack"] = pack;
        const auto kept = page.functions;
        page.functions.erase(missing);
        auto* const service = stage.top()->add<ContentPack>();
        stage.frame(0.1f, 3);
        // Without zgChunks the service never learns that the pack is there. The rest can be
        // spared: the pack is there unasked, and missing bytes or errors read as 0 and empty.
        const bool needs_it = missing == std::string("zgChunks") || missing == std::string("zgTake");
        EXPECT_EQ(ContentPack::state, needs_it ? "downloading" : "ready") << missing;
        page.functions = kept;
        service->retire();
        stage.frame();
    }
    list(line("any.pack", pack));
    stage.top()->add<ContentPack>();
    page.values["zgErr"] = "any.pack: 404";
    stage.frame();
    EXPECT_EQ(ContentPack::status_text(), "Download failed - reload the page");
}

TEST_F(Packs, WithoutAListThePageNamesThem) {
    // No such file, so the names come from zgList, without sizes: one of two mounted makes 0.5.
    ContentPack::list = "data/test/none.txt";
    page.values["zgList"] = {"a.pack", "b.pack"};
    page.packs["a.pack"] = holding("data/test/a.txt");
    stage.top()->add<ContentPack>();
    stage.frame();
    EXPECT_EQ(asked, Json()) << "it downloads its own list by itself";
    EXPECT_FLOAT_EQ(ContentPack::progress, 0.5f);
}

TEST_F(Packs, FinerModelsEndInReadyOrError) {
    // state is what zgHdState says, offered whether zgHdStart exists, and ends what HdPack has to
    // show after one frame. The page's "done" is not enough: the pack must be there and open.
    struct { const char *why, *state; std::string pack; bool offered; const char* ends; } const CASES[] = {
        {"no such offer", "", "", false, "error"},
        {"on its way", "", "", true, "downloading"},
        {"the page gave up", "error", "", true, "error"},
        {"nothing came", "done", "", true, "error"},
        {"garbage came", "done", "<html>", true, "error"},
        {"it is there", "done", holding("data/test/hd.txt"), true, "ready"},
    };
    page.values["zgHd"] = "hd.pack";
    page.values["zgHdGot"] = 3e6;
    for (const auto& c : CASES) {
        page.functions.erase("zgHdStart");
        if (c.offered) page.functions["zgHdStart"] = [](const Json&) { return Json(); };
        page.values["zgHdState"] = c.state;
        page.packs = {{"hd.pack", c.pack}};
        auto* const service = stage.top()->add<HdPack>();
        stage.frame();
        EXPECT_EQ(HdPack::state, c.ends) << c.why;
        EXPECT_EQ(HdPack::progress, c.ends == std::string("ready") ? 1 : 0) << c.why << ": nobody knows how much is to come";
        service->retire();
        stage.frame();
    }
}

TEST_F(Packs, FinePicturesComeWhileOnePlays) {
    const std::string pack = holding("data/test/fine.txt");
    // broken.pack promises 6 bytes and "<html>" has 6, so its length can't give it away, just its
    // content.
    list("P fine.pack " + std::to_string(pack.size()) + "\nP broken.pack 6\nT assets/none.png\n");
    auto* const service = stage.top()->add<HdTex>();
    ContentPack::state = "ready";
    // 350 frames are 5.83 s and 12 more make 6.03 s: the wait has to end between the two.
    stage.frame(1 / 60.0f, 350);
    EXPECT_EQ(service->state, "wait");
    stage.frame(1 / 60.0f, 12);
    EXPECT_EQ(asked, Json::parse(R"([["fine.pack", "broken.pack"]])"));
    page.packs = {{"fine.pack", pack}, {"broken.pack", "<html>"}};
    stage.frame(1 / 60.0f, 4);
    EXPECT_EQ(service->state, "done") << "a pack that can't be used holds nobody up";
    EXPECT_EQ(files::read("data/test/fine.txt"), "here");

    service->retire();
    stage.frame();
    list("P fine.pack " + std::to_string(pack.size()) + "\nP never.pack 6\nT assets/none.png\n");
    auto* const patient = stage.top()->add<HdTex>();
    page.packs = {{"fine.pack", pack}};
    bool shown = false;
    // The swap may be over before the loop is, so it is looked for after each frame.
    for (int i = 0; i < 1700; ++i) stage.frame(), shown |= patient->state == "swap";
    EXPECT_TRUE(shown) << "a pack that never comes holds up no other one's pictures";
    // Again the promised length, but just the beginning of a pack: the late one is of no use, and
    // the service still comes to its end.
    page.packs = {{"never.pack", pack.substr(0, 6)}};
    stage.frame(1 / 60.0f, 4);
    EXPECT_EQ(patient->state, "done");

    list("T assets/none.png\n");
    EXPECT_EQ(stage.top()->add<HdTex>()->state, "off") << "without packs there is nothing finer";
}
