#include "CoreVcsy.h"

#include "CoreButl.h"

#include <algorithm>

CoreVcsy::CoreVcsy(CoreSptr<CorePool> pool, short count)
    : pool(std::move(pool)), slots(std::max<short>(count, 0))
{
    for (Slot& slot : slots)
        slot.samples = std::make_shared<CoreWave>(this->pool, 1, 1);    // room for a single value
}

long CoreVcsy::put__(short number, short channel, const double* left, const double* right, long count,
                     long syncOffset, double gain, bool forcePositive)
{
    if (!holds(number) || channel < -1 || channel > 1 || count <= 0)
        return 0;
    Slot& slot = slots[number];
    std::lock_guard hold(slot.lock);

    const bool grown = grow(slot, count);

    const bool hasSyncPoint = syncOffset > 0 && syncOffset < count;
    if (forcePositive && gain > 0 && hasSyncPoint && left[syncOffset] < 0)
        gain = -gain;

    const long length = slot.samples->getdm();
    if (channel < 0) {
        CoreButl::movp0(length, count, slot.samples->getwv(0), left, gain);
        CoreButl::movp0(length, count, slot.samples->getwv(1), right, gain);
        slot.ready = true;
        slot.change();
    } else {
        CoreButl::movp0(length, count, slot.samples->getwv(channel), left, gain);
        if (grown)
            slot.arrived[1 - channel] = false;
        slot.arrived[channel] = true;
        ++slot.changes[channel];
        slot.ready = slot.arrived[0] && slot.arrived[1];
    }
    slot.syncOffset = syncOffset;
    slot.lead = 0;
    return changes(number, channel);
}

std::optional<long> CoreVcsy::put__(short number, Writing& writing, long most)
{
    if (!holds(number)) {
        writing = {};
        return 0;
    }
    Slot& slot = slots[number];
    std::unique_lock hold(slot.lock, std::try_to_lock);
    if (!hold)
        return std::nullopt;

    const long length = slot.samples->getdm();
    const bool fits = slot.next && slot.next->getdm() == length && writing.count <= length;
    if (writing.done == 0)
        slot.writing = &writing;
    if (!fits || slot.writing != &writing) {    // `next` has no room, or belongs to another caller
        hold.unlock();
        const long now = put__(number, -1, writing.left, writing.right, writing.count, writing.syncOffset, 1,
                               writing.forcePositive);
        writing = {};
        return now;
    }

    const long at = writing.syncOffset, end = std::min(writing.count, writing.done + most);
    const bool turns = writing.forcePositive && at > 0 && at < writing.count && writing.left[at] < 0;
    for (const auto& [channel, from] : {std::pair<short, const double*>(0, writing.left), {1, writing.right}})
        CoreButl::movp0(end - writing.done, end - writing.done, slot.next->getwv(channel) + writing.done,
                        from + writing.done, turns ? -1 : 1);
    writing.done = end;
    if (end < writing.count)
        return std::nullopt;

    for (const short channel : {0, 1})
        std::fill(slot.next->getwv(channel) + end, slot.next->getwv(channel) + length, 0.0);
    slot.samples.swap(slot.next);
    slot.syncOffset = at;
    slot.lead = 0;
    slot.ready = true;
    slot.writing = nullptr;
    slot.change();
    writing = {};
    return changes(number);
}

long CoreVcsy::changes(short number, short channel) const
{
    if (!holds(number))
        return 0;
    const auto& [left, right] = slots[number].changes;
    return channel == 0 ? left.load() : channel == 1 ? right.load() : left + right;
}

void CoreVcsy::get__(short number, double* left, double* right, long count)
{
    if (!begin(number))
        return;
    const CoreWave& samples = *slots[number].samples;
    count = std::min(count, samples.getdm());
    CoreButl::movp0(count, left, samples.getwv(0));
    if (samples.getch() > 1)
        CoreButl::movp0(count, right, samples.getwv(1));
    end__(number);
}

void CoreVcsy::reserve(short number, long count)
{
    if (!holds(number) || count <= 0)
        return;
    Slot& slot = slots[number];
    std::lock_guard hold(slot.lock);
    if (grow(slot, count))
        slot.ready = slot.arrived[0] = slot.arrived[1] = false;
    if (!slot.next || slot.next->getdm() != slot.samples->getdm())
        slot.next = std::make_shared<CoreWave>(pool, slot.samples->getdm(), 2);
}

bool CoreVcsy::grow(Slot& slot, long count)
{
    if (slot.samples->getch() == 2 && slot.samples->getdm() >= count)
        return false;
    slot.samples = std::make_shared<CoreWave>(pool, count, 2);
    slot.change();
    return true;
}

void CoreVcsy::put__(short number, double value)
{
    if (!holds(number))
        return;
    Slot& slot = slots[number];
    std::lock_guard hold(slot.lock);
    if (slot.ready && *slot.samples->getwv(0) == value)
        return;
    *slot.samples->getwv(0) = value;
    slot.ready = true;
    ++slot.changes[0];
}

double CoreVcsy::get__(short number)
{
    if (!begin(number))
        return 0;
    const double value = *slots[number].samples->getwv(0);
    end__(number);
    return value;
}

bool CoreVcsy::begin(short number)
{
    if (!holds(number))
        return false;
    Slot& slot = slots[number];
    std::unique_lock hold(slot.lock);
    if (!slot.ready)
        return false;
    hold.release();    // stays locked until end__
    return true;
}

bool CoreVcsy::get__(short number, short channel, long position, long count, long size, double* to) const
{
    const Slot& slot = slots[number];
    const double* samples = slot.samples->getwv(channel);
    const long left = slot.samples->getdm() - position;
    if (!samples || left <= 0)
        return false;
    const long silence = std::clamp(slot.lead - position, 0L, size);
    const long copied = std::clamp(count - silence, 0L, left);
    CoreButl::movp0(silence, size, copied, to, samples + std::max(position - slot.lead, 0L));
    return true;
}

short CoreVcsy::setbk(short number, long blockLength)
{
    if (!offsetsCount || blockLength <= 0)
        return 0;
    Slot& slot = slots[number];
    const long block = slot.syncOffset / blockLength + 1;
    slot.lead = block * blockLength - slot.syncOffset;
    return static_cast<short>(block);
}

void CoreVcsy::clear(short number)
{
    if (!holds(number))
        return;
    Slot& slot = slots[number];
    std::lock_guard hold(slot.lock);
    slot.ready = false;
    std::fill_n(slot.arrived, 2, false);
    slot.samples->reset();
    slot.change();
}

void CoreVcsy::clear()
{
    for (short number = 0; number < getct(); ++number)
        clear(number);
}
