#pragma once

#include "CBitmap.h"
#include "Painter.h"

// Returns a bitmap of several images, one below the other. Each is filled with one colour: 1, 2, 3 ... from
// the top.
inline std::unique_ptr<CBitmap> strip(int width, int imageHeight, int count)
{
    auto picture = std::make_shared<Picture>(width, imageHeight * count);
    CDrawContext context(*picture);
    for (int i = 0; i < count; ++i)
        Painter(context.cairo())
            .box({0, double(i * imageHeight), double(width), double((i + 1) * imageHeight)}, i + 1);
    auto bitmap = std::make_unique<CBitmap>();
    bitmap->setPlatformBitmap(std::move(picture));
    return bitmap;
}

inline uint32_t colourAt(const Picture& picture, int x, int y)
{
    return picture.pixel(x, y) & 0xFFFFFF;
}
