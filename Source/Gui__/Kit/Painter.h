#pragma once

#include "Geometry.h"

#include <cmath>
#include <cstdint>
#include <string_view>

typedef struct _cairo cairo_t;

// The panel's colours, 0xRRGGBB.
namespace Colours {

inline constexpr uint32_t panelTop = 0x34373D, panelBottom = 0x292B30;
inline constexpr uint32_t capTop = 0x5B616A, capBottom = 0x454A52;    // knobs, faders, buttons
inline constexpr uint32_t edge = 0x7B828C;                            // where a cap meets the light
inline constexpr uint32_t cut = 0x141619;                             // slots, rings, dark meters
inline constexpr uint32_t label = 0xD5D9DE, mark = 0xA3A9B1;
inline constexpr uint32_t glass = 0x0F1512, text = 0xF0CE7E;
inline constexpr uint32_t bar = 0x4B4024, barText = 0xFFEFC2;
inline constexpr uint32_t amber = 0xF4A340;                    // set or on
inline constexpr uint32_t green = 0x4FC38A, red = 0xFF6A55;    // levels alone
inline constexpr uint32_t white = 0xFFFFFF, black = 0x000000;

}

// Paints what panels are made of. One light from above: edges that face it are bright, what stands out throws
// a short soft shadow, what is cut in is dark at its upper edge.
class Painter {
public:
    explicit Painter(cairo_t* context);

    // The nearest place, or length, that ends between two pixels of the picture: there edges are sharp.
    double sharp(double place) const { return std::round(place * density) / density; }

    void box(const CRect& area, uint32_t colour, double alpha = 1, double radius = 0);
    void fadingBox(const CRect& area, uint32_t top, uint32_t bottom, double radius = 0);
    void disc(double x, double y, double radius, uint32_t colour, double alpha = 1);

    void panel(double width, double height);
    void glassPane(const CRect& cells);    // the frame and glass around the cells of a character display
    void slot(const CRect& area);

    static constexpr double knobRadius = 22, knobFrame = 56;
    void knobShadow(double x, double y);
    // The ring lights from the middle, the default, to the value: at rest it is dark.
    void knob(double x, double y, double value);

    static constexpr int faderWidth = 32, faderHeight = 28, faderShadow = 3;
    void faderHandle(const CRect& area);    // with its shadow below it

    static constexpr int meterWidth = 10, meterSteps = 24, meterStep = 7;
    void meter(double x, double y, int litSteps);

    static constexpr double lightRadius = 9;    // with its glow
    void light(double x, double y, uint32_t colour, double brightness);

    void button(const CRect& area, bool pressed);    // with 2 pixels of shadow below it

    // Cells of 6 by 12 in hard pixels, or of 12 by 24, bold and smooth. Latin-1. Where the screen is dense,
    // the letters of the small ones are a typeface's.
    void cells(double x, double y, std::string_view text, uint32_t colour);
    void largeCells(double x, double y, std::string_view text, uint32_t colour);

    // All glyphs of the character display from top to bottom: highlighted ones have a ground of their own.
    void sheet();
    void highlightedSheet();
    void largeSheet();

private:
    void outline(const CRect& area, double radius);
    void glow(double x, double y, double inner, double outer, uint32_t colour, double alpha);

    cairo_t* context;
    const double density;    // of the picture
};
