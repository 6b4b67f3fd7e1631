/*
 * Finds, reads and replaces files by paths that say whose they are. Reads, sums and questions
 * about a file look first into the table of packed files and then, through `place`, on the disk;
 * writing, renaming and removing touch the disk alone, so a packed file goes on hiding whatever is
 * written to its path. Mounting checks a whole pack before it enters the files into the table. A
 * lock guards that table, and each entry shares ownership of its pack's bytes.
 */
#include "platform/json.h"
#include "platform/print.h"
#include "platform/sha256.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <shared_mutex>
#include <sys/stat.h>
#include <unistd.h>

// A path says whose file it is; `place` turns it into one on the disk. Packs lie over the shipped files.

namespace fs = std::filesystem;

namespace {

constexpr std::string_view SHIPPED[] = {"data/", "assets/", "art/", "shaders/", "post/"};
constexpr std::string_view USER = "user:";
constexpr std::string_view PACK_MARK = "TOLVPACK ";

bool is_shipped(std::string_view path) {
    return std::any_of(std::begin(SHIPPED), std::end(SHIPPED), [&](std::string_view folder) { return path.starts_with(folder); });
}

// Built games hold everything beside the program's folder, unpacked ones are started where they lie.
fs::path find_shipped() {
    std::error_code error;
    // For a program at /opt/game/bin/run the first place is /opt/game. Both data and assets must
    // be there, so a folder that merely has a data folder is not taken.
    const fs::path program = fs::read_symlink("/proc/self/exe", error);
    const fs::path places[] = {program.parent_path().parent_path(), fs::current_path(error)};
    for (const fs::path& place : places)
        if (fs::is_directory(place / "data", error) && fs::is_directory(place / "assets", error)) return place;
    for (const fs::path& place : places)                                  // nothing is made yet: where the sources lie
        if (fs::is_directory(place / "studio", error)) return place;
    return places[1];
}

fs::path find_user() {
    const auto env = [](const char* name) { const char* value = std::getenv(name); return fs::path(value ? value : ""); };
    // Asked again on each call of `place`, so a change of the environment counts from the next
    // file on. A relative XDG_DATA_HOME is passed over.
    if (const fs::path own = env("TOLVGAME_USER"); !own.empty()) return own;
    if (const fs::path data = env("XDG_DATA_HOME"); data.is_absolute()) return data / "tolvgame";
    return env("HOME") / ".local/share/tolvgame";
}

// Found once, when the program starts, unlike the player's folder.
const fs::path SHIPPED_FOLDER = find_shipped();

fs::path place(std::string_view path) {
    if (path.starts_with(USER)) return find_user() / path.substr(USER.size());
    return is_shipped(path) ? SHIPPED_FOLDER / path : fs::path(path);
}

// The shared pointer keeps the whole pack in memory while an entry, or a copy of one, still points
// into it. `from` counts from the first byte of the pack, not from the end of its index as the
// offsets in the index do.
struct Packed {
    std::shared_ptr<const std::string> pack;
    size_t from = 0, size = 0;
    int64_t modified = 0;
    int number = 0;                                                       // of the pack
};
int packs = 0;
std::map<std::string, Packed, std::less<>> packed;
std::shared_mutex packed_lock;                                            // loads in the background read while a pack is mounted

// Hands out a copy of the entry: the lock is released on return, and the bytes stay alive through
// the copy even if another pack replaces the entry meanwhile.
std::optional<Packed> find_packed(std::string_view path) {
    const std::shared_lock lock(packed_lock);
    const auto found = packed.find(path);
    return found == packed.end() ? std::nullopt : std::optional(found->second);
}

std::optional<std::string> read_from_disk(const fs::path& path) {
    std::error_code error;
    if (!fs::is_regular_file(path, error)) return std::nullopt;
    std::ifstream file(path, std::ios::binary);
    std::string bytes(size_t(fs::file_size(path, error)), '\0');
    // A file that became shorter since its size was asked fails here instead of coming back padded
    // with zeros.
    if (error || !file.read(bytes.data(), std::streamsize(bytes.size()))) return std::nullopt;
    return bytes;
}

// What a program had aside when it was killed: its number stands in the name.
void clear_halves_of(const fs::path& to) {
    std::error_code error;
    const std::string start = to.filename().string() + ".";
    // Gathered first and removed afterwards, so that the folder does not change under the
    // iterator.
    std::vector<fs::path> dead;
    for (const fs::directory_entry& entry : fs::directory_iterator(to.parent_path(), error)) {
        const std::string name = entry.path().filename().string();
        if (!name.starts_with(start) || !name.ends_with(".part")) continue;
        // From "settings.cfg.4711-2.part" this takes 4711, as atoi stops at the dash.
        const int program = std::atoi(name.c_str() + start.size());
        // Signal 0 sends nothing and only asks whether the process exists. Other errors, such as a
        // lack of permission, mean that it may be running and still needs its file.
        if (program > 0 && ::kill(program, 0) != 0 && errno == ESRCH) dead.push_back(entry.path());
    }
    for (const fs::path& half : dead) fs::remove(half, error);
}

// Settings and progress wait until the disk has them: after a power cut there is the old file or the whole new one.
bool write_whole(const fs::path& path, std::string_view bytes, bool wait_for_disk) {
    const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
    if (file < 0) return false;
    while (!bytes.empty()) {
        const ssize_t done = ::write(file, bytes.data(), bytes.size());
        if (done < 0 && errno == EINTR) continue;
        // What is left in `bytes` marks the failure for the check below.
        if (done <= 0) break;
        bytes.remove_prefix(size_t(done));
    }
    const bool safe = bytes.empty() && (!wait_for_disk || ::fsync(file) == 0);
    // Closing comes first in the condition so that the file is closed after a failed write too;
    // close itself can also report an error.
    return ::close(file) == 0 && safe;
}

bool inside_data_folders(std::string_view path) {
    // "data/../../etc/passwd" begins like a shipped path but becomes "../etc/passwd" in its normal
    // form; the two differ and the path is refused.
    const fs::path plain = fs::path(path).lexically_normal();
    return is_shipped(path) && plain == fs::path(path) && path.find('\0') == path.npos;
}

}  // namespace

namespace files {

std::optional<std::string> read(std::string_view path) {
    if (const auto found = find_packed(path)) return found->pack->substr(found->from, found->size);
    return read_from_disk(place(path));
}

bool write(std::string_view path, std::string_view bytes) {
    static std::atomic<int> count = 0;
    const fs::path to = place(path);
    // Process number and counter keep writers apart, in other programs as well as in other
    // threads. The name lies in the target's own folder because a rename replaces a file in one
    // step only within one file system.
    const fs::path aside = to.string() + format(".%d-%d.part", int(::getpid()), ++count);
    std::error_code error;
    if (to.has_parent_path()) fs::create_directories(to.parent_path(), error);
    // A rename would put a plain file in the place of the device, so the bytes go straight into
    // it.
    if (fs::exists(to, error) && !fs::is_regular_file(to, error)) return write_whole(to, bytes, false);    // a device or pipe
    // The bytes must be on the disk before the rename, or a power cut could leave the new name on
    // an incomplete file.
    if (write_whole(aside, bytes, path.starts_with(USER))) {
        fs::rename(aside, to, error);
        if (path.starts_with(USER)) clear_halves_of(to);
        if (!error) return true;
    }
    // `error` is set when the rename failed; otherwise the writing did, and the reason is in
    // errno.
    warn("Cannot write %s: %s", to.c_str(), error ? error.message().c_str() : std::strerror(errno));
    fs::remove(aside, error);
    return false;
}

bool rename(std::string_view from, std::string_view to) {
    std::error_code error;
    fs::rename(place(from), place(to), error);
    return !error;
}

bool copy(std::string_view from, std::string_view to) {
    // Reads through the packs, so the copy of a packed path holds the packed bytes.
    const auto bytes = read(from);
    return bytes && write(to, *bytes);
}

bool exists(std::string_view path) {
    std::error_code error;
    return find_packed(path) || fs::exists(place(path), error);
}

bool remove(std::string_view path) {
    std::error_code error;
    return fs::remove(place(path), error);
}

int64_t modified(std::string_view path) {
    // The time given at mounting, one for all files of a pack.
    if (const auto found = find_packed(path)) return found->modified;
    struct stat about;
    return ::stat(place(path).c_str(), &about) == 0 ? int64_t(about.st_mtime) : 0;
}

Json json(std::string_view path) {
    const auto text = read(path);
    if (!text) {
        warn("%s is missing", std::string(path).c_str());
        return nullptr;
    }
    // With exceptions turned off, broken text gives a discarded value, which is told apart from a
    // valid null.
    Json value = Json::parse(*text, nullptr, false);
    if (!value.is_discarded()) return value;
    warn("%s is no valid JSON", std::string(path).c_str());
    return nullptr;
}

// A pack is one line "TOLVPACK <length of the index>", the index [[path, offset, size], ...], and the files one after
// another. Offsets count from the end of the index.
bool mount(std::string_view path) {
    auto bytes = read(path);
    if (bytes) return mount(path, std::move(*bytes), modified(path));
    return warn("Pack %s is not used: it is missing", std::string(path).c_str()), false;
}

bool mount(std::string_view path, std::string bytes, int64_t made) {
    const std::string name(path);
    const auto refuse = [&](const char* why) { return warn("Pack %s is not used: %s", name.c_str(), why), false; };
    // Never changed after this, so entries and readers can share it without a lock.
    const auto pack = std::make_shared<const std::string>(std::move(bytes));
    const size_t line = pack->find('\n');
    // A missing line end gives npos, which is over 40 too. From here on `start` is at most the
    // size of the pack, so the subtraction below cannot wrap.
    if (!pack->starts_with(PACK_MARK) || line > 40) return refuse("it is no pack");
    // For "TOLVPACK 42" and a line end, the number begins at 9, the line ends at 11 and the index
    // starts at 12.
    const size_t index_size = std::strtoull(pack->c_str() + PACK_MARK.size(), nullptr, 10), start = line + 1;
    if (index_size > pack->size() - start) return refuse("it is cut off");
    const Json index = Json::parse(pack->begin() + start, pack->begin() + start + index_size, nullptr, false);
    if (!index.is_array()) return refuse("its index is broken");

    const size_t room = pack->size() - start - index_size;
    // Collected apart from the shared table, so a pack refused halfway through its index leaves
    // nothing behind.
    std::map<std::string, Packed, std::less<>> found;
    for (const Json& file : index) {
        if (!file.is_array() || file.size() != 3 || !file[0].is_string() || !file[1].is_number_unsigned() || !file[2].is_number_unsigned())
            return refuse("its index is broken");
        const auto& inner = file[0].get_ref<const std::string&>();
        const size_t from = file[1], size = file[2];
        if (!inside_data_folders(inner)) return refuse("it holds a path outside the data folders");
        // Compared by subtraction because a sum could wrap: with room 1, offset 1 and size
        // 18446744073709551615 add up to 0, but the size is greater than the 0 bytes left.
        if (from > room || size > room - from) return refuse("it is cut off");
        found[inner] = {pack, start + index_size + from, size, made, 0};
    }
    // Taken only after the parsing, so background reads wait just for the entries to be put in.
    const std::unique_lock lock(packed_lock);
    ++packs;
    for (auto& [inner, file] : found) file.number = packs, packed[inner] = std::move(file);
    return true;
}

std::string pack(const std::map<std::string, std::string>& held) {
    Json index = Json::array();
    std::string all;
    for (const auto& [path, bytes] : held) {
        // The offset is the length gathered before these bytes are added: "one" and "to" get 0, 3
        // and 3, 2.
        index.push_back({path, all.size(), bytes.size()});
        all += bytes;
    }
    const std::string text = index.dump();
    return std::string(PACK_MARK) + std::to_string(text.size()) + "\n" + text + all;
}

int pack_of(std::string_view path) {
    const auto found = find_packed(path);
    return found ? found->number : 0;
}

std::string sha256(std::string_view bytes) { return Sha256().add(bytes).text(); }

std::string sha256_of(std::string_view path) {
    if (const auto found = find_packed(path)) return sha256(std::string_view(*found->pack).substr(found->from, found->size));
    std::ifstream file(place(path), std::ios::binary);
    if (!file) return "";
    Sha256 sum;
    // The last piece is usually short: read then fails, but gcount still tells how much arrived. A
    // million bytes come as three pieces of 262144 and one of 213568.
    for (std::string piece(1 << 18, '\0'); file.read(piece.data(), std::streamsize(piece.size())) || file.gcount() > 0;)
        sum.add(std::string_view(piece).substr(0, size_t(file.gcount())));
    // A read error gives "" rather than the sum of the part that was read.
    return file.bad() ? "" : sum.text();
}

}  // namespace files
