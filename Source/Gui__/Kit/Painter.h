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
inline constexpr uint32_t edge = 0x7B828C;                            // the lit edge of a cap
inline constexpr uint32_t cut = 0x141619;                             // sunken parts, such as grooves
inline constexpr uint32_t label = 0xD5D9DE, mark = 0xA3A9B1;
inline constexpr uint32_t glass = 0x0F1512, text = 0xF0CE7E;
inline constexpr uint32_t bar = 0x4B4024, barText = 0xFFEFC2;
inline constexpr uint32_t amber = 0xF4A340;                    // lights that are on, ticks, knob rings
inline constexpr uint32_t green = 0x4FC38A, red = 0xFF6A55;    // level meters, overload light
inline constexpr uint32_t white = 0xFFFFFF, black = 0x000000;

}

// Paints the elements of a panel. Light comes from above: upper edges are bright, raised elements cast a
// short shadow, and sunken ones are bright at their lower edge. Coordinates are pixels of the frame.
class Painter {
public:
    explicit Painter(cairo_t* context);

    // Rounds a coordinate or a length to whole pixels of the picture, so that edges are sharp.
    double sharp(double place) const { return std::round(place * density) / density; }

    void box(const CRect& area, uint32_t colour, double alpha = 1, double radius = 0);
    void fadingBox(const CRect& area, uint32_t top, uint32_t bottom, double radius = 0);
    void disc(double x, double y, double radius, uint32_t colour, double alpha = 1);

    void panel(double width, double height);
    void glassPane(const CRect& cells);    // paints a display's frame and glass; `cells`: area of its text
    void groove(const CRect& area);

    static constexpr double knobRadius = 22, knobFrame = 56;    // a knob's image is knobFrame wide and high
    void knobShadow(double x, double y);
    // Paints a knob around (x, y) with a value from 0 to 1. Its ring is lit from the middle to the value.
    void knob(double x, double y, double value);

    static constexpr int faderWidth = 32, faderHeight = 28, faderShadow = 3;
    void faderHandle(const CRect& area);    // adds `faderShadow` pixels of shadow below the area

    static constexpr int meterWidth = 10, meterSteps = 24, meterStep = 7;    // meterStep: height of a step
    void meter(double x, double y, int litSteps);

    static constexpr double lightRadius = 9;    // radius of a light with its glow
    void light(double x, double y, uint32_t colour, double brightness);

    void button(const CRect& area, bool pressed);    // adds 2 pixels of shadow below the area

    // Write a line of Latin-1 text. The characters of `cells` are 6 by 12 pixels, those of `largeCells` 12 by
    // 24, bold and smooth. On pictures with a density above 1, `cells` draws printable characters with a font
    // instead of bitmaps.
    void cells(double x, double y, std::string_view text, uint32_t colour);
    void largeCells(double x, double y, std::string_view text, uint32_t colour);

    // Paint glyphs one below the other, as listed in Glyphs.h.
    void sheet();
    void highlightedSheet();
    void largeSheet();

private:
    void outline(const CRect& area, double radius);
    void glow(double x, double y, double inner, double outer, uint32_t colour, double alpha);

    cairo_t* context;
    const double density;    // picture pixels per frame pixel
};
