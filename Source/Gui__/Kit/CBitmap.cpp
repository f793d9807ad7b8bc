#include "CBitmap.h"

#include <cairo/cairo.h>
#include <cmath>

CDrawContext::CDrawContext(Picture& target)
    : context(cairo_create(target.surface())), part(CRect(0, 0, target.width(), target.height()))
{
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
    double left = std::round(rectangle.left), top = std::round(rectangle.top);    // pixels stay sharp

    cairo_save(context);
    cairo_rectangle(context, left, top, std::round(rectangle.getWidth()), std::round(rectangle.getHeight()));
    cairo_clip(context);
    cairo_set_source_surface(context, picture->surface(), left - std::round(offset.x),
                             top - std::round(offset.y));
    cairo_pattern_set_filter(cairo_get_source(context), CAIRO_FILTER_NEAREST);
    cairo_paint_with_alpha(context, opaque);
    cairo_restore(context);
}
