#pragma once

#include "Controls.h"
#include "CoreFrme.h"
#include "CoreSptr.h"

// A light, or a group of lights, that shows a value from 0 to 1: with one strip of images, or with several
// pictures, of which it shows one. Exists while the window is open.
class CoreMbit {
public:
    CoreMbit(int count, CoreSptr<CoreFrme> frame);

    // Adds a light of the group. If all lights have the same place, they share one view.
    void addel(int light, long tag, const CPoint& place, CBitmap* picture);
    // Adds a strip of images as the only light, and shows it. With `inverted`, the last image stands for 0.
    void addes(int imageCount, long tag, const CPoint& place, CBitmap* strip, bool inverted = false);

    // Shows a value. For a single light that isn't inverted, returns whether the value has changed.
    // Otherwise, returns false.
    bool setvl(double value);
    double getvl() const;    // returns the shown value; for an inverted strip, about 1 minus this value
    int getel() const { return static_cast<int>(lights.size()); }

    void show_(int light);    // shows a light by its index; not to be combined with setvl
    void readd();             // brings the visible lights to the front

private:
    struct Light {
        std::unique_ptr<CMovieBitmap> view;
        CBitmap* picture = nullptr;
    };

    int lightFor(double value) const;

    const CoreSptr<CoreFrme> frame;    // must outlive the views
    std::vector<Light> lights;
    int first = -1;         // index of the light that was added first
    bool stacked = true;    // whether all lights have the same place, and share the view of `first`
    int lit = -1;           // index of the light that shows the value; −1: none yet
    double value = -1;
    bool inverted = false;
    double halfImage = 0;    // for a strip: half of the value range of one image
};
