/*
 * Plays the menu's songs in a ring and shows the title of the current one in a tag at the lower
 * right. Where WebMusic is available, the whole list of names goes to it at once. Elsewhere one
 * Voice serves all songs: its end callback steps to the next track and plays it in the same voice.
 * play_on cuts that voice loose from the tag and hangs it under the scene's root, so that the song
 * can outlast the menu.
 */
#include "frontend/menu_music.h"

#include "core/ui_kit.h"
#include "core/web_music.h"

#include "platform/assets.h"
#include "platform/files.h"
#include "platform/scene.h"
#include "platform/view.h"
#include "platform/voice.h"

namespace {

struct Track { const char *file, *title; };
constexpr Track PLAYLIST[] = {
    {"menu_trailer_theme", "TOLVGAME Main Theme"},
    {"menu_sunset",        "Sunset Boulevard"},
    {"menu_neon_night",    "Neon Night"},
    {"menu_palm_drive",    "Palm Drive"},
};
constexpr Color LIGHT_CYAN{0.75f, 0.98f, 1};

struct Note : Control {
    std::shared_ptr<Texture> icon = load_texture("assets/ui/icon_note.png");
    void draw(Canvas& canvas) override {
        if (icon) canvas.picture(*icon, {{0, (area().size.y - 18) / 2}, {18, 18}}, UiKit::PINK);
    }
};

}  // namespace

MenuMusic::MenuMusic() {
    way = ROW;
    gap = {9, 0};
    share = {{1, 1}, {0, 0}};
    stays = {1, 1};
    inset = {0, 0, 36, 104};
    stops_pointer = false;
    look.fill = {0.04f, 0, 0.09f, 0.62f};
    look.edge = {UiKit::PINK.r, UiKit::PINK.g, UiKit::PINK.b, 0.55f};
    look.border = {1, 1, 1, 1};
    look.inner = {14, 6, 16, 6};
    look.radius = 14;
    Note* const note = add<Note>();
    note->least = {18, 18};
    note->stops_pointer = false;
    _line = add<Label>();
    UiKit::display_style(_line, 15);
    _line->color = LIGHT_CYAN;
    _line->shadow = {0, 0, 0, 0.6f};
    _line->shadow_at = {1, 1};
    _line->text = std::string("NOW PLAYING   ·   ") + PLAYLIST[0].title;
}

void MenuMusic::_music_start() {
    if (!WebMusic::available()) return _music_play();
    std::vector<std::string> names;
    for (const Track& track : PLAYLIST) names.push_back(track.file);
    WebMusic::play(names);
    WebMusic::volume(0.55f);
}

void MenuMusic::play_on() {
    Voice* const voice = _voice.get();
    if (!voice) return;
    voice->name = "LoadingMusic";
    // The old callback holds this, which goes with the menu while the voice lives on under the
    // root. As no next track can follow without it, the song repeats instead.
    voice->on_end = {};
    voice->loops = true;
    voice->move_to(scene::root());
}

// A song that is missing ends the music.
void MenuMusic::_music_play() {
    const Track& track = PLAYLIST[_track];
    const std::string path = std::string("assets/audio/") + track.file + ".ogg";
    const auto song = files::exists(path) ? load_sound(path) : nullptr;
    if (!song) return;
    if (!_voice) _voice = add<Voice>("Music");
    Voice* const voice = _voice.get();
    voice->sound = song;
    voice->bus = "music";
    voice->reach = 0;
    voice->db = -10;
    voice->on_end = [this] {
        // With four tracks the last index, 3, leads to (3 + 1) % 4 = 0, the first song again.
        _track = (_track + 1) % std::size(PLAYLIST);
        _music_play();
    };
    voice->play();
    _line->text = std::string("NOW PLAYING   ·   ") + track.title;
}
