/*
 * Turns text into lines: block capitals as separate strokes, script as long tubes that run on from
 * letter to letter. The shapes stand as short strings in tables; block() and line() decode them,
 * softened() and closed() round their corners, and a running x sets the letters side by side. The
 * result is in letter units, to which fit() gives a size and a place, and distance() measures from
 * a point to the nearest line.
 */
#include "studio/city/lettering.h"

#include <algorithm>
#include <cstdlib>
#include <map>

namespace {

// Two digits are a point: x from 0 to 6, y from 0 to 9. ~ softens a stroke, @ softens and closes it.
struct Block { float width; const char* strokes; };
// A bar begins a new stroke. `width` is how far the pen moves before the gap of 2.3 that block()
// adds, so even a letter of width 0 takes up room.
const std::map<char, Block> BLOCK = {
    {'A', {6, "00 39 60|13 53"}}, {'B', {6, "00 09|~09 69 65 05|~05 65 60 00"}}, {'C', {6, "~67 69 09 00 60 62"}},
    {'D', {6, "00 09|~09 69 60 00"}}, {'E', {5, "50 00 09 59|05 45"}}, {'F', {5, "00 09 59|05 45"}},
    {'G', {6, "~67 69 09 00 60 64|64 44"}}, {'H', {6, "00 09|60 69|05 65"}}, {'I', {0, "00 09"}},
    {'J', {5, "~59 50 00 03"}}, {'K', {6, "00 09|69 04|26 60"}}, {'L', {5, "09 00 50"}}, {'M', {7, "00 09 34 69 60"}},
    {'N', {6, "00 09 60 69"}}, {'O', {6, "@00 09 69 60"}}, {'P', {6, "00 09|~09 69 64 04"}},
    {'Q', {6, "@00 09 69 60|42 70"}}, {'R', {6, "00 09|~09 69 64 04|34 60"}}, {'S', {6, "~67 69 09 05 64 60 00 02"}},
    {'T', {6, "09 69|39 30"}}, {'U', {6, "~09 00 60 69"}}, {'V', {6, "09 30 69"}}, {'W', {8, "09 20 47 60 89"}},
    {'X', {6, "00 69|09 60"}}, {'Y', {6, "09 35 69|35 30"}}, {'Z', {6, "09 69 00 60"}}, {'0', {6, "@00 09 69 60"}},
    {'1', {3, "17 39 30"}}, {'2', {6, "~07 09 69 65 00|00 60"}}, {'3', {6, "~08 09 69 65 35|~35 65 60 00 01"}},
    {'4', {6, "50 59 03 63"}}, {'5', {6, "59 09 05|~05 66 60 00 01"}}, {'6', {6, "~69 09 00 60 65 03"}},
    {'7', {6, "09 69 20"}}, {'8', {6, "@05 09 69 65|@00 05 65 60"}}, {'9', {6, "~66 04 09 69 60 00"}},
    {'!', {0, "03 09|00 01"}}, {'-', {4, "05 45"}}, {'.', {0, "00 01"}}, {'\'', {0, "07 09"}},
    {'&', {6, "~60 07 39 47 02 00 30 63"}}, {'$', {6, "~67 69 09 05 64 60 00 02|39 30"}}, {' ', {3, ""}},
};

// Joined letters are parts of one long tube: corners that the softening turns into loops, and strokes beside it.
struct Joined { float width; const char *tube, *beside; };
// `tube` runs on into the next letter, while `beside` holds strokes of their own, split by bars,
// such as the dot of an i. Decimals and signs are needed because tails go below 0 and loops above
// 9.
const std::map<char, Joined> SMALL = {
    {'a', {5, "3.6,4.6 0.6,5 -0.3,-0.8 2.9,-0.8 3.9,5 3.5,-1", ""}},
    {'b', {4.6f, "3,6 2.6,11.5 0.5,10 0.4,-0.9 3.8,-0.9 3.6,4.4 2.2,3.6", ""}},
    {'c', {4.2f, "0.8,5.2 4,5.6 2.6,4.4 0,5.4 -0.2,-0.9 3,-0.9", ""}},
    {'d', {5.2f, "3.4,4.8 0.5,5 -0.3,-0.9 2.9,-0.9 4.2,11.5 3.7,-1", ""}},
    {'e', {4, "3.2,2.2 3.0,5.2 0.3,5 -0.1,-0.9 2.9,-0.9", ""}},
    {'f', {3.8f, "3.4,7 2.8,11.6 0.8,9 1.3,-6 3.0,-4 2,0.3", ""}},
    {'g', {5, "3.6,4.6 0.6,5 -0.3,-0.8 2.9,-0.8 3.9,5 3.4,-6.4 0.4,-5 2.4,-1", ""}},
    {'h', {5.2f, "3,6 2.6,11.5 0.7,10 0.7,-1 0.9,2 1.6,5.4 4,5.4 3.6,-1", ""}},
    {'i', {2.8f, "1.4,5 1.2,-1", "1.6,6.2 1.7,6.8"}},
    {'k', {5, "3,6 2.6,11.5 0.7,10 0.7,-1 1,3 3.6,5.4 3.2,2.4 1.4,2.4 3.6,-1", ""}},
    {'l', {3.2f, "3.2,6 2.7,11.5 0.6,10 1,-1.2", ""}},
    {'m', {7.6f, "1,5.2 0.8,-1 1.2,5.8 3.4,5.6 3.2,-1 3.7,5.8 6,5.6 5.8,-1", ""}},
    {'n', {5.2f, "1,5.2 0.8,-1 1.3,5.8 3.8,5.6 3.5,-1", ""}},
    {'o', {4.8f, "3.2,4.8 0.5,5 -0.3,-0.9 3.2,-0.9 3.8,4.4 2.4,4.6 3.2,2.6", ""}},
    {'p', {4.8f, "1.2,5.4 0.8,-7 1,2 1.6,5.4 4.2,5 3.6,-1 1.6,-0.6", ""}},
    {'r', {4, "1.2,5.6 1.6,4.4 3.2,4.6 2.5,-1", ""}},
    {'s', {3.8f, "2.2,6 2.4,2.6 3.6,0 1.4,-1", ""}},
    {'t', {3.2f, "1.9,9.6 1.2,-1.2", "0.2,5.6 3.4,5.8"}},
    {'u', {5.2f, "1,5 0.6,-1.2 3,-1.2 3.7,5.2 3.5,-1", ""}},
    {'v', {4.6f, "1,5.4 1.4,-1.4 3.6,4.8 4,3.4", ""}},
    {'y', {5, "1,5 0.6,-1.2 3,-0.8 3.9,5.2 3.4,-6.4 0.4,-5 2.4,-1", ""}},
    {'z', {4.4f, "1.6,5.4 3.6,4.6 0.6,-0.6 2.8,-0.4", ""}},
};
const std::map<char, Joined> CAPITAL = {
    {'C', {6.5f, "6.5,7.5 6.5,10.6 0.4,10.6 -0.6,-1.2 4.5,-0.8", ""}},
    {'F', {5, "1.2,1.6 1,-1 4,-1.2 3.8,9.4", "-0.6,7.6 1.2,10.6 7.2,9.4|2,5 6,5.4"}},
    {'M', {9, "0,0 1.4,-0.8 2.4,11.5 4.6,-1.4 7.4,11.5 7.6,-1", ""}},
    {'S', {6.4f, "5.6,8 5.6,10.8 0.6,10.6 0.8,5.4 6,5.4 5.6,-1 0,-0.8 3,1", ""}},
    {'T', {5.5f, "1,1.4 1.2,-1 4,-0.6 3.8,9.6", "-0.8,7.8 1,10.4 8,9.6"}},
    {'H', {8, "0.5,8 2,10.6 1.6,-1 2,4.4 6,5.6 7.4,11.5 6.2,-1", ""}},
    {'P', {5.4f, "1,0 1.6,6 1.4,10.8 7,10.6 6.6,4 2,4.4", ""}},
    {'L', {6, "4.8,8 4.4,11 1.8,10 2.4,-0.8 0,-0.8 0.4,1.4 3.6,-0.4", ""}},
    {'V', {6, "0,8 1.4,10.6 2.8,-1.8 7,10.4 7.4,8", ""}},
    {'B', {6.6f, "1,0 1.4,10.8 6.6,10.8 5.6,5.4 2.6,5.4 7.4,5.4 6.8,-1 0.6,-0.8", ""}},
};

// softened() keeps the ends of a line where they are, so a ring that began at a corner would stay
// sharp there. O, written 00 09 69 60, therefore begins and ends at (3, 0). At least one corner is
// needed.
Line closed(Line corners, int rounds = 3) {          // begins in the middle of a side, so that the join is round as well
    const Vec2 middle = (corners.front() + corners.back()) * 0.5f;
    corners.insert(corners.begin(), middle), corners.push_back(middle);
    return softened(std::move(corners), rounds);
}

}  // namespace

// Chaikin's corner cutting: points a quarter of the way along its two sides replace an inner
// corner, and both ends stay. A round turns n points into 2n - 2, so 3 grow to 4, 6 and 10. Lines
// of two points or fewer come back unchanged.
Line softened(Line now, int rounds) {
    for (int r = 0; r < rounds && now.size() > 2; ++r) {
        Line next{now.front()};
        for (size_t i = 0; i + 1 < now.size(); ++i) {
            if (i > 0) next.push_back(lerp(now[i], now[i + 1], 0.25f));
            if (i + 2 < now.size()) next.push_back(lerp(now[i], now[i + 1], 0.75f));
        }
        next.push_back(now.back());
        now = std::move(next);
    }
    return now;
}

Line line(const char* text) {
    const char kind = *text == '~' || *text == '@' ? *text++ : 0;
    Line points;
    for (char* s = const_cast<char*>(text); *s;) {
        // strtof moves s behind the number and s + 1 skips the comma, so exactly one character
        // must stand between x and y.
        const float x = std::strtof(s, &s), y = std::strtof(s + 1, &s);
        points.push_back({x, y});
        while (*s == ' ') ++s;
    }
    return kind == '@' ? closed(points) : kind == '~' ? softened(points) : points;
}

Lines block(const std::string& text, int rounds) {
    Lines all;
    float x = 0;
    for (const char letter : text) {
        const auto found = BLOCK.find(letter);
        // Small letters and unknown characters are dropped without moving the pen. A space is in
        // the table and moves it by 5.3.
        if (found == BLOCK.end()) continue;
        for (const char* s = found->second.strokes; *s;) {
            const char kind = *s == '~' || *s == '@' ? *s++ : 0;
            Line stroke;
            // A point is two characters long, so s[2] is a space, a bar or the closing zero of the
            // string, and the step stops in front of the latter two.
            for (; *s && *s != '|'; s += s[2] == ' ' ? 3 : 2) stroke.push_back({x + float(s[0] - '0'), float(s[1] - '0')});
            if (*s) ++s;
            all.push_back(kind == '~' ? softened(stroke, rounds) : kind == '@' ? closed(stroke, rounds) : stroke);
        }
        x += found->second.width + 2.3f;
    }
    return all;
}

Lines script(const std::string& text) {
    Lines all;
    Line tube;
    float x = 0;
    const auto finish = [&] {
        if (tube.size() > 1) all.push_back(softened(tube, 4));
        tube.clear();
    };
    // Reads x at the time of the call, so a letter's points must be shifted before x moves on by
    // its width.
    const auto shifted = [&](const std::string& points) {
        Line l = line(points.c_str());
        for (Vec2& p : l) p.x += x;
        return l;
    };
    for (const char letter : text) {
        const bool capital = CAPITAL.contains(letter);
        // A character in neither table, such as a space or a digit, ends the tube and leaves a gap
        // of 3.
        if (!capital && !SMALL.contains(letter)) {
            finish(), x += 3;
            continue;
        }
        const Joined& joined = capital ? CAPITAL.at(letter) : SMALL.at(letter);
        // A small letter that starts a tube gets a short lead-in from the left; a capital starts
        // with its own first point.
        if (tube.empty() && !capital) tube.push_back({x - 1, 0});
        for (const Vec2 p : shifted(joined.tube)) tube.push_back(p);
        for (std::string rest = joined.beside; !rest.empty();) {
            const size_t bar = rest.find('|');
            all.push_back(softened(shifted(rest.substr(0, bar))));
            rest = bar == rest.npos ? "" : rest.substr(bar + 1);
        }
        x += joined.width;
        // A low joint from which the next letter goes on. Behind the last letter it is replaced by
        // a rising end stroke.
        tube.push_back({x - 0.3f, 0.1f});
    }
    if (!tube.empty()) tube.back() = {x + 1, 1.2f};
    finish();
    return all;
}

Lines fit(Lines lines, Vec2 at, float height, float width, float slant) {
    float low = 1e9f, high = -1e9f;
    // The slant is applied before measuring, so that leaning tops count towards the width.
    for (Line& l : lines)
        for (Vec2& p : l) p.x += p.y * slant, low = std::min(low, p.x), high = std::max(high, p.x);
    // Too wide a text is squeezed in x while its height stays: 40 units at height 1.8 would be 8
    // wide, and a `width` of 6 lowers `across` from 0.2 to 0.15. The floor of 0.01 serves a lone
    // I, which has no width.
    const float up = height / 9, across = std::min(up, width / std::max(0.01f, high - low)), middle = (low + high) / 2;
    for (Line& l : lines)
        for (Vec2& p : l) p = {at.x + (p.x - middle) * across, at.y + p.y * up};
    return lines;
}

// Compares squares and takes a single root at the end. The floor of 1e-9 allows for repeated
// points, and without any segment the result is 1e9.
float distance(const Lines& lines, Vec2 p) {
    float best = 1e18f;
    for (const Line& l : lines)
        for (size_t i = 0; i + 1 < l.size(); ++i) {
            const Vec2 a = p - l[i], b = l[i + 1] - l[i];
            const Vec2 off = a - b * std::clamp(dot(a, b) / std::max(1e-9f, dot(b, b)), 0.0f, 1.0f);
            best = std::min(best, dot(off, off));
        }
    return std::sqrt(best);
}
