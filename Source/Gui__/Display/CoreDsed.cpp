#include "CoreDsed.h"

#include "CoreButl.h"

#include <algorithm>

namespace {

// Returns the character that a typed code stands for. Some characters have the same code as a special key,
// such as "%" and Left. To tell them apart, the editor adds 96 to the codes of these characters.
char characterOf(char key)
{
    constexpr int distance = 96, firstFree = 128, endOfFree = 160;
    const int code = static_cast<uint8_t>(key);
    return code >= firstFree && code < endOfFree ? static_cast<char>(code - distance) : key;
}

}

// The text that the user edits. The field shows only the beginning of the text, but keeps the rest.
struct CoreDsed::Line {
    Line(const CoreAnsx& value, size_t width) : text(value.str()), width(width) { fill(); }

    int end() const
    {
        const size_t last = text.find_last_not_of(' ', width - 1);
        return last == std::string::npos ? 0 : static_cast<int>(last);
    }
    void erase(size_t at)
    {
        text.erase(at, 1);
        fill();
    }
    bool insert(size_t at, char character)    // returns false if the line is full
    {
        if (text.size() == width) {
            if (text.back() != ' ')
                return false;
            text.pop_back();
        }
        text.insert(at, 1, character);
        return true;
    }
    void fill() { text.resize(std::max(text.size(), width), ' '); }

    std::string text;
    const size_t width;
};

void CoreDsed::init_(CoreSptr<CoreDsbf> newBuffer)
{
    buffer = std::move(newBuffer);
    armed = false;
    cursor = 0;
}

void CoreDsed::defne(int newFont, int newCursorFont, int newColumn, int newRow, int newWidth, bool newWhole,
                     Kind newKind)
{
    font = newFont;
    cursorFont = newCursorFont;
    column = newColumn;
    row = newRow;
    width = newWidth;
    whole = newWhole;
    kind = newKind;
    hidden = false;
    setrg(column, row, width, 1);
}

void CoreDsed::setrg(int left, int top, int newWidth, int newHeight)
{
    clickLeft = left;
    clickTop = top;
    clickWidth = newWidth;
    clickHeight = newHeight;
}

// The value

void CoreDsed::set(const CoreAnsx& text)
{
    if (armed)
        return;
    value = text;
    valdt();
    committed = value;
}

void CoreDsed::setvs(const CoreAnsx& text)
{
    set(text);
}

void CoreDsed::setvi(int number)
{
    set(number);
}

void CoreDsed::setvd(double number)
{
    set(number);
}

bool CoreDsed::valdt()
{
    if (kind == integer)
        value = CoreButl::disps(value.Trim().ToInt());
    if (kind == decimal)
        value = CoreButl::disps(value.Trim().ToDouble());
    return true;
}

bool CoreDsed::ischg()
{
    if (armed || value == committed)
        return false;
    committed = value;
    return true;
}

// Editing

void CoreDsed::setar(bool on)
{
    armed = on;
    if (!on) {
        finish();
        return;
    }
    if (whole)
        value = {};
    edited = inserting = false;
}

void CoreDsed::finish()
{
    if (edited)
        valdt();
    else
        value = committed;
}

void CoreDsed::updte(const CoreAnsx& keys)
{
    if (keys.Length() == 0 || width < 1)
        return;
    Line line(value, width);
    for (const char key : keys.str()) {
        take(line, key);
        if (cursor >= width) {
            armed = false;
            break;
        }
    }
    value = line.text;
    if (!armed)
        finish();
}

void CoreDsed::take(Line& line, char key)
{
    switch (key) {
    case enter:
        armed = false;
        return;
    case end:
        cursor = line.end();
        return;
    case home:
        cursor = 0;
        return;
    case left:
        cursor = std::max(cursor - 1, 0);
        return;
    case right:
        ++cursor;
        return;
    case insert:
        if (kind != integer)
            inserting = !inserting;
        return;
    case backspace:
        cursor = std::max(cursor - 1, 0);
        [[fallthrough]];
    case erase:
        line.erase(cursor);
        edited = true;
        return;
    default:
        break;
    }

    key = characterOf(key);
    const bool digit = key >= '0' && key <= '9';
    if (kind == integer && !digit && key != '.')
        return;
    edited = true;
    if (kind == decimal) {
        if (key == 'n' || key == 'N')
            key = '-';
        else if (key == ' ' || key == ',')
            key = '.';
        else if (!digit && key != '+' && key != '-' && key != '.')
            return;
    }
    if (inserting) {
        if (!line.insert(cursor, key))
            return;
    } else {
        line.text[cursor] = kind == text && key == '_' ? '-' : key;
    }
    ++cursor;
}

// Drawing and clicks

void CoreDsed::draw_()
{
    if (value == "0" || hidden)
        return;
    const char filler = armed ? '.' : ' ';
    std::string line = value.str();
    if (armed)
        std::ranges::replace(line, ' ', filler);
    line.resize(std::max(width, 0), filler);
    buffer->write(line, column, row, font);
    if (armed && cursor < width)
        buffer->write(line[cursor], column + cursor, row, cursorFont, inserting, true);
}

bool CoreDsed::ishre(int atColumn, int atRow)
{
    if (hidden || atColumn < clickLeft || atColumn >= clickLeft + clickWidth || atRow < clickTop ||
        atRow >= clickTop + clickHeight)
        return false;
    cursor = atColumn - clickLeft;
    if (whole || cursor >= width)
        cursor = 0;
    return true;
}
