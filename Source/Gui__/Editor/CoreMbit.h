#pragma once

#include "Controls.h"
#include "CoreFrme.h"
#include "CoreSptr.h"

// A light, or a group of lights, that shows a value from 0 to 1: with one strip of images, or with several
// pictures, of which it shows one. Exists while the window is open.
class CoreMbit {
public:
    CoreMbit(int elementCount, CoreSptr<CoreFrme> frame);

    // Adds one of several pictures. If all pictures have the same place, they share one view.
    void addel(int element, long tag, const CPoint& place, CBitmap* picture);
    // Adds a strip of images as the only element, and shows it. With `inverted`, the last image stands for 0.
    void addes(int imageCount, long tag, const CPoint& place, CBitmap* strip, bool inverted = false);

    // Shows a value. Returns true if the value is new, and is shown by a strip that isn't inverted.
    bool setvl(double value);
    double getvl() const;    // returns the shown value; for an inverted strip, the inverted value
    int getel() const { return static_cast<int>(elements.size()); }

    void show_(int element);    // shows an element whatever the value; not for groups that use setvl
    void readd();               // brings the visible elements to the front

private:
    struct Element {
        std::unique_ptr<CMovieBitmap> view;
        CBitmap* picture = nullptr;
    };

    int elementOf(double value) const;

    const CoreSptr<CoreFrme> frame;    // has to outlive the views
    std::vector<Element> elements;
    int first = -1;         // element that was added first
    bool stacked = true;    // all elements have the same place, and the view of `first` shows them
    int lit = -1;           // element that shows the value, or −1
    double value = -1;
    bool inverted = false;
    double halfStep = 0;    // for a strip: half of the range of values that one image stands for
};
