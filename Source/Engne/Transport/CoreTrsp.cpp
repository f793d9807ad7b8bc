#include "CoreTrsp.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace {

constexpr int acknowledgement = 1313;

}

CoreTrsp::CoreTrsp(CoreSptr<CorePool> pool, int fieldLimit) : pool(std::move(pool)), fieldLimit(fieldLimit) {}

bool CoreTrsp::addty(short type)
{
    fields.emplace_back(pool, type, fieldLimit);
    return true;
}

void CoreTrsp::retyp(int field, short type)
{
    fields[field].retyp(type);
}

void CoreTrsp::resze(int field, int count)
{
    fields[field].resze(count);
}

void CoreTrsp::writeInteger(int field, std::int64_t value)
{
    setvl(field, &value, 1);
}

void CoreTrsp::setvl(int field, double value)
{
    setvl(field, &value, 1);
}

void CoreTrsp::setvl(int field, const CoreAnsx& value)
{
    setvl(field, value.c_str(), value.Length() + 1);
}

void CoreTrsp::setvl(int field, const void* source, int count)
{
    if (count > 0)
        fields[field].resze(count);
    fields[field].write(source);
}

std::int64_t CoreTrsp::readInteger(int field) const
{
    std::int64_t value = 0;
    const int count = getvl(field, &value, sizeof value);
    const int missingBits = 8 * (int{sizeof value} - count);
    return value << missingBits >> missingBits;    // extends the sign
}

void CoreTrsp::getvl(int field, double& value) const
{
    if (length(field) == 0)
        return;
    value = 0;
    getvl(field, &value, sizeof value);
}

void CoreTrsp::getvl(int field, CoreAnsx& value) const
{
    const char* characters = getrf(field);
    value = CoreAnsx(characters, static_cast<long>(strnlen(characters, length(field))));
}

int CoreTrsp::getvl(int field, void* buffer, int capacity) const
{
    const int count = std::min(length(field), capacity);
    std::copy_n(getrf(field), count, static_cast<char*>(buffer));
    return count;
}

int CoreTrsp::getsz() const
{
    return std::accumulate(fields.begin(), fields.end(), 0, [](int sum, const CoreTrsl& field) {
        return sum + int{sizeof(int)} + field.size();
    });
}

void CoreTrsp::send_(CoreSckt& socket) const
{
    for (const auto& field : fields)
        field.send_(socket);
}

bool CoreTrsp::sendf(CoreSckt& socket) const
{
    send_(socket);
    return socket.lflsh();
}

bool CoreTrsp::recve(CoreSckt& socket)
{
    if (socket.awaits() && std::ranges::all_of(fields, [&](auto& field) { return field.recve(socket); }))
        return true;
    std::ranges::for_each(fields, &CoreTrsl::clear);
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
