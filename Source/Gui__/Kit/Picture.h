#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

typedef struct _cairo_surface cairo_surface_t;

// Pixels in memory: 32 bits each, 0xAARRGGBB, the colours already multiplied by alpha. A picture for a dense
// screen has more of them than the frame, in width as in height: its density says how many to one.
class Picture {
public:
    static constexpr double densities[] = {1, 1.5, 2};              // that pictures are drawn in
    static std::string fileOf(std::string name, double density);    // "Knob.png", "Knob@1.5x.png"

    // Transparent, of so many pixels of the frame. A size below 1 or too large gives an empty one.
    Picture(double width, double height, double density = 1);
    ~Picture();
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    // An encoded picture from outside (PNG), or none. Its size is checked before anything is decoded.
    static std::shared_ptr<const Picture> decode(const void* bytes, size_t size, double density = 1);
    // A picture that comes with the plug-in, by its number; none where the number has none.
    static std::shared_ptr<const Picture> builtIn(int number, double density = 1);

    bool writePng(const std::string& file) const;

    int width() const { return columns; }
    int height() const { return rows; }
    uint32_t pixel(int x, int y) const;    // 0 outside

    cairo_surface_t* surface() const { return pixels; }

    const double density;

private:
    int columns, rows;
    cairo_surface_t* pixels;
};
