#pragma once

#include "CoreDspc.h"
#include "CoreEdit.h"
#include "FakeDisplay.h"
#include "FakeInstance.h"
#include "SkinRig.h"
#include "Strip.h"
#include "VirtualScreen.h"

#include <gmock/gmock.h>

// An off-screen editor with a mouse, on a skin that the test writes. The skin's pictures are strips of images
// in one colour each: 1 for the first image, 2 for the second, and so on.
struct Editor : testing::Test {
    using Message = CoreDspc::CoreMslc;

    // Opens an editor on a skin whose file has these sections.
    void open(const std::string& sections, const EditorSettings& settings = {})
    {
        skin = std::make_unique<SkinOf>(sections);
        draw("Knob.png", 20, 20, 101);
        draw("Handle.png", 20, 10, 1);
        draw("Light.png", 8, 8, 3);
        draw("Button.png", 20, 10, 2);
        draw("Meter.png", 10, 20, 10);
        make(CoreSptr<CoreSkin>(CoreSptr<void>(), &skin->skin), settings);
        ASSERT_TRUE(editor->open(nullptr));
    }
    void make(CoreSptr<CoreSkin> from, const EditorSettings& settings)
    {
        editor = std::make_unique<CoreEdit>(PanelParts{.skin = from, .properties = &instance}, display,
                                            nullptr, settings);
    }
    void draw(const std::string& name, int width, int imageHeight, int images)
    {
        strip(width, imageHeight, images)->getPlatformBitmap()->writePng(skin->folder / name);
    }

    CFrame& frame() { return *editor->getFrame(); }
    int image(int x, int y) { return int(colourAt(frame().picture(), x, y)); }    // image number, from 1
    bool shows(int x, int y, int number)    // waits until the image with this number shows
    {
        return soon([&] { return image(x, y) == number; });
    }

    void press(double x, double y) { frame().handle({CInput::press, {x, y}, kLButton}); }
    void drag(double x, double y) { frame().handle({CInput::move, {x, y}, kLButton}); }
    void release(double x, double y) { frame().handle({CInput::release, {x, y}}); }
    void click(double x, double y)
    {
        press(x, y);
        release(x, y);
    }

    std::vector<Message> messages() { return instance.records<Message>(PanelProperty::message); }
    std::vector<std::pair<int, float>> hostHears()    // waits until the host receives values
    {
        std::vector<std::pair<int, float>> heard;
        soon([&] { return !(heard = instance.hostValues()).empty(); });
        return heard;
    }

    std::unique_ptr<SkinOf> skin;
    FakeDisplay display;
    FakeInstance instance;
    std::unique_ptr<CoreEdit> editor;
};
