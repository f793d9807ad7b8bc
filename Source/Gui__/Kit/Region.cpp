#include "Region.h"

#include <algorithm>
#include <cairo/cairo.h>
#include <cmath>

namespace {

cairo_rectangle_int_t wholePixels(const CRect& area)
{
    auto limited = [](double place) { return static_cast<int>(std::clamp(place, -1e6, 1e6)); };
    int left = limited(std::floor(area.left)), top = limited(std::floor(area.top));
    return {left, top, limited(std::ceil(area.right)) - left, limited(std::ceil(area.bottom)) - top};
}

CRect rectangle(const cairo_rectangle_int_t& area)
{
    return CRect(area.x, area.y, area.x + area.width, area.y + area.height);
}

}

void Region::Destroy::operator()(cairo_region_t* pixels) const
{
    cairo_region_destroy(pixels);
}

Region::Region() : pixels(cairo_region_create()) {}

Region::Region(const Region& other) : pixels(cairo_region_copy(other.pixels.get())) {}

Region& Region::operator=(Region other)
{
    std::swap(pixels, other.pixels);
    return *this;
}

void Region::add(const CRect& area)
{
    if (area.isEmpty())
        return;
    cairo_rectangle_int_t whole = wholePixels(area);
    cairo_region_union_rectangle(pixels.get(), &whole);
}

bool Region::touches(const CRect& area) const
{
    if (area.isEmpty())
        return false;
    cairo_rectangle_int_t whole = wholePixels(area);
    return cairo_region_contains_rectangle(pixels.get(), &whole) != CAIRO_REGION_OVERLAP_OUT;
}

bool Region::isEmpty() const
{
    return cairo_region_is_empty(pixels.get());
}

std::vector<CRect> Region::areas() const
{
    std::vector<CRect> result(cairo_region_num_rectangles(pixels.get()));
    for (size_t i = 0; i < result.size(); ++i) {
        cairo_rectangle_int_t area;
        cairo_region_get_rectangle(pixels.get(), static_cast<int>(i), &area);
        result[i] = rectangle(area);
    }
    return result;
}

CRect Region::bounds() const
{
    cairo_rectangle_int_t area;
    cairo_region_get_extents(pixels.get(), &area);
    return rectangle(area);
}
