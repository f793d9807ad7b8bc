#include "CBitmap.h"

#include <cairo/cairo.h>
#include <cmath>

CDrawContext::CDrawContext(Picture& target)
    : density(target.density), context(cairo_create(target.surface())),
      part(CRect(0, 0, target.width() / density, target.height() / density))
{
    cairo_scale(context, density, density);
}

CDrawContext::~CDrawContext()
{
    cairo_destroy(context);
}

void CDrawContext::clip(const Region& area)
{
    cairo_reset_clip(context);
    for (const CRect& each : area.areas())
        cairo_rectangle(context, each.left, each.top, each.getWidth(), each.getHeight());
    cairo_clip(context);
    part = area;
}

void CBitmap::draw(CDrawContext* target, const CRect& rectangle, const CPoint& offset, float opaque) const
{
    if (!picture || rectangle.isEmpty())
        return;
    cairo_t* context = target->cairo();
    const auto inTarget = [&](double place) { return std::round(place * target->density); };
    const auto inPicture = [&](double place) { return std::round(place * picture->density); };
    // Rounds to whole pixels, so that edges are sharp.
    const double left = inTarget(rectangle.left), top = inTarget(rectangle.top);
    const double enlarged = target->density / picture->density;

    cairo_save(context);
    cairo_identity_matrix(context);
    cairo_rectangle(context, left, top, inTarget(rectangle.right) - left, inTarget(rectangle.bottom) - top);
    cairo_clip(context);
    cairo_translate(context, left, top);
    cairo_scale(context, enlarged, enlarged);
    cairo_set_source_surface(context, picture->surface(), -inPicture(offset.x), -inPicture(offset.y));
    const bool isWhole = enlarged == std::floor(enlarged);
    cairo_pattern_set_filter(cairo_get_source(context), isWhole ? CAIRO_FILTER_NEAREST : CAIRO_FILTER_GOOD);
    cairo_paint_with_alpha(context, opaque);
    cairo_restore(context);
}
