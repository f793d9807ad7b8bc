#pragma once

#include "CoreArpl.h"
#include "CorePool.h"
#include "CoreSckt.h"

// One slot of a message: elements of one type, in a block that only grows.
class CoreTrsl {
public:
    CoreTrsl(CoreSptr<CorePool> pool, short type, int limit);

    void retyp(short type);
    void resze(int count);             // throws when the elements come to more bytes than the limit
    void write(const void* source);    // all elements
    int elements() const { return count; }

    int size() const { return length; }    // bytes: those of the elements, or those that arrived
    char* data() const { return block.data(); }

    void send_(CoreSckt& socket) const { socket.send_(data(), length); }
    bool recve(CoreSckt& socket);
    void clear();

private:
    void makeRoom(int bytes);

    CoreSptr<CorePool> pool;
    CoreArpl<char> block;
    int limit;
    int width;
    int count = 1;
    int length = 0;
};
