#pragma once
#include <memory>
#include <string>

class Image;

// Makes a silent Ogg Theora film, picture by picture. Only the desktop has it.
class FilmWriter {
public:
    FilmWriter(int width, int height, int fps, int bits_a_second = 0);           // 0: as good as can be
    ~FilmWriter();
    void add(const Image& picture, bool last);
    std::string file;                            // whole after the last picture

private:
    struct Encoder;
    std::unique_ptr<Encoder> _encoder;
};
