#pragma once

#include "CoreAnsx.h"
#include "CoreSckt.h"
#include "CoreTrsl.h"

#include <concepts>
#include <cstdint>
#include <vector>

// A typed message: a list of fields, each an array of elements of one type. Both peers must add the same
// fields, as only lengths and bytes are sent, not types. Only one thread at a time may use a message.
class CoreTrsp {
public:
    // Types of a field's elements. Each character of a text is one element; longs have 64 bits.
    enum Type : short { doubles, floats, ints, bools = 4, bytes, shorts, text, longs };
    static constexpr int usualLimit = 1024 * 1024;

    // `fieldLimit` is the largest size of a field, in bytes. A peer that announces a larger field is
    // disconnected. An operation that needs a larger field throws.
    explicit CoreTrsp(CoreSptr<CorePool> pool, int fieldLimit = usualLimit);

    bool addty(short type);               // appends a field of one element; always returns true
    void retyp(int field, short type);    // sets the type of a field's elements; their number stays the same
    void resze(int field, int count);     // sets the number of elements; growing can lose the contents

    // These operations set a field's value, which must be of the field's type. Integers may have any width:
    // bytes that don't fit into the field's type are cut off.
    void setvl(int field, std::integral auto value) { writeInteger(field, static_cast<std::int64_t>(value)); }
    void setvl(int field, double value);
    void setvl(int field, const CoreAnsx& value);
    // Copies `count` elements, or if that is 0, as many as the field has.
    void setvl(int field, const void* source, int count);

    // These operations read a field's value. If the field is empty, a number stays as it was, and a text
    // becomes empty.
    template <std::integral Integer>
    void getvl(int field, Integer& value) const
    {
        if (fields[field].size() > 0)
            value = static_cast<Integer>(readInteger(field));
    }
    void getvl(int field, double& value) const;
    void getvl(int field, CoreAnsx& value) const;                    // reads a text up to the first zero
    int getvl(int field, void* buffer, int capacity) const;          // copies bytes, and returns how many
    char* getrf(int field) const { return fields[field].data(); }    // bytes, valid until the field changes
    int length(int field) const { return fields[field].size(); }     // size in bytes, which recve can change
    int getsz() const;    // returns the size of the message on the wire, in bytes

    void send_(CoreSckt& socket) const;    // writes the message into the socket's buffer
    bool sendf(CoreSckt& socket) const;    // writes the message and sends the buffer; false if that failed
    // Receives the message. On failure, returns false and fills all fields with zeros. If no message begins
    // in time, the socket stays usable.
    bool recve(CoreSckt& socket);

    // setak sends the acknowledgement of a request. getak waits for it, and throws `error` if it isn't
    // received. The message must have one field, of type `ints`.
    bool setak(CoreSckt& socket);
    void getak(CoreSckt& socket, const CoreAnsx& error);

private:
    void writeInteger(int field, std::int64_t value);
    std::int64_t readInteger(int field) const;

    CoreSptr<CorePool> pool;
    int fieldLimit;
    std::vector<CoreTrsl> fields;
};
