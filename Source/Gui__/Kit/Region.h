#pragma once

#include "Geometry.h"

#include <memory>
#include <vector>

typedef struct _cairo_region cairo_region_t;

// A set of whole pixels of the frame. Rectangles are widened to whole pixels.
class Region {
public:
    Region();
    explicit Region(const CRect& area) : Region() { add(area); }
    Region(const Region& other);
    Region& operator=(Region other);

    void add(const CRect& area);
    bool touches(const CRect& area) const;
    bool isEmpty() const;
    std::vector<CRect> areas() const;    // returns rectangles that don't overlap
    CRect bounds() const;

private:
    struct Destroy {
        void operator()(cairo_region_t* pixels) const;
    };
    std::unique_ptr<cairo_region_t, Destroy> pixels;
};
