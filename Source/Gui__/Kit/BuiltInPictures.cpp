#include "CBitmap.h"
#include "Glyphs.h"
#include "Painter.h"

namespace {

// Paints the panel for a skin without a layout: all elements are at the editor's default places.
void paintPanel(Painter& painter)
{
    constexpr CRect display{194, 53, 542, 221}, strip{595, 41, 889, 77};

    painter.panel(900, 300);
    painter.glassPane(display);
    painter.box({strip.left - 3, strip.top - 2, strip.right + 3, strip.bottom + 1}, Colours::glass, 1, 2);
    for (int i = 0; i < 8; ++i)
        painter.groove({606.0 + 38 * i, 80, 610.0 + 38 * i, 276});
    for (double left : {61, 119})    // the gain sliders
        painter.groove({left, 142, left + 4, 276});
}

void paintPadHandle(Painter& painter)
{
    painter.disc(10, 11, 8.5, Colours::black, 0.45);
    painter.disc(10, 9, 8.5, Colours::edge);
    painter.disc(10, 9.5, 7.5, Colours::capBottom);
    painter.disc(10, 9.5, 3, Colours::white);
}

struct BuiltIn {
    int number, width, height;
    void (*paint)(Painter&);
};

constexpr int sheetHeight = static_cast<int>(Glyphs::sheet.size()) * Glyphs::height;
constexpr int highlightedHeight = static_cast<int>(Glyphs::highlightedSheet.size()) * Glyphs::height;

constexpr BuiltIn all[] = {
    {98, 18, 18, [](Painter& painter) { painter.light(9, 9, Colours::amber, 1); }},
    {100, 900, 300, paintPanel},
    {104, 17, 36,
     [](Painter& painter) {
         painter.faderHandle({0, 0, 17, 36 - Painter::faderShadow});
     }},
    {200, Glyphs::width, sheetHeight, [](Painter& painter) { painter.sheet(); }},
    {201, Glyphs::width, highlightedHeight, [](Painter& painter) { painter.highlightedSheet(); }},
    {202, 2 * Glyphs::width, 2 * sheetHeight, [](Painter& painter) { painter.largeSheet(); }},
    {203, 20, 20, paintPadHandle},
};

}

std::shared_ptr<const Picture> Picture::builtIn(int number, double density)
{
    for (const BuiltIn& each : all)
        if (each.number == number) {
            auto picture = std::make_shared<Picture>(each.width, each.height, density);
            CDrawContext context(*picture);
            Painter painter(context.cairo());
            each.paint(painter);
            return picture;
        }
    return nullptr;
}
