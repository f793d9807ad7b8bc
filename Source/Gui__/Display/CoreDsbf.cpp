#include "CoreDsbf.h"

#include <algorithm>
#include <mutex>
#include <string_view>

namespace {

// Gives each character the number of its glyph in the font's strip of pictures. All strips begin with the
// same characters, followed by the blocks that bars are made of. With `withSigns`, signs follow.
void fillGlyphs(CoreDsfn& font, bool withSigns)
{
    int glyph = 0;
    const auto add = [&](std::string_view codes) {
        for (const char code : codes)
            font.setrs(static_cast<uint8_t>(code), glyph++);
    };
    add(" ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz1234567890*+-:.<>;|^/\xa7()\"_'!#,`&?@%");
    add("\x19\x18\x17\x16\x15\x14");
    if (withSigns)
        add("\x06\x07\x08\x09\x0a\x0b\x0c\x0d\x0e\x0f\x10\x11\x12\x13");

    // No skin has glyphs for letters with accents, so such letters show without their accents.
    constexpr std::string_view plain = "AAAAAAACEEEEIIIIDNOOOOOxOUUUUYPsaaaaaaaceeeeiiiidnooooo/ouuuuypy";
    constexpr uint8_t firstAccent = 0xC0, micro = 0xB5;
    for (size_t i = 0; i < plain.size(); ++i)
        font.setrs(static_cast<uint8_t>(firstAccent + i), font.getrs(plain[i]));
    font.setrs(micro, font.getrs('u'));
}

}

CoreDsbf::CoreDsbf(CoreSptr<CoreBlnk> blink, int width, int height, int secondWidth, int secondHeight)
    : blink(std::move(blink)), width(width), height(height), secondWidth(secondWidth),
      secondHeight(secondHeight), fonts{CoreDsfn{1, 1}, CoreDsfn{1, 1}, CoreDsfn{2, 2}, CoreDsfn{1, 1}}
{
    fillGlyphs(fonts[0], true);
    fillGlyphs(fonts[1], false);
    fillGlyphs(fonts[2], true);

    cells.resize(static_cast<size_t>(width) * (height + secondHeight));
    published = cells;
}

// Writing

void CoreDsbf::write(const CoreAnsx& text, int x, int y, int font, bool blinks, bool wrap)
{
    const int dx = fonts[font].getdx();
    cursorX = (x + (x > 0 ? dx - 1 : 0)) / dx * dx;
    cursorY = y * fonts[font].getdy();
    print(text, font, blinks, wrap);
}

void CoreDsbf::clear(int font, int x, int y, int columns, int rows)
{
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            write(' ', x + column, y + row, font);
}

void CoreDsbf::setxy(int column, int row)
{
    cursorX = column;
    cursorY = row;
}

void CoreDsbf::writc(char character, int font, bool blinks, bool wrap)
{
    if (cursorX >= 0 && cursorX < width && cursorY >= 0 && cursorY < height + secondHeight)
        cells[cursorY * width + cursorX].setvl(character, font, blinks);
    cursorX += fonts[font].getdx();
    if (wrap && cursorX >= width)
        carrt(fonts[font].getdy());
}

void CoreDsbf::print(const CoreAnsx& text, int font, bool blinks, bool wrap)
{
    for (const char character : text.str())
        writc(character, font, blinks, wrap);
}

void CoreDsbf::prnln(const CoreAnsx& text, int font, bool blinks)
{
    print(text, font, blinks, true);
    carrt(fonts[font].getdy());
}

int CoreDsbf::carrt(int lines)
{
    cursorX = 0;
    cursorY += lines;
    if (cursorY >= height) {
        for (int line = 0; line < lines; ++line)
            scrll();
        cursorY -= lines;
    }
    return cursorY;
}

void CoreDsbf::scrll()
{
    const auto lastRow = cells.begin() + (height - 1) * width;
    std::copy(cells.begin() + width, lastRow + width, cells.begin());
    for (auto cell = lastRow; cell != lastRow + width; ++cell)
        *cell = {};
}

// Reading

const CoreDsch* CoreDsbf::find(const Cells& in, int font, int x, int y) const
{
    const int column = x * fonts[font].getdx();
    const int row = y * fonts[font].getdy();
    if (column < 0 || column >= width || row < 0 || row >= height + secondHeight)
        return nullptr;
    const CoreDsch& cell = in[row * width + column];
    return cell.getfn() == font ? &cell : nullptr;
}

double CoreDsbf::render(const Cells& in, int font, int x, int y) const
{
    const CoreDsch* cell = find(in, font, x, y);
    return cell ? fonts[font].getrw(static_cast<uint8_t>(cell->getvl(blink->getvl()))) : -1;
}

const CoreDsch* CoreDsbf::read_(int font, int x, int y) const
{
    return find(cells, font, x, y);
}

double CoreDsbf::readr(int font, int x, int y) const
{
    return render(cells, font, x, y);
}

void CoreDsbf::selct(int font, int x, int y, int& first, int& last) const
{
    first = last = -1;
    if (!read_(font, x, y))
        return;
    for (first = x; read_(font, first - 1, y);)
        --first;
    for (last = x; read_(font, last + 1, y);)
        ++last;
}

// The published screen

void CoreDsbf::publish()
{
    std::lock_guard hold(publishing);
    published = cells;
}

double CoreDsbf::shown(int font, int x, int y) const
{
    std::lock_guard hold(publishing);
    return render(published, font, x, y);
}

void CoreDsbf::layOut(CoreCnst::DISPLAYDATA& data) const
{
    int count = 0;
    for (int font = 0; font < fontCount; ++font) {
        auto& area = data.areas[font];
        area = {.rows = getdy(font) + getay(font), .columns = getdx(font), .first = count};
        count += area.rows * area.columns;
    }
    data.values.assign(count, 0);
}

void CoreDsbf::fill(CoreCnst::DISPLAYDATA& data) const
{
    const bool clockOn = blink->getvl();
    double* value = data.values.data();
    std::lock_guard hold(publishing);
    for (int font = 0; font < fontCount; ++font) {
        const CoreDsfn& glyphs = fonts[font];
        for (int row = 0; row < data.areas[font].rows; ++row) {
            const CoreDsch* cell = &published[row * glyphs.getdy() * width];
            for (int column = 0; column < data.areas[font].columns; ++column, cell += glyphs.getdx())
                *value++ =
                    cell->getfn() == font ? glyphs.getrw(static_cast<uint8_t>(cell->getvl(clockOn))) : -1;
        }
    }
}
