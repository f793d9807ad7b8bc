#pragma once

#include "CoreMakb.h"
#include "CoreMbut.h"
#include "CoreMetr.h"
#include "CorePdxy.h"
#include "EditorSettings.h"
#include "PanelPictures.h"
#include "PanelRecords.h"

#include <functional>

// All controls and lights of a skin, in the frame of an open window. Exists while the window is open.
//
// A view's tag identifies it to the listener. A slider's tag is its number. The tags of the other views
// follow the sliders' tags, in the order in which these views are made.
class PanelViews {
public:
    PanelViews(CoreSptr<CoreFrme> frame, const CoreSkel& panel, PanelPictures& pictures,
               const EditorSettings& settings, CControlListener* listener);
    // Orders the views by the skin's layers, layer 1 in front. Call this once the frame has all its views.
    void bringLayersToFront();

    // Return the index of the program button, or of the extra button, with this tag. Return −1 if the tag
    // belongs to another view.
    int programButtonOf(long tag) const
    {
        return within(tag, firstProgramTag, static_cast<int>(programButtons.size()));
    }
    int extraButtonOf(long tag) const
    {
        return within(tag, firstExtraTag, static_cast<int>(extraButtons.size()));
    }
    bool isBypassButton(long tag) const { return bypassButton && bypassButton->getTag() == tag; }

    // Shows the engine's state, except on the sliders. Only what has changed is painted. (PanelViewsShow.cpp)
    void show(const PanelSnapshot& now);

    struct Slider {
        std::unique_ptr<CControl> view;
        CoreMakb* knob = nullptr;    // the view, if it is a knob with several graphics
        // Number of wheel steps from end to end. For a slider, these are the pixels that the handle can move.
        // For a knob, they are the height of the strip, less one image.
        int travel = 0;
    };
    std::array<Slider, 128> sliders;

private:
    using Group = std::unique_ptr<CoreMbit>;
    struct ProgramButton {
        std::array<Group, 4> lights;
        std::unique_ptr<CoreMbut> button;
    };
    struct LedPair {
        std::unique_ptr<CMovieBitmap> top, bottom;
    };
    struct PanelLight {
        SkinPoint place, placeOff;
        int images;
    };
    struct Layer {
        int depth;
        std::function<void()> bringToFront;
    };

    void addSlider(int number);
    std::unique_ptr<CControl> makeKnob(int number, CRect area, CBitmap* strip);
    void addProgramButtons();
    void addProgramLights(int number);
    std::unique_ptr<CoreMbut> makeButton(const CoreSkmd::CoreStlc& skin, bool withOff);
    void addExtraButtons();
    void addPads();
    void addOverflowAndBypass();
    void addLedPairs();
    void addScrews();
    void addMeters();
    Group makeMeterGroup(const CoreSkmd::CoreMtlc& skin);

    PanelLight lightAt(SkinLayout::Index first, const SkinPoint& otherwise) const;
    Group makeLight(const CoreAnsx& image, const CoreAnsx& offImage, const PanelLight& light);
    Group makeStrip(CBitmap* strip, const SkinPoint& place, int images);
    std::unique_ptr<CMovieBitmap> makeFadingLight(const CoreAnsx& image, const SkinPoint& place);
    void inLayer(int priority, std::function<void()> bringToFront);
    static int within(long tag, long first, int count)
    {
        return tag >= first && tag < first + count ? static_cast<int>(tag - first) : -1;
    }

    void showLevels(const PanelSnapshot& now, bool live);
    void showProgramButtons(const PanelSnapshot& now);

    const CoreSptr<CoreFrme> frame;
    const CoreSkel& panel;
    const CoreSkmd::CoreSkmo& model;
    PanelPictures& pictures;
    const EditorSettings& settings;
    CControlListener* const listener;

    long nextTag = 0;
    long firstProgramTag = 0, firstExtraTag = 0;
    std::vector<Layer> layers;

    std::vector<ProgramButton> programButtons;
    std::array<std::unique_ptr<CoreMbut>, 2> extraButtons;
    std::array<std::unique_ptr<CorePdxy>, 2> pads;
    Group overflow, bypass, indicator;
    std::unique_ptr<CKickButton> bypassButton;
    std::array<LedPair, 8> ledPairs;
    std::vector<Group> screws;
    std::array<CoreMetr, 20> meters;
};
