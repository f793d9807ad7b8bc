/*
 * Keeps the two values of a control and passes changes of the normal one on to its modulation
 * source. Values are stored in the control's own range, and positions are converted on the way in
 * and out. Calls to setvl, mswhl and rcall end in move, which also tracks the comparison with the
 * loaded value, the pause in blinking and the saved position. One lock guards this state; move
 * doesn't take it, so its caller must hold it.
 */
#include "CoreIfce.h"

#include <algorithm>
#include <mutex>

CoreIfce::CoreIfce(Settings newSettings) : settings(std::move(newSettings))
{
    for (Value& value : values)
        value.now = value.loaded = settings.value;
    values[0].movement = equal;
}

void CoreIfce::setiv(double newValue, bool valid, bool normal, bool respectHold)
{
    if (!std::isfinite(newValue) || (respectHold && settings.heldPosition))
        return;
    std::lock_guard hold(lock);
    value(normal) = {.now = newValue, .loaded = newValue, .movement = equal, .valid = valid};
    // Compares addresses because the normal value may also be selected as the one in use, with
    // `normal` false. The alternate value must not reach the source.
    if (&value(normal) == values)
        settings.source->setvl(newValue);
}

void CoreIfce::setiv(bool valid)
{
    std::lock_guard hold(lock);
    values[0].valid = valid;
}

void CoreIfce::frcvl(double position, bool normal)
{
    std::lock_guard hold(lock);
    value(normal).now = value(normal).loaded = valueAt(position);
}

void CoreIfce::setvl(double position, bool normal)
{
    std::lock_guard hold(lock);
    // Without a top, the upper limit is the position itself: 1.4 passes, and only negative
    // positions are raised to 0.
    move(value(normal), std::clamp(position, 0.0, settings.hasTop ? 1.0 : std::max(position, 0.0)));
}

void CoreIfce::mswhl(int notches)
{
    std::lock_guard hold(lock);
    // Squaring loses the sign, which copysign restores: -3 notches at a step of 1/128 move by
    // -9/128 = -0.07. Starting with a double keeps the square from overflowing an int.
    const double distance = std::copysign(double{1} * notches * notches * wheelStep, notches);
    const double before = positionOf(values[current]);
    // A position already above 1, such as 1.4, can go down but not further up.
    move(values[current], std::clamp(before + distance, 0.0, std::max(before, 1.0)));
}

void CoreIfce::move(Value& value, double position)
{
    if (!value.valid)
        return;
    const double before = value.now;
    value.now = valueAt(position);
    value.movement = value.now > value.loaded ? above : value.now < value.loaded ? below : equal;
    if (value.now != before && settings.blink) {
        steadyUntil = settings.blink->seconds() + 3;
        blinks = false;
    }
    if (&value != values)
        return;
    settings.source->setvl(value.now);
    if (current == 0)
        backup = positionOf(value);
}

double CoreIfce::getvl(bool normal, bool respectHold) const
{
    if (respectHold && settings.heldPosition)
        return *settings.heldPosition;
    std::lock_guard hold(lock);
    return positionOf(value(normal));
}

double CoreIfce::getiv(bool normal) const
{
    std::lock_guard hold(lock);
    return value(normal).now;
}

bool CoreIfce::isval(bool normal) const
{
    std::lock_guard hold(lock);
    return value(normal).valid;
}

bool CoreIfce::isalt() const
{
    std::lock_guard hold(lock);
    return current != 0;
}

CoreIfce::Movement CoreIfce::getml()
{
    std::lock_guard hold(lock);
    Value& value = values[current];
    if (!settings.blink || !value.valid)
        return none;
    // The alternate value stays steady, because mode_ cleared `blinks` and only the normal value
    // sets it again.
    if (current == 0 && settings.blink->seconds() > steadyUntil)
        blinks = true;
    return value.shown = blinks && !settings.blink->getvl() ? none : value.movement;
}

CoreIfce::Movement CoreIfce::getll() const
{
    std::lock_guard hold(lock);
    return values[current].shown;
}

void CoreIfce::mode_(bool alternate)
{
    std::lock_guard hold(lock);
    current = alternate;
    if (!alternate)
        return;
    const double middle = valueAt(0.5);
    // This leaves `valid` false, so the alternate value ignores moves until setiv loads a valid
    // number.
    values[1] = {.now = middle, .loaded = middle, .movement = equal};
    blinks = false;
}

void CoreIfce::bckup(bool respectHold)
{
    if (respectHold && settings.heldPosition)
        return;
    std::lock_guard hold(lock);
    // Saves the value in use, whereas rcall writes to the normal one, so an alternate position can
    // be carried over.
    backup = positionOf(values[current]);
}

void CoreIfce::rcall(bool respectHold)
{
    if (respectHold && settings.heldPosition)
        return;
    std::lock_guard hold(lock);
    move(values[0], backup);
}

void CoreIfce::setcp(short index)
{
    std::lock_guard hold(lock);
    displayedParameter = index;
}

short CoreIfce::getcp() const
{
    std::lock_guard hold(lock);
    return displayedParameter;
}

double CoreIfce::getnh(double position, int& lastX, int& lastY, int x, int y)
{
    // Screen y grows downwards, so dragging up raises the position: 10 pixels up add 0.12, and 10
    // to the right add 0.012.
    position += (double{1} * x - lastX) * 0.0012 + (double{1} * lastY - y) * 0.012;
    lastX = x;
    lastY = y;
    return CoreButl::max__(CoreButl::min__(position, 1.0), 0.0);
}

double CoreIfce::positionOf(const Value& value) const
{
    return (value.now - settings.minimum) / (settings.maximum - settings.minimum);
}

double CoreIfce::valueAt(double position) const
{
    return settings.minimum + (settings.maximum - settings.minimum) * position;
}
