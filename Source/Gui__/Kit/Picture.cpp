#include "Picture.h"

#include <algorithm>
#include <cairo/cairo.h>
#include <cmath>
#include <cstring>

namespace {

// Checks the size that a PNG file states in its first chunk.
bool hasSensibleSize(const unsigned char* bytes, size_t size)
{
    static constexpr unsigned char start[] = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n',
                                              0,    0,   0,   13,  'I',  'H',  'D',  'R'};
    constexpr uint64_t mostPixels = 1 << 24;

    if (size < sizeof start + 8 || std::memcmp(bytes, start, sizeof start) != 0)
        return false;
    auto number = [](const unsigned char* from) {
        return static_cast<uint64_t>(from[0]) << 24 | from[1] << 16 | from[2] << 8 | from[3];
    };
    uint64_t width = number(bytes + sizeof start), height = number(bytes + sizeof start + 4);
    return width > 0 && height > 0 && width < 32768 && height < 32768 && width * height <= mostPixels;
}

struct Reading {
    const unsigned char* bytes;
    size_t left;
};

cairo_status_t readOn(void* reading, unsigned char* target, unsigned length)
{
    auto& from = *static_cast<Reading*>(reading);
    if (length > from.left)
        return CAIRO_STATUS_READ_ERROR;
    std::memcpy(target, from.bytes, length);
    from.bytes += length;
    from.left -= length;
    return CAIRO_STATUS_SUCCESS;
}

int wholePixels(double length)
{
    constexpr double most = 1 << 20;
    return static_cast<int>(std::lround(std::clamp(length, 0.0, most)));
}

}

std::string Picture::fileOf(std::string name, double density)
{
    if (density == 1)
        return name;
    return name.insert(std::min(name.rfind('.'), name.size()), density == 2 ? "@2x" : "@1.5x");
}

Picture::Picture(double width, double height, double density)
    : density(density), columns(wholePixels(width * density)), rows(wholePixels(height * density)),
      pixels(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, columns, rows))
{
    if (cairo_surface_status(pixels) != CAIRO_STATUS_SUCCESS)    // too large
        columns = rows = 0;
}

Picture::~Picture()
{
    cairo_surface_destroy(pixels);
}

std::shared_ptr<const Picture> Picture::decode(const void* bytes, size_t size, double density)
{
    auto start = static_cast<const unsigned char*>(bytes);
    if (!hasSensibleSize(start, size))
        return nullptr;

    Reading reading{start, size};
    std::shared_ptr<Picture> picture;
    cairo_surface_t* decoded = cairo_image_surface_create_from_png_stream(readOn, &reading);
    if (cairo_surface_status(decoded) == CAIRO_STATUS_SUCCESS) {
        picture = std::make_shared<Picture>(cairo_image_surface_get_width(decoded) / density,
                                            cairo_image_surface_get_height(decoded) / density, density);
        cairo_t* context = cairo_create(picture->pixels);    // converts the pixels to our format
        cairo_set_source_surface(context, decoded, 0, 0);
        cairo_paint(context);
        cairo_destroy(context);
    }
    cairo_surface_destroy(decoded);
    return picture;
}

bool Picture::writePng(const std::string& file) const
{
    return cairo_surface_write_to_png(pixels, file.c_str()) == CAIRO_STATUS_SUCCESS;
}

uint32_t Picture::pixel(int x, int y) const
{
    if (x < 0 || y < 0 || x >= columns || y >= rows)
        return 0;
    cairo_surface_flush(pixels);
    uint32_t colour;
    std::memcpy(&colour,
                cairo_image_surface_get_data(pixels) +
                    static_cast<size_t>(y) * cairo_image_surface_get_stride(pixels) + x * 4,
                4);
    return colour;
}
