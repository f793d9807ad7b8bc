#pragma once

#include "CoreFrme.h"
#include "CoreSptr.h"
#include "FakeEffect.h"
#include "Strip.h"

#include <gmock/gmock.h>

inline std::unique_ptr<CBitmap> plain(uint32_t colour, int width = 10, int height = 10)
{
    auto picture = std::make_shared<Picture>(width, height);
    CDrawContext context(*picture);
    Painter(context.cairo()).box({0, 0, double(width), double(height)}, colour);
    auto bitmap = std::make_unique<CBitmap>();
    bitmap->setPlatformBitmap(std::move(picture));
    return bitmap;
}

// An off-screen frame with a mouse, and the effect that the frame writes to.
struct Panel : testing::Test {
    void press(double x, double y, long buttons = kLButton)
    {
        frame->handle({CInput::press, {x, y}, buttons});
    }
    void move(double x, double y, long buttons = kLButton) { frame->handle({CInput::move, {x, y}, buttons}); }
    void release(double x, double y) { frame->handle({CInput::release, {x, y}}); }
    void click(double x, double y)
    {
        press(x, y);
        release(x, y);
    }
    uint32_t colour(int x, int y) { return colourAt(frame->picture(), x, y); }

    FakeEffect effect;
    CoreSptr<CoreFrme> frame =
        std::make_shared<CoreFrme>(CRect{0, 0, 900, 300}, nullptr, nullptr, &effect, true);
};
