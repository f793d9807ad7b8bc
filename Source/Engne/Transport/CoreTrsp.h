#pragma once

#include "CoreAnsx.h"
#include "CoreSckt.h"
#include "CoreTrsl.h"

#include <concepts>
#include <cstdint>
#include <vector>

// A typed message: slots in order. Both peers build the same one, because only lengths and bytes travel; it
// is made once and used for every exchange. One thread uses it at a time.
class CoreTrsp {
public:
    // What a slot's elements are. A text is one element a character, longs have 64 bits.
    enum Type : short { doubles, floats, ints, bools = 4, bytes, shorts, text, longs };
    static constexpr int usualLimit = 1024 * 1024;

    // No slot grows beyond the limit, in bytes: a peer that announces more is cut off, a writer throws.
    explicit CoreTrsp(CoreSptr<CorePool> pool, int slotLimit = usualLimit);

    bool addty(short type);    // appends a slot of one element
    void retyp(int slot, short type);
    void resze(int slot, int count);    // its contents are lost when it grows

    // The value must be of the slot's type, but integers may differ in width: what does not fit is cut off.
    void setvl(int slot, std::integral auto value) { writeInteger(slot, static_cast<std::int64_t>(value)); }
    void setvl(int slot, double value);
    void setvl(int slot, const CoreAnsx& value);
    void setvl(int slot, const void* source, int count);    // elements; 0 for as many as the slot has

    // A slot without bytes leaves the value as it was.
    template <std::integral Integer>
    void getvl(int slot, Integer& value) const
    {
        if (slots[slot].size() > 0)
            value = static_cast<Integer>(readInteger(slot));
    }
    void getvl(int slot, double& value) const;
    void getvl(int slot, CoreAnsx& value) const;                  // up to the first zero
    int getvl(int slot, void* buffer, int capacity) const;        // bytes copied
    char* getrf(int slot) const { return slots[slot].data(); }    // until the slot changes
    int length(int slot) const { return slots[slot].size(); }     // in bytes, as it was made or as it arrived
    int getsz() const;                                            // bytes of the message on the wire

    void send_(CoreSckt& socket) const;    // into the socket's buffer
    bool sendf(CoreSckt& socket) const;    // and out
    // False when no message came in time, with the socket still usable, or when the socket has failed. All
    // slots hold zeros then.
    bool recve(CoreSckt& socket);

    // The answer to a request, in a message of one int.
    bool setak(CoreSckt& socket);
    void getak(CoreSckt& socket, const CoreAnsx& error);    // throws the error when there is none

private:
    void writeInteger(int slot, std::int64_t value);
    std::int64_t readInteger(int slot) const;

    CoreSptr<CorePool> pool;
    int slotLimit;
    std::vector<CoreTrsl> slots;
};
