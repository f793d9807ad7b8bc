#pragma once

#include "CoreAnsx.h"
#include "CoreSptr.h"

#include <string>

// Reads bytes at a position, from a file on disk or from memory. Only memory can be written. Copies and parts
// share the bytes, but each has its own position.
class CoreVfle {
public:
    CoreVfle() : CoreVfle(std::string()) {}    // an empty memory file
    explicit CoreVfle(std::string content);
    static CoreSptr<CoreVfle> open_(const CoreAnsx& path);    // returns null if the file can't be read

    long vread(void* to, long count);            // returns the number of bytes read
    void vwrte(const void* from, long count);    // writes to memory, which grows as necessary
    void vseek(long position);                   // sets the position, limited to the content
    long vtell() const { return position; }
    long size() const;

    const char* data() const;        // returns the bytes in memory; null for a file on disk
    std::string stamp() const;       // returns a text that identifies the file's state when it was opened
    bool stampIsReliable() const;    // returns whether the file's next change is sure to change its stamp
    std::string rest();              // reads all bytes from the position on
    CoreSptr<CoreVfle> part(long start, long size) const;    // null if the part isn't within the content

private:
    struct Descriptor;

    CoreSptr<std::string> memory;    // null for a file on disk
    CoreSptr<Descriptor> file;
    long start = 0;
    long length = -1;    // size if this is a part; -1 for the whole content
    long position = 0;
};
