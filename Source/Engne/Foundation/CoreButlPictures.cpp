/*
 * Turns a picture, indexed by row, column and colour with light from 0 to 1, into an uncompressed
 * BMP file with 24 bits per pixel. The pixels are built in memory first, then the header, and both
 * go to replaceFile in one piece.
 */
#include "CoreButl.h"

#include "Files.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

namespace {

// The fields are written as they lie in memory, so their order and types are the file format, and
// the machine must be little-endian. Without `packed`, padding would follow the two title bytes.
struct [[gnu::packed]] BitmapHeader {
    char title[2] = {'B', 'M'};
    uint32_t fileSize;
    uint32_t reserved = 0;
    uint32_t pixelsStart = sizeof(BitmapHeader);
    uint32_t descriptionSize = 40;    // bytes of the header from this field on
    int32_t width;
    int32_t height;
    uint16_t planes = 1;
    uint16_t bitsPerPixel = 24;
    uint32_t compression = 0;
    uint32_t pixelsSize;
    int32_t pixelsPerMetre[2] = {0, 0};
    uint32_t colours[2] = {0, 0};    // numbers of colours in a palette; 0: no palette
};
static_assert(sizeof(BitmapHeader) == 54);

char byteOf(double light)
{
    // The NaN test is needed because clamp would let a NaN through to lround. 0.5 gives 127.5,
    // which rounds to 128.
    return static_cast<char>(std::lround(255 * std::clamp(std::isnan(light) ? 0 : light, 0.0, 1.0)));
}

}

bool CoreButl::wrbmp(const CoreAnsx& path, const Picture& picture)
{
    const unsigned rows = picture.size();
    // The first row sets the width, so no other row may be shorter.
    const unsigned columns = rows > 0 ? picture[0].size() : 0;
    // Each row takes a multiple of 4 bytes: 3 columns need 9 and take 12. The resize after each
    // row adds the missing zeros.
    const size_t rowBytes = (3 * size_t{columns} + 3) / 4 * 4;
    const size_t pixelsSize = rowBytes * rows;
    // This limit also lets the file size, with its 54 header bytes, fit into 32 bits.
    if (pixelsSize > INT32_MAX)
        return false;

    std::string pixels;
    pixels.reserve(pixelsSize);
    // BMP rows go from the bottom up.
    for (unsigned row = rows; row-- > 0; pixels.resize(rowBytes * (rows - row)))
        for (unsigned column = 0; column < columns; ++column)
            for (const int colour : {2, 1, 0})
                pixels += byteOf(picture[row][column][colour]);

    const BitmapHeader header{.fileSize = static_cast<uint32_t>(sizeof(BitmapHeader) + pixelsSize),
                              .width = static_cast<int32_t>(columns),
                              .height = static_cast<int32_t>(rows),
                              .pixelsSize = static_cast<uint32_t>(pixelsSize)};
    return replaceFile(path, std::string(reinterpret_cast<const char*>(&header), sizeof header) + pixels);
}
