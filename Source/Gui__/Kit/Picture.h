#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

typedef struct _cairo_surface cairo_surface_t;

// An image in memory: pixels of 32 bits, 0xAARRGGBB, with premultiplied alpha. The density is the number of
// picture pixels per pixel of the frame, in width as in height; pictures for dense screens have a density
// above 1.
class Picture {
public:
    static constexpr double densities[] = {1, 1.5, 2};    // the densities in which skins can have pictures
    // Returns the file name for a density: "Knob.png" becomes "Knob@1.5x.png".
    static std::string fileOf(std::string name, double density);

    // Makes a transparent picture; the size is in pixels of the frame. If the size is negative or too
    // large, the picture is empty.
    Picture(double width, double height, double density = 1);
    ~Picture();
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    // Decodes a PNG file. Returns null if the file is invalid, or its picture too large.
    static std::shared_ptr<const Picture> decode(const void* bytes, size_t size, double density = 1);
    // Paints a built-in picture. Returns null if no picture has this number.
    static std::shared_ptr<const Picture> builtIn(int number, double density = 1);

    bool writePng(const std::string& file) const;    // returns whether the file was written

    // Sizes and places are in pixels of the picture, not of the frame.
    int width() const { return columns; }
    int height() const { return rows; }
    uint32_t pixel(int x, int y) const;    // returns 0 outside the picture

    cairo_surface_t* surface() const { return pixels; }

    const double density;

private:
    int columns, rows;
    cairo_surface_t* pixels;
};
