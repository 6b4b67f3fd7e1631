/*
 * Checks the file functions against a real folder on the disk. Each test of the fixture starts
 * with an empty folder that also holds the player's data, and the folder is deleted afterwards.
 * Mounted packs are not undone, as their table belongs to the whole program, so tests that run in
 * one process must keep to paths that do not disturb each other. One test forks a writer and kills
 * it, another lowers a limit of the process and puts it back.
 */
#include "platform/json.h"

#include <csignal>
#include <filesystem>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// A folder for one test, with the player's own data in it.
class Files : public testing::Test {
protected:
    Files() {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        // Works for each test because the player's folder is looked up again whenever a path is
        // placed.
        setenv("TOLVGAME_USER", (folder + "/user").c_str(), 1);
    }
    ~Files() override { std::filesystem::remove_all(folder); }

    // Takes the index as raw text, so that broken ones can be written which files::pack would not
    // produce.
    std::string pack(const std::string& index, const std::string& bytes) const {
        const std::string path = folder + "/some.pack";
        files::write(path, "TOLVPACK " + std::to_string(index.size()) + "\n" + index + bytes);
        return path;
    }

    // The process number keeps test programs that run side by side out of each other's folders.
    const std::string folder = std::filesystem::temp_directory_path() / ("tolvgame-files-" + std::to_string(getpid()));
};

}  // namespace

TEST_F(Files, ThePlayersOwnLieInTheirFolder) {
    ASSERT_TRUE(files::write("user:saves/one.cfg", "first"));
    EXPECT_EQ(files::read(folder + "/user/saves/one.cfg"), "first");
    EXPECT_TRUE(files::copy("user:saves/one.cfg", "user:two.cfg"));
    EXPECT_TRUE(files::rename("user:saves/one.cfg", "user:three.cfg"));
    EXPECT_FALSE(files::exists("user:saves/one.cfg"));
    EXPECT_EQ(files::read("user:two.cfg"), files::read("user:three.cfg"));
    EXPECT_NEAR(double(files::modified("user:two.cfg")), double(std::time(nullptr)), 5);
    EXPECT_TRUE(files::remove("user:two.cfg"));
    EXPECT_EQ(files::read("user:two.cfg"), std::nullopt);
    EXPECT_EQ(files::read("user:"), std::nullopt) << "a folder is no file";
}

TEST_F(Files, WhatAKilledWriterLeftIsClearedAway) {
    // 999999 is taken as the number of no running process, while the parent's is surely in use.
    // The third belongs to another file, and writing the settings must leave it alone.
    const std::string dead = "user:settings.cfg.999999-1.part", alive = "user:settings.cfg." + std::to_string(getppid()) + "-1.part", other = "user:progress.cfg.999999-1.part";
    for (const std::string& half : {dead, alive, other}) ASSERT_TRUE(files::write(half, "half"));
    ASSERT_TRUE(files::write("user:settings.cfg", "whole"));
    EXPECT_FALSE(files::exists(dead));
    EXPECT_TRUE(files::exists(alive) && files::exists(other));
}

TEST_F(Files, AWriterThatIsKilledLeavesAWholeFile) {
    // Large enough that writing takes a while and the kill can fall into the middle of it.
    const std::string path = folder + "/progress.cfg", old(3'000'000, 'o'), fresh(3'000'000, 'n');
    for (const int ms : {1, 3, 7}) {
        ASSERT_TRUE(files::write(path, old));
        const pid_t writer = fork();
        // The child never leaves this loop, so it does not go on to run the remaining tests.
        if (writer == 0)
            while (true) files::write(path, fresh), files::write(path, old);
        usleep(useconds_t(ms * 1000));
        kill(writer, SIGKILL);
        // Only once the child is gone can nothing change the file during the read.
        waitpid(writer, nullptr, 0);
        const auto left = files::read(path);
        EXPECT_TRUE(left == old || left == fresh) << ms;
    }
}

TEST_F(Files, WhatCannotBeWrittenSaysSoAndKeepsTheOldFile) {
    files::write(folder + "/file", "old");
    // Its parent is a plain file, so the folder cannot be made and opening fails.
    EXPECT_FALSE(files::write(folder + "/file/below.txt", "x"));

    rlimit before;                                                        // as on a full disk: only the first bytes fit
    getrlimit(RLIMIT_FSIZE, &before);
    // The hard limit stays as it was; lowering it could not be undone without privileges.
    const rlimit small = {1000, before.rlim_max};
    // Going past the limit raises this signal, which by default ends the process. Ignored, it lets
    // write fail with an error: 1000 of the 5000 bytes go in, and the next attempt gets none.
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_FALSE(files::write(folder + "/file", std::string(5000, 'n')));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(files::read(folder + "/file"), "old");
    // The one entry is the old file; the half written beside it must be gone.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1) << "nothing is left lying around";
}

TEST_F(Files, LaterPacksWinOverEarlierOnesAndShippedFiles) {
    ASSERT_TRUE(files::mount(pack(R"([["data/test/a.txt", 0, 3], ["data/test/b.txt", 3, 2]])", "oneto")));
    // This overwrites the first pack's file on the disk, yet b.txt can still be read, as mounted
    // bytes are held in memory.
    ASSERT_TRUE(files::mount(pack(R"([["data/test/a.txt", 0, 5]])", "later")));
    EXPECT_EQ(files::read("data/test/a.txt"), "later");
    EXPECT_EQ(files::read("data/test/b.txt"), "to");
    EXPECT_TRUE(files::exists("data/test/b.txt"));
}

TEST_F(Files, PacksHoldWhatWasPutIn) {
    const std::string path = "shaders/sky.glsl";
    const auto shipped = files::read(path);
    ASSERT_TRUE(shipped);
    // Holds only while no pack mounted earlier in this process has the same path.
    EXPECT_EQ(files::pack_of(path), 0);
    ASSERT_TRUE(files::write(folder + "/new.pack", files::pack({{"shaders/none.glsl", "void"}, {path, *shipped + "// packed"}})));
    ASSERT_TRUE(files::mount(folder + "/new.pack"));
    EXPECT_GT(files::pack_of(path), 0);
    EXPECT_EQ(files::read(path), *shipped + "// packed");
}

TEST_F(Files, BrokenPacksChangeNothing) {
    // Several cases put a good entry before the bad one, so entering files one at a time would
    // leave data/x.txt behind and be noticed.
    struct { const char *why, *index, *bytes; } const CASES[] = {
        {"climbs out of the data folders", R"([["data/x.txt", 0, 1], ["data/../../etc/passwd", 0, 1]])", "x"},
        {"absolute path", R"([["data/x.txt", 0, 1], ["/etc/passwd", 0, 1]])", "x"},
        {"cut off", R"([["data/x.txt", 0, 9]])", "x"},
        {"size that wraps round", R"([["data/x.txt", 1, 18446744073709551615]])", "x"},
        {"negative offset", R"([["data/x.txt", -1, 1]])", "x"},
        {"garbled index", R"([["data/x.txt", 0)", "x"},
    };
    for (const auto& c : CASES) {
        EXPECT_FALSE(files::mount(pack(c.index, c.bytes))) << c.why;
        EXPECT_FALSE(files::exists("data/x.txt")) << c.why;
    }
    EXPECT_FALSE(files::mount(folder + "/none.pack"));
}

TEST(Sha256, KnownSums) {
    EXPECT_EQ(files::sha256(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
    EXPECT_EQ(files::sha256("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(files::sha256(std::string(1'000'000, 'a')), "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
    EXPECT_EQ(files::sha256("abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq"),
              "248d6a61d20638b8e5c026930c3e6039a33ce45964ff2167f6ecedd419db06c1") << "56 bytes: the length needs a block of its own";
    const std::string path = std::filesystem::temp_directory_path() / "tolvgame-sums/million";
    files::write(path, std::string(1'000'000, 'a'));
    // The file is longer than one piece of the reader, so this also checks that a sum carries on
    // across pieces.
    EXPECT_EQ(files::sha256_of(path), files::sha256(std::string(1'000'000, 'a')));
    EXPECT_EQ(files::sha256_of(path + "s"), "");
}
