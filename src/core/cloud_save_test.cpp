/*
 * Sets devices against a fake page, whose ZGWallet functions the fixture answers from a map with
 * one copy for each wallet. A device is a folder under home that TOLVGAME_USER points to: use()
 * with a new name is another machine, with a known one the same machine loaded again. Tests write
 * a story with play(), let rounds() carry questions and answers, then compare the file here, the
 * copies and the backups. Setting spoiled puts one fixed answer in place of the right ones.
 */
#include "core/cloud_save.h"

#include "core/settings.h"

#include "platform/fake_page.h"
#include "platform/json.h"
#include "platform/scene.h"
#include "platform/stage.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

// A page's server with one copy for each wallet, and players who come to it with several devices.
class CloudSaveTest : public testing::Test {
protected:
    CloudSaveTest() {
        page.values["ZGWallet.cloudSave"] = true;
        page.functions["ZGWallet.cloudLoad"] = [this](const Json&) { return Json(answer(load()).dump()); };
        // save() runs before answer() looks at spoiled, so a spoiled answer hides what became of
        // the save but doesn't undo it.
        page.functions["ZGWallet.cloudSave"] = [this](const Json& given) { return Json(answer(save(given[0], given[1], given[2])).dump()); };
        page.functions["ZGWallet.stageSnapshot"] = [this](const Json& given) { return staged = given[0]; };
        sign_in("ann");
        use("first");
    }
    ~CloudSaveTest() override {
        if (before.empty()) unsetenv("TOLVGAME_USER");
        else setenv("TOLVGAME_USER", before.c_str(), 1);
        std::filesystem::remove_all(home);
        Settings::forget();
    }

    // Revision 0 means no copy: load() makes an entry for an unknown wallet just by looking, and
    // still says that none exists.
    struct Copy { std::string data; int revision = 0; double at = 0; };
    Json load() {
        const Copy& copy = copies[wallet];
        return {{"ok", true}, {"exists", copy.revision > 0}, {"data", copy.data}, {"revision", copy.revision}, {"updated_at", copy.at}};
    }
    // The caller has to name the revision kept here. With 5 kept, a save that names 4 is a
    // conflict, but with force it becomes 6: the count goes on from the server's number, not the
    // caller's.
    Json save(const std::string& data, int revision, bool force) {
        Copy& copy = copies[wallet];
        if (revision != copy.revision && !force) return {{"ok", false}, {"conflict", true}};
        copy = {data, copy.revision + 1, double(std::time(nullptr))};
        return {{"ok", true}, {"revision", copy.revision}};
    }
    Json answer(const Json& right) { return spoiled.is_null() ? right : spoiled; }

    void sign_in(const std::string& who) { wallet = who, page.values["zgAuth.session"] = who.empty() ? Json::object() : Json{{"address", who}, {"chain", "solana"}}; }
    // The folder changes before the new service is made, and a frame passes after the old one
    // retires. The menu shows from the start, so a copy may be taken at once; for a running game a
    // test sets it to null.
    void use(const std::string& device) {
        setenv("TOLVGAME_USER", (home + "/" + device).c_str(), 1);
        Settings::forget();
        if (service) service->retire(), stage.frame();
        service = stage.top()->add<CloudSave>();
        service->menu = stage.top();
    }
    void rounds(int times = 1) {
        for (int i = 0; i < times; ++i) service->tick(), stage.frame(1 / 60.0f, 2);         // the answer comes between two frames
    }
    static void play(const std::string& mission) { files::write("user:progress.cfg", "[story]\ndone=" + mission + "\n"); }
    static std::string story() { return files::read("user:progress.cfg").value_or("none"); }
    static int backups() {
        int count = 0;
        for (const auto& file : std::filesystem::directory_iterator(std::getenv("TOLVGAME_USER"))) count += file.path().string().find("backup") != std::string::npos;
        return count;
    }

    // Initialised before the constructor's body runs, thus before use() overwrites the variable.
    const std::string before = std::getenv("TOLVGAME_USER") ? std::getenv("TOLVGAME_USER") : "";
    const std::string home = "/tmp/tolvgame-cloud-" + std::to_string(getpid());
    std::string wallet;
    std::map<std::string, Copy> copies;
    Json spoiled, staged;
    Stage stage;
    FakePage page;
    CloudSave* service = nullptr;
};

}  // namespace

TEST_F(CloudSaveTest, DecidesByWhatHasChangedSinceBothWereAlike) {
    // In order: file here, last another wallet's, copy there; three hashes; two revisions; two
    // times. With one side changed since the common hash, time has no say: c, a, a is pushed at 1
    // against 9. With both changed (c, a, b) the later one wins, and 9 against 9 goes to the copy.
    struct { const char* wanted; bool local, foreign, cloud; const char *mine, *synced, *theirs; int known, revision; double my_time, their_time; } const CASES[] = {
        {"none", false, false, false, "", "", "", 0, 0, 0, 0},        {"push", true, true, false, "a", "", "", 0, 0, 9, 0},
        {"adopt", true, true, true, "a", "x", "a", 1, 5, 9, 1},       {"pull", true, true, true, "a", "a", "b", 5, 5, 9, 1},
        {"pull", false, false, true, "e", "", "b", 0, 5, 0, 1},       {"pull", true, false, true, "a", "a", "b", 4, 5, 9, 1},
        {"push", true, false, true, "c", "a", "a", 5, 5, 1, 9},       {"pull", true, false, true, "c", "a", "b", 4, 5, 9, 9},
        {"push_force", true, false, true, "c", "a", "b", 4, 5, 9.5, 9},
    };
    for (const auto& c : CASES)
        EXPECT_EQ(CloudSave::decide({c.local, c.foreign, c.cloud, c.mine, c.synced, c.theirs, c.known, c.revision, c.my_time, c.their_time}), c.wanted) << &c - CASES;
}

TEST_F(CloudSaveTest, AStoryGoesOnOnTheNextDevice) {
    play("3");
    rounds(2);
    ASSERT_EQ(copies["ann"].revision, 1);
    use("second");
    int told = 0;
    service->applied = [&] { ++told; };
    rounds();
    EXPECT_EQ(story(), "[story]\ndone=3\n");
    EXPECT_EQ(told, 1);

    // While a game runs, what comes from elsewhere waits for the menu; what stood here is kept.
    use("first");
    copies["ann"] = {R"({"format":"tolvgame-save-1","progress_cfg":"[story]\ndone=5\n","settings":{"character":4.0,"char_picked":"x"}})", 7, 1e12};
    service->menu = nullptr;
    rounds();
    EXPECT_EQ(story(), "[story]\ndone=3\n");
    service->menu = stage.top();
    stage.frame(1 / 60.0f, 200);                                // it asks every 3 s
    rounds();
    EXPECT_EQ(story(), "[story]\ndone=5\n");
    EXPECT_EQ(Settings::get_v("character"), 4);
    EXPECT_EQ(backups(), 1);
}

TEST_F(CloudSaveTest, AnotherWalletsStoryIsNotTaken) {
    play("3");
    rounds(2);
    sign_in("bob");
    // Time 1 is far older than the file, so bob's copy can't win by age: it is taken because the
    // file was last ann's.
    copies["bob"] = {R"({"format":"tolvgame-save-1","progress_cfg":"[story]\ndone=1\n"})", 2, 1};
    stage.frame(1 / 60.0f, 200);                                // it asks every 3 s
    EXPECT_EQ(story(), "[story]\ndone=1\n");
    EXPECT_EQ(backups(), 1);
    EXPECT_EQ(copies["ann"].revision, 1);
}

TEST_F(CloudSaveTest, ANewGameIsNotOverwrittenByTheOldOne) {
    play("7");
    rounds(2);
    files::rename("user:progress.cfg", "user:progress_backup_old.cfg");
    CloudSave::begin_anew();
    rounds();
    use("first");                                          // the page is loaded again
    rounds(2);
    EXPECT_EQ(story(), "none");
    EXPECT_EQ(copies["ann"].revision, 1) << "nothing empty is handed over";
    // Now there is a new story to keep: it replaces the old copy as revision 2, and done=7 doesn't
    // come back.
    play("0");
    rounds(2);
    EXPECT_EQ(story(), "[story]\ndone=0\n");
    EXPECT_EQ(copies["ann"].revision, 2);
}

TEST_F(CloudSaveTest, WrongAnswersHarmNoStory) {
    play("3");
    const Json BAD[] = {Json::object(), {{"ok", false}}, {{"ok", true}, {"exists", true}, {"data", 7}}, {{"guest", true}},
                        {{"ok", true}, {"exists", true}, {"data", R"({"format":"tolvgame-save-1","progress_cfg":"[broken\n= =\n"})"}, {"updated_at", 1e12}}};
    // A new service for each answer, so that none inherits the failures counted by the one before.
    for (const Json& bad : BAD) {
        spoiled = bad;
        use("first");
        rounds(2);
        EXPECT_EQ(story(), "[story]\ndone=3\n") << bad;
    }
    EXPECT_TRUE(CloudSave::fails);
    // Null again, unlike the empty object that heads BAD, so answer() lets the right ones through.
    spoiled = {};
    use("first");
    rounds(2);
    EXPECT_EQ(copies["ann"].revision, 1);
    EXPECT_FALSE(CloudSave::fails);
}

// The page has saved, but its answer never came: the next round finds the copy there, and takes it for what it is.
TEST_F(CloudSaveTest, ASaveWhoseAnswerGotLostIsNoConflict) {
    play("3");
    rounds(2);
    play("4");
    // No frame passes after play(), so the service can't hand the story over itself. It last knew
    // revision 1 and finds 2, with a far later time but its own content: equal hashes mean adopt,
    // without a backup or a third revision.
    copies["ann"] = {CloudSave::snapshot().dump(), 2, 1e12};
    for (int i = 0; i < 3; ++i) stage.frame(1 / 60.0f, 600), rounds();
    EXPECT_EQ(story(), "[story]\ndone=4\n");
    EXPECT_EQ(backups(), 0);
    EXPECT_EQ(copies["ann"].revision, 2);
}
