#include "CoreTrsp.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace {

constexpr int acknowledgement = 1313;

}

CoreTrsp::CoreTrsp(CoreSptr<CorePool> pool, int slotLimit) : pool(std::move(pool)), slotLimit(slotLimit) {}

bool CoreTrsp::addty(short type)
{
    slots.emplace_back(pool, type, slotLimit);
    return true;
}

void CoreTrsp::retyp(int slot, short type)
{
    slots[slot].retyp(type);
}

void CoreTrsp::resze(int slot, int count)
{
    slots[slot].resze(count);
}

void CoreTrsp::writeInteger(int slot, std::int64_t value)
{
    setvl(slot, &value, 1);
}

void CoreTrsp::setvl(int slot, double value)
{
    setvl(slot, &value, 1);
}

void CoreTrsp::setvl(int slot, const CoreAnsx& value)
{
    setvl(slot, value.c_str(), value.Length() + 1);
}

void CoreTrsp::setvl(int slot, const void* source, int count)
{
    if (count > 0)
        slots[slot].resze(count);
    slots[slot].write(source);
}

std::int64_t CoreTrsp::readInteger(int slot) const
{
    std::int64_t value = 0;
    const int count = getvl(slot, &value, sizeof value);
    const int missingBits = 8 * (int{sizeof value} - count);
    return value << missingBits >> missingBits;    // extends the sign
}

void CoreTrsp::getvl(int slot, double& value) const
{
    if (length(slot) == 0)
        return;
    value = 0;
    getvl(slot, &value, sizeof value);
}

void CoreTrsp::getvl(int slot, CoreAnsx& value) const
{
    const char* characters = getrf(slot);
    value = CoreAnsx(characters, static_cast<long>(strnlen(characters, length(slot))));
}

int CoreTrsp::getvl(int slot, void* buffer, int capacity) const
{
    const int count = std::min(length(slot), capacity);
    std::copy_n(getrf(slot), count, static_cast<char*>(buffer));
    return count;
}

int CoreTrsp::getsz() const
{
    return std::accumulate(slots.begin(), slots.end(), 0, [](int sum, const CoreTrsl& slot) {
        return sum + int{sizeof(int)} + slot.size();
    });
}

void CoreTrsp::send_(CoreSckt& socket) const
{
    for (const auto& slot : slots)
        slot.send_(socket);
}

bool CoreTrsp::sendf(CoreSckt& socket) const
{
    send_(socket);
    return socket.lflsh();
}

bool CoreTrsp::recve(CoreSckt& socket)
{
    if (socket.awaits() && std::ranges::all_of(slots, [&](auto& slot) { return slot.recve(socket); }))
        return true;
    std::ranges::for_each(slots, &CoreTrsl::clear);
    return false;
}

bool CoreTrsp::setak(CoreSckt& socket)
{
    setvl(0, acknowledgement);
    return sendf(socket);
}

void CoreTrsp::getak(CoreSckt& socket, const CoreAnsx& error)
{
    socket.lflsh();
    int answer = 0;
    if (recve(socket))
        getvl(0, answer);
    else
        socket.close();    // otherwise a late answer would be taken for the answer to the next request
    if (answer != acknowledgement)
        throw error;
}
