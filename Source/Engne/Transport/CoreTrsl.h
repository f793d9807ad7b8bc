#pragma once

#include "CoreArpl.h"
#include "CorePool.h"
#include "CoreSckt.h"

// One field of a message (CoreTrsp): an array of elements of one type, in memory that never shrinks.
class CoreTrsl {
public:
    CoreTrsl(CoreSptr<CorePool> pool, short type, int limit);

    void retyp(short type);            // sets the element type, a CoreTrsp::Type
    void resze(int count);             // sets the element count; throws if the elements exceed the limit
    void write(const void* source);    // copies all elements from `source`
    int elements() const { return count; }

    int size() const { return length; }    // size in bytes, which recve can change
    char* data() const { return block.data(); }

    void send_(CoreSckt& socket) const { socket.send_(data(), length); }
    bool recve(CoreSckt& socket);    // returns false if the socket failed, or if the field exceeds the limit
    void clear();                    // sets all bytes to 0

private:
    void makeRoom(int bytes);

    CoreSptr<CorePool> pool;
    CoreArpl<char> block;
    int limit;
    int width;
    int count = 1;
    int length = 0;
};
