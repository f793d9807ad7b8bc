#pragma once

#include "CoreAnsx.h"
#include "CoreSptr.h"

#include <string>

// Bytes to read at a position, alike from a file on disk and from memory. Only memory can be written.
// Copies and parts share the bytes, and each has a position of its own.
class CoreVfle {
public:
    CoreVfle() : CoreVfle(std::string()) {}    // an empty memory file
    explicit CoreVfle(std::string content);
    static CoreSptr<CoreVfle> open_(const CoreAnsx& path);    // null when it can't be read

    long vread(void* to, long count);            // how many bytes there were
    void vwrte(const void* from, long count);    // grows the memory file to what is written
    void vseek(long position);                   // stays inside
    long vtell() const { return position; }
    long size() const;

    const char* data() const;     // all bytes of a memory file, null for one on disk
    std::string stamp() const;    // differs when a file on disk was replaced or written since
    bool stampLasts() const;      // the next change can't leave it as it is
    std::string rest();           // what lies from the position on
    CoreSptr<CoreVfle> part(long start, long size) const;    // null when it reaches outside

private:
    struct Descriptor;

    CoreSptr<std::string> memory;    // one of the two
    CoreSptr<Descriptor> file;
    long start = 0;
    long length = -1;    // of a part; -1 is everything, also what is yet to be written
    long position = 0;
};
