#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

typedef struct _cairo_surface cairo_surface_t;

// Pixels in memory: 32 bits each, 0xAARRGGBB, the colours already multiplied by alpha.
class Picture {
public:
    Picture(int width, int height);    // transparent; a size below 1 or too large gives an empty one
    ~Picture();
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    // An encoded picture from outside (PNG), or none. Its size is checked before anything is decoded.
    static std::shared_ptr<const Picture> decode(const void* bytes, size_t size);
    // A picture that comes with the plug-in, by its number; none where the number has none.
    static std::shared_ptr<const Picture> builtIn(int number);

    bool writePng(const std::string& file) const;

    int width() const { return columns; }
    int height() const { return rows; }
    uint32_t pixel(int x, int y) const;    // 0 outside

    cairo_surface_t* surface() const { return pixels; }

private:
    int columns, rows;
    cairo_surface_t* pixels;
};
