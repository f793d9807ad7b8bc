#pragma once

#include "Controls.h"
#include "CoreFrme.h"
#include "CoreSptr.h"

// Lights that show a value from 0 to 1 together: one strip of images, or several pictures of which the value
// lights one. It is built and used with the window open.
class CoreMbit {
public:
    CoreMbit(int elementCount, CoreSptr<CoreFrme> frame);

    // One picture of several. Those that all stand at one place take turns in a single view.
    void addel(int element, long tag, const CPoint& place, CBitmap* picture);
    // The only element as a strip, which is shown at once.
    void addes(int imageCount, long tag, const CPoint& place, CBitmap* strip, bool inverted = false);

    bool setvl(double value);    // true when a strip that isn't inverted got a new value
    double getvl() const;        // of a strip, what it shows: the inverted value when it is inverted
    int getel() const { return static_cast<int>(elements.size()); }

    void show_(int element);    // beside those that are lit; not for a group that shows values
    void readd();               // brings what is shown to the front

private:
    struct Element {
        std::unique_ptr<CMovieBitmap> view;
        CBitmap* picture = nullptr;
    };

    int elementOf(double value) const;

    const CoreSptr<CoreFrme> frame;    // outlives the views
    std::vector<Element> elements;
    int first = -1;         // the element that came first
    bool stacked = true;    // all stand where the first stands, and its view shows them all
    int lit = -1;
    double value = -1;
    bool inverted = false;
    double halfStep = 0;    // of a strip
};
