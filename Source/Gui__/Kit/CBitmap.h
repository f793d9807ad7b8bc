#pragma once

#include "CBaseObject.h"
#include "Geometry.h"
#include "Picture.h"
#include "Region.h"

#include <cmath>

typedef struct _cairo cairo_t;

// The target of drawing: a picture, and the part of this picture that is being painted. Coordinates are
// pixels of the frame, whatever the picture's density.
class CDrawContext {
public:
    explicit CDrawContext(Picture& target);
    ~CDrawContext();
    CDrawContext(const CDrawContext&) = delete;
    CDrawContext& operator=(const CDrawContext&) = delete;

    void clip(const Region& area);
    bool touches(const CRect& area) const { return part.touches(area); }

    cairo_t* cairo() const { return context; }

    const double density;    // picture pixels per frame pixel

private:
    cairo_t* context;
    Region part;
};

// A picture that views show; several views can share a bitmap. An empty bitmap is 0 by 0 and draws nothing.
class CBitmap : public CBaseObject {
public:
    CBitmap() = default;
    explicit CBitmap(int number, double density = 1) : picture(Picture::builtIn(number, density)) {}

    void setPlatformBitmap(std::shared_ptr<const Picture> replacement) { picture = std::move(replacement); }
    const std::shared_ptr<const Picture>& getPlatformBitmap() const { return picture; }

    // Return the bitmap's size, in pixels of the frame.
    double getWidth() const { return picture ? std::floor(picture->width() / picture->density) : 0; }
    double getHeight() const { return picture ? std::floor(picture->height() / picture->density) : 0; }

    // Draws the part of the picture that begins at `offset` into the rectangle. `opaque` is the
    // opacity, 0 to 1.
    void draw(CDrawContext* context, const CRect& rectangle, const CPoint& offset = {},
              float opaque = 1) const;

private:
    std::shared_ptr<const Picture> picture;
};
