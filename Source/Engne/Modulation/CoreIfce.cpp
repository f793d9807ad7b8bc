#include "CoreIfce.h"

#include <algorithm>
#include <mutex>

CoreIfce::CoreIfce(Settings newSettings) : settings(std::move(newSettings))
{
    for (Bank& bank : banks)
        bank.value = bank.reference = settings.value;
    banks[0].movement = equal;
}

void CoreIfce::setiv(double value, bool valid, bool normal, bool respectHold)
{
    if (!std::isfinite(value) || (respectHold && settings.heldPosition))
        return;
    std::lock_guard hold(lock);
    bank(normal) = {.value = value, .reference = value, .movement = equal, .valid = valid};
    if (&bank(normal) == banks)
        settings.source->setvl(value);
}

void CoreIfce::setiv(bool valid)
{
    std::lock_guard hold(lock);
    banks[0].valid = valid;
}

void CoreIfce::frcvl(double position, bool normal)
{
    std::lock_guard hold(lock);
    bank(normal).value = bank(normal).reference = valueAt(position);
}

void CoreIfce::setvl(double position, bool normal)
{
    std::lock_guard hold(lock);
    move(bank(normal), std::clamp(position, 0.0, settings.hasTop ? 1.0 : std::max(position, 0.0)));
}

void CoreIfce::mswhl(int notches)
{
    std::lock_guard hold(lock);
    const double distance = std::copysign(double{1} * notches * notches * wheelStep, notches);
    const double before = positionOf(banks[current]);
    move(banks[current], std::clamp(before + distance, 0.0, std::max(before, 1.0)));
}

void CoreIfce::move(Bank& bank, double position)
{
    if (!bank.valid)
        return;
    const double before = bank.value;
    bank.value = valueAt(position);
    bank.movement = bank.value > bank.reference ? above : bank.value < bank.reference ? below : equal;
    if (bank.value != before && settings.blink) {
        steadyUntil = settings.blink->seconds() + 3;
        blinks = false;
    }
    if (&bank != banks)
        return;
    settings.source->setvl(bank.value);
    if (current == 0)
        backup = positionOf(bank);
}

double CoreIfce::getvl(bool normal, bool respectHold) const
{
    if (respectHold && settings.heldPosition)
        return *settings.heldPosition;
    std::lock_guard hold(lock);
    return positionOf(bank(normal));
}

double CoreIfce::getiv(bool normal) const
{
    std::lock_guard hold(lock);
    return bank(normal).value;
}

bool CoreIfce::isval(bool normal) const
{
    std::lock_guard hold(lock);
    return bank(normal).valid;
}

bool CoreIfce::isalt() const
{
    std::lock_guard hold(lock);
    return current != 0;
}

CoreIfce::Movement CoreIfce::getml()
{
    std::lock_guard hold(lock);
    Bank& bank = banks[current];
    if (!settings.blink || !bank.valid)
        return none;
    if (current == 0 && settings.blink->seconds() > steadyUntil)
        blinks = true;
    return bank.shown = blinks && !settings.blink->getvl() ? none : bank.movement;
}

CoreIfce::Movement CoreIfce::getll() const
{
    std::lock_guard hold(lock);
    return banks[current].shown;
}

void CoreIfce::mode_(bool alternate)
{
    std::lock_guard hold(lock);
    current = alternate;
    if (!alternate)
        return;
    const double middle = valueAt(0.5);
    banks[1] = {.value = middle, .reference = middle, .movement = equal};
    blinks = false;
}

void CoreIfce::bckup(bool respectHold)
{
    if (respectHold && settings.heldPosition)
        return;
    std::lock_guard hold(lock);
    backup = positionOf(banks[current]);
}

void CoreIfce::rcall(bool respectHold)
{
    if (respectHold && settings.heldPosition)
        return;
    std::lock_guard hold(lock);
    move(banks[0], backup);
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
    position += (double{1} * x - lastX) * 0.0012 + (double{1} * lastY - y) * 0.012;
    lastX = x;
    lastY = y;
    return CoreButl::max__(CoreButl::min__(position, 1.0), 0.0);
}

double CoreIfce::positionOf(const Bank& bank) const
{
    return (bank.value - settings.minimum) / (settings.maximum - settings.minimum);
}

double CoreIfce::valueAt(double position) const
{
    return settings.minimum + (settings.maximum - settings.minimum) * position;
}
