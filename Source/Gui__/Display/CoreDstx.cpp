#include "CoreDstx.h"

#include "CoreButl.h"
#include "CoreIfce.h"
#include "DisplayTexts.h"
#include "Levels.h"
#include "PanelRecords.h"

#include <algorithm>
#include <cmath>

namespace {

// Converts a position, 0 to 1, to the value of a control, −1 to 1.
double controlOf(double position)
{
    return std::clamp(CoreButl::flush(2 * position - 1), -1.0, 1.0);
}

}

void CoreDstx::init_(CoreSptr<CoreDsbf> newBuffer, CoreSptr<CoreVdsp> newEngine, CorePpwr* newInstance)
{
    buffer = std::move(newBuffer);
    engine = std::move(newEngine);
    instance = newInstance;
    entries.clear();
    first.control = -1;
    bound = armed = false;
    pointerX = pointerY = 0;
}

void CoreDstx::defne(int newFont, int newColumn, int newRow, int newWidth, const CoreAnsx& newLabel,
                     bool newWholeNumbers, int newDecimals)
{
    font = newFont;
    column = newColumn;
    row = newRow;
    width = newWidth;
    label = newLabel;
    wholeNumbers = newWholeNumbers;
    decimals = newDecimals;
    rangeMode = dual = changed = false;
    first.position = second.position = reported = 0;
}

// Values

// Returns a value's position in its range: 0 at `low`, 1 at `high`, and beyond these for values outside the
// range. Returns 0 if the range is empty.
double CoreDstx::shareOf(double value, double low, double high)
{
    const double share = (value - low) / (high - low);
    return std::isfinite(share) ? share : 0;
}

void CoreDstx::addel(const CoreAnsx& text)
{
    if (entries.empty())
        setel(0);
    entries.push_back(text);
}

void CoreDstx::setel(int index)
{
    const bool list = !rangeMode && !entries.empty();
    value = first.position = list ? (index + 0.5) / static_cast<double>(entries.size()) : 0;
    if (bound)
        first.push(*engine);
}

void CoreDstx::setel(std::span<const CoreAnsx> texts, int index)
{
    rangeMode = false;
    entries.insert(entries.end(), texts.begin(), texts.end());
    setel(index);
}

void CoreDstx::setel(std::span<const CoreAnsx> texts, double newLow, double newHigh, bool showsList,
                     int index, double newValue)
{
    dual = true;
    dualShowsRange = !showsList;
    setel(texts, index);
    low = newLow;
    high = newHigh;
    second.position = shareOf(newValue, low, high);
    if (dualShowsRange) {
        rangeMode = true;
        value = newValue;
    }
}

void CoreDstx::setrg(double newLow, double newHigh, double newValue)
{
    low = newLow;
    high = newHigh;
    setrg(newValue);
}

void CoreDstx::setrg(double newValue)
{
    rangeMode = true;
    value = newValue;
    (dual ? second : first).position = shareOf(value, low, high);
    if (bound && !dual)
        first.push(*engine);
}

int CoreDstx::getel() const
{
    if (rangeMode || entries.empty())
        return 0;
    const int last = static_cast<int>(entries.size()) - 1;
    return std::clamp(CoreButl::toint(std::floor(value * (last + 1))), 0, last);
}

CoreAnsx CoreDstx::getel(int index) const
{
    return index >= 0 && index < std::ssize(entries) ? entries[index] : CoreAnsx();
}

bool CoreDstx::ischg()
{
    const bool answer = changed || value != reported;
    setun();
    return answer;
}

void CoreDstx::setun()
{
    changed = false;
    reported = value;
}

// Controls and pointer

void CoreDstx::Follower::push(CoreVdsp& engine)
{
    if (control < 0)
        return;
    sent = controlOf(position);
    engine.setbd(Property::validInUse, sent, At(control));
}

// Updates `position` only if the control's value has changed since it was last sent or read. Otherwise keeps
// the exact `position`.
bool CoreDstx::Follower::follow(CoreVdsp& engine)
{
    const double reading = engine.getbd(Property::storedInUse, At(control));
    if (std::abs(reading - sent) < 1e-6)
        return false;
    sent = reading;
    return std::exchange(position, toUnipolar(reading)) != position;
}

void CoreDstx::setmx(int control, bool push)
{
    first.control = control;
    bound = control >= 0;
    if (bound && push)
        first.push(*engine);
}

void CoreDstx::setam(int control, bool alternate)
{
    second.control = control;
    if (!dual) {
        engine->setbb(Property::switchBank, alternate, At(control));
        return;
    }
    second.push(*engine);
    if (rangeMode && first.control >= 0)
        first.follow(*engine);
}

void CoreDstx::setar(bool on)
{
    armed = on;
    if (const auto pointer = pointerOf(instance); on && pointer) {
        pointerX = pointer->x;
        pointerY = pointer->y;
    }
}

bool CoreDstx::drag()
{
    const auto pointer = pointerOf(instance);
    if (!pointer || (pointer->x == pointerX && pointer->y == pointerY))
        return false;
    const double before = first.position;
    first.position = CoreIfce::getnh(before, pointerX, pointerY, pointer->x, pointer->y);
    first.push(*engine);
    return first.position != before;
}

void CoreDstx::updte()
{
    if (!bound)
        return;
    const bool secondMoved = dual && second.follow(*engine);
    const bool firstMoved = armed && !dual ? drag() : first.follow(*engine);
    if (!firstMoved && !secondMoved)
        return;

    changed = true;
    if (dual)
        rangeMode = dualShowsRange = !firstMoved;
    if (!rangeMode)
        value = first.position;
    else if (low != high)
        value = low + (high - low) * (dual ? second : first).position;
}

// Drawing and clicks

CoreAnsx CoreDstx::valueText() const
{
    if (!rangeMode)
        return entries.empty() ? CoreAnsx(' ') : entries[getel()];
    if (value == 0 || std::isnan(value))
        return "0 ";
    if (decimals >= 0)
        return CoreAnsx::_FloatToStrF(value, 0, 0, decimals);
    return wholeNumbers ? CoreAnsx::_FloatToStrF(std::ceil(value), 0, 0, 0)
                        : CoreAnsx::_FloatToStrF(value, 0, 0, 5);
}

void CoreDstx::draw_(int withFont)
{
    const CoreAnsx text = valueText();
    if (text == "0")
        return;
    const CoreAnsx line =
        (rangeMode ? shortNumber(text.Trim(), width) : CoreButl::sbstr(text.Trim(), 0, width)) + label;
    buffer->write(CoreButl::rpad_(line, width + label.Length(), ' '), column, row,
                  withFont < 0 ? font : withFont);
}

bool CoreDstx::ishre(int atColumn, int atRow) const
{
    return atRow == row && atColumn >= column && atColumn <= column + width;
}
