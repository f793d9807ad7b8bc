#pragma once

#include "CoreAnsx.h"
#include "CoreSckt.h"
#include "CoreTrsl.h"

#include <concepts>
#include <cstdint>
#include <vector>

// A typed message: a list of slots, each an array of elements of one type. Both peers must add the same
// slots, as only lengths and bytes are sent, not types. Only one thread at a time may use a message.
class CoreTrsp {
public:
    // Types of a slot's elements. Each character of a text is one element; longs have 64 bits.
    enum Type : short { doubles, floats, ints, bools = 4, bytes, shorts, text, longs };
    static constexpr int usualLimit = 1024 * 1024;

    // `slotLimit` is the largest size of a slot, in bytes. A peer that announces a larger slot is
    // disconnected. An operation that needs a larger slot throws.
    explicit CoreTrsp(CoreSptr<CorePool> pool, int slotLimit = usualLimit);

    bool addty(short type);              // appends a slot of one element; always returns true
    void retyp(int slot, short type);    // sets the type of a slot's elements; their number stays the same
    void resze(int slot, int count);     // sets the number of elements; growing can lose the contents

    // These operations set a slot's value, which must be of the slot's type. Integers may have any width:
    // bytes that don't fit into the slot's type are cut off.
    void setvl(int slot, std::integral auto value) { writeInteger(slot, static_cast<std::int64_t>(value)); }
    void setvl(int slot, double value);
    void setvl(int slot, const CoreAnsx& value);
    // Copies `count` elements, or if that is 0, as many as the slot has.
    void setvl(int slot, const void* source, int count);

    // These operations read a slot's value. If the slot is empty, a number stays as it was, and a text
    // becomes empty.
    template <std::integral Integer>
    void getvl(int slot, Integer& value) const
    {
        if (slots[slot].size() > 0)
            value = static_cast<Integer>(readInteger(slot));
    }
    void getvl(int slot, double& value) const;
    void getvl(int slot, CoreAnsx& value) const;                  // reads a text up to the first zero
    int getvl(int slot, void* buffer, int capacity) const;        // copies bytes, and returns how many
    char* getrf(int slot) const { return slots[slot].data(); }    // the bytes, valid until the slot changes
    int length(int slot) const { return slots[slot].size(); }     // size in bytes, which recve can change
    int getsz() const;    // returns the size of the message on the wire, in bytes

    void send_(CoreSckt& socket) const;    // writes the message into the socket's buffer
    bool sendf(CoreSckt& socket) const;    // writes the message and sends the buffer; false if that failed
    // Receives the message. On failure, returns false and fills all slots with zeros. If no message begins in
    // time, the socket stays usable.
    bool recve(CoreSckt& socket);

    // setak sends the acknowledgement of a request. getak waits for it, and throws `error` if it isn't
    // received. The message must have one slot, of type `ints`.
    bool setak(CoreSckt& socket);
    void getak(CoreSckt& socket, const CoreAnsx& error);

private:
    void writeInteger(int slot, std::int64_t value);
    std::int64_t readInteger(int slot) const;

    CoreSptr<CorePool> pool;
    int slotLimit;
    std::vector<CoreTrsl> slots;
};
