#include "Painter.h"

#include "Glyphs.h"

#include <algorithm>
#include <cairo/cairo.h>
#include <cmath>
#include <numbers>

using std::numbers::pi;

namespace {

double densityOf(cairo_t* context)
{
    double right = 1, down = 0;
    cairo_user_to_device_distance(context, &right, &down);
    return right;
}

void setColour(cairo_t* context, uint32_t colour, double alpha)
{
    cairo_set_source_rgba(context, (colour >> 16 & 255) / 255.0, (colour >> 8 & 255) / 255.0,
                          (colour & 255) / 255.0, alpha);
}

void addStop(cairo_pattern_t* gradient, double place, uint32_t colour, double alpha = 1)
{
    cairo_pattern_add_color_stop_rgba(gradient, place, (colour >> 16 & 255) / 255.0,
                                      (colour >> 8 & 255) / 255.0, (colour & 255) / 255.0, alpha);
}

void fillWith(cairo_t* context, cairo_pattern_t* gradient)
{
    cairo_set_source(context, gradient);
    cairo_fill(context);
    cairo_pattern_destroy(gradient);
}

bool isPrintable(unsigned char code)
{
    return (code >= ' ' && code <= '~') || code > 0xA0;
}

void drawCharacter(cairo_t* context, double x, double y, unsigned char code)
{
    constexpr double size = 9.9, baseline = 9.3;    // chosen to fit cells of 6 by 12 pixels
    const char utf8[] = {static_cast<char>(0xC0 | code >> 6), static_cast<char>(0x80 | (code & 0x3F)), 0};
    const char ascii[] = {static_cast<char>(code), 0};
    cairo_select_font_face(context, "DejaVu Sans Mono", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(context, size);
    cairo_move_to(context, x, y + baseline);
    cairo_show_text(context, code < 0x80 ? ascii : utf8);
}

}

Painter::Painter(cairo_t* context) : context(context), density(densityOf(context)) {}

// Shapes

void Painter::outline(const CRect& area, double radius)
{
    if (radius == 0) {
        cairo_rectangle(context, sharp(area.left), sharp(area.top), sharp(area.getWidth()),
                        sharp(area.getHeight()));
        return;
    }
    cairo_new_sub_path(context);
    cairo_arc(context, area.right - radius, area.top + radius, radius, -pi / 2, 0);
    cairo_arc(context, area.right - radius, area.bottom - radius, radius, 0, pi / 2);
    cairo_arc(context, area.left + radius, area.bottom - radius, radius, pi / 2, pi);
    cairo_arc(context, area.left + radius, area.top + radius, radius, pi, 1.5 * pi);
    cairo_close_path(context);
}

void Painter::box(const CRect& area, uint32_t colour, double alpha, double radius)
{
    outline(area, radius);
    setColour(context, colour, alpha);
    cairo_fill(context);
}

void Painter::fadingBox(const CRect& area, uint32_t top, uint32_t bottom, double radius)
{
    cairo_pattern_t* gradient = cairo_pattern_create_linear(0, area.top, 0, area.bottom);
    addStop(gradient, 0, top);
    addStop(gradient, 1, bottom);
    outline(area, radius);
    fillWith(context, gradient);
}

void Painter::disc(double x, double y, double radius, uint32_t colour, double alpha)
{
    cairo_new_sub_path(context);
    cairo_arc(context, x, y, radius, 0, 2 * pi);
    setColour(context, colour, alpha);
    cairo_fill(context);
}

void Painter::glow(double x, double y, double inner, double outer, uint32_t colour, double alpha)
{
    cairo_pattern_t* gradient = cairo_pattern_create_radial(x, y, inner, x, y, outer);
    addStop(gradient, 0, colour, alpha);
    addStop(gradient, 1, colour, 0);
    cairo_new_sub_path(context);
    cairo_arc(context, x, y, outer, 0, 2 * pi);
    fillWith(context, gradient);
}

// The panel and its elements

void Painter::panel(double width, double height)
{
    fadingBox({0, 0, width, height}, Colours::panelTop, Colours::panelBottom);
    box({0, 0, width, 1}, Colours::white, 0.16);
    box({0, height - 1, width, height}, Colours::black, 0.5);
}

void Painter::glassPane(const CRect& cells)
{
    auto around = [&](double inset, double down) {
        return CRect{cells.left - inset, cells.top - inset + down, cells.right + inset,
                     cells.bottom + inset + down};
    };
    box(around(12, 1), Colours::white, 0.12, 6);
    box(around(12, 0), 0x08090A, 1, 6);
    box(around(9, 0), Colours::glass, 1, 4);
}

void Painter::groove(const CRect& area)
{
    box({area.left, area.top + 1, area.right, area.bottom + 1}, Colours::white, 0.1, 2);
    box(area, Colours::cut, 1, 2);
}

void Painter::knobShadow(double x, double y)
{
    glow(x, y + 4, knobRadius * 0.75, knobRadius + 5, Colours::black, 0.5);
}

void Painter::knob(double x, double y, double value)
{
    constexpr double begin = 0.75 * pi, end = 2.25 * pi, middle = (begin + end) / 2;
    double angle = begin + (end - begin) * value;

    cairo_set_line_width(context, 3);
    cairo_set_line_cap(context, CAIRO_LINE_CAP_BUTT);
    auto ring = [&](double from, double to, uint32_t colour) {
        cairo_new_path(context);
        cairo_arc(context, x, y, knobRadius + 4.5, from, to);
        setColour(context, colour, 1);
        cairo_stroke(context);
    };
    ring(begin, end, Colours::cut);
    if (std::abs(value - 0.5) > 0.004)
        ring(std::min(angle, middle), std::max(angle, middle), Colours::amber);

    // Paints the cap's shadow, but only on the ring: the panel's picture has the shadow on the panel.
    cairo_save(context);
    cairo_set_operator(context, CAIRO_OPERATOR_ATOP);
    knobShadow(x, y);
    cairo_restore(context);

    auto cap = [&](double radius, uint32_t top, uint32_t bottom) {
        cairo_pattern_t* gradient = cairo_pattern_create_linear(0, y - knobRadius, 0, y + knobRadius);
        addStop(gradient, 0, top);
        addStop(gradient, 1, bottom);
        cairo_new_sub_path(context);
        cairo_arc(context, x, y, radius, 0, 2 * pi);
        fillWith(context, gradient);
    };
    cap(knobRadius, Colours::edge, 0x2D3035);
    cap(knobRadius - 1.5, Colours::capTop, Colours::capBottom);

    cairo_set_line_cap(context, CAIRO_LINE_CAP_ROUND);
    cairo_move_to(context, x + std::cos(angle) * knobRadius * 0.42, y + std::sin(angle) * knobRadius * 0.42);
    cairo_line_to(context, x + std::cos(angle) * (knobRadius - 4.5),
                  y + std::sin(angle) * (knobRadius - 4.5));
    setColour(context, Colours::white, 1);
    cairo_stroke(context);
}

void Painter::faderHandle(const CRect& area)
{
    box({area.left, area.top + faderShadow, area.right, area.bottom + faderShadow}, Colours::black, 0.45, 3);

    cairo_pattern_t* gradient = cairo_pattern_create_linear(0, area.top, 0, area.bottom);
    addStop(gradient, 0, Colours::edge);
    addStop(gradient, 0.12, Colours::capTop);
    addStop(gradient, 0.5, Colours::capBottom);
    addStop(gradient, 1, 0x34383E);
    outline(area, 3);
    fillWith(context, gradient);

    double middle = std::floor((area.top + area.bottom) / 2);
    box({area.left + 4, middle - 1, area.right - 4, middle + 1}, Colours::white);
}

void Painter::meter(double x, double y, int litSteps)
{
    for (int step = 0; step < meterSteps; ++step) {
        uint32_t colour = step < meterSteps - 6   ? Colours::green
                          : step < meterSteps - 1 ? Colours::amber
                                                  : Colours::red;
        const double top = y + (meterSteps - 1 - step) * meterStep;
        const double bottom = sharp(top + meterStep) - sharp(1);    // rounded so that all gaps are equal
        box({x, sharp(top), x + meterWidth, bottom}, colour, step < litSteps ? 1 : 0.14);
    }
}

void Painter::light(double x, double y, uint32_t colour, double brightness)
{
    disc(x, y, 5.5, Colours::cut);
    disc(x, y, 4, colour, 0.22 + 0.78 * brightness);
    if (brightness > 0)
        glow(x, y, 2, lightRadius, colour, 0.5 * brightness);
}

void Painter::button(const CRect& area, bool pressed)
{
    box({area.left, area.top + 2, area.right, area.bottom + 2}, Colours::black, 0.4, 4);
    double down = pressed ? 1 : 0;
    CRect cap{area.left, area.top + down, area.right, area.bottom + down};
    cairo_pattern_t* gradient = cairo_pattern_create_linear(0, cap.top, 0, cap.bottom);
    addStop(gradient, 0, pressed ? Colours::capTop : Colours::edge);
    addStop(gradient, 0.08, pressed ? Colours::capBottom : Colours::capTop);
    addStop(gradient, 1, pressed ? 0x3A3E45 : Colours::capBottom);
    outline(cap, 4);
    fillWith(context, gradient);
}

// Characters

void Painter::cells(double x, double y, std::string_view text, uint32_t colour)
{
    setColour(context, colour, 1);
    for (unsigned char code : text) {
        if (density > 1 && isPrintable(code))
            drawCharacter(context, x, y, code);
        else
            for (int row = 0; row < Glyphs::height; ++row)
                for (int column = 0; column < Glyphs::width; ++column)
                    if (Glyphs::lit(code, column, row))
                        cairo_rectangle(context, x + column, y + row, 1, 1);
        x += Glyphs::width;
    }
    cairo_fill(context);
}

// Draws the characters at twice their size. Lines between neighbouring pixels make diagonals smooth.
void Painter::largeCells(double x, double y, std::string_view text, uint32_t colour)
{
    cairo_set_line_width(context, 2.9);
    cairo_set_line_cap(context, CAIRO_LINE_CAP_ROUND);
    cairo_set_line_join(context, CAIRO_LINE_JOIN_ROUND);
    setColour(context, colour, 1);
    for (unsigned char code : text) {
        auto lit = [code](int column, int row) {
            return column >= 0 && row >= 0 && column < Glyphs::width && row < Glyphs::height &&
                   Glyphs::lit(code, column, row);
        };
        auto join = [&](int column, int row, int right, int down) {
            cairo_move_to(context, x + 2 * column + 1, y + 2 * row + 1);
            cairo_line_to(context, x + 2 * (column + right) + 1, y + 2 * (row + down) + 1);
        };
        for (int row = 0; row < Glyphs::height; ++row)
            for (int column = 0; column < Glyphs::width; ++column) {
                if (!lit(column, row))
                    continue;
                join(column, row, 0, 0);
                bool beside = lit(column + 1, row), below = lit(column, row + 1),
                     before = lit(column - 1, row);
                if (beside)
                    join(column, row, 1, 0);
                if (below)
                    join(column, row, 0, 1);
                if (!beside && !below && lit(column + 1, row + 1))
                    join(column, row, 1, 1);
                if (!before && !below && lit(column - 1, row + 1))
                    join(column, row, -1, 1);
            }
        x += 2 * Glyphs::width;
    }
    cairo_stroke(context);
}

void Painter::sheet()
{
    for (size_t i = 0; i < Glyphs::sheet.size(); ++i)
        cells(0, i * Glyphs::height, Glyphs::sheet.substr(i, 1), Colours::text);
}

void Painter::highlightedSheet()
{
    box(CRect(0, 0, Glyphs::width, Glyphs::highlightedSheet.size() * Glyphs::height), Colours::bar);
    for (size_t i = 0; i < Glyphs::highlightedSheet.size(); ++i)
        cells(0, i * Glyphs::height, Glyphs::highlightedSheet.substr(i, 1), Colours::barText);
}

void Painter::largeSheet()
{
    for (size_t i = 0; i < Glyphs::sheet.size(); ++i)
        largeCells(0, i * 2 * Glyphs::height, Glyphs::sheet.substr(i, 1), Colours::text);
}
