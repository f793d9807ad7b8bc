#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <vector>

// One row of fields, each followed by the separator.
class CoreCsvb {
public:
    explicit CoreCsvb(char separator) : separator(separator) {}

    void set__(int index, const CoreAnsx& field);    // grows the row to it
    CoreAnsx get__(int index) const;                 // empty outside the row
    int count() const { return static_cast<int>(fields.size()); }

    CoreAnsx settc() const;
    bool getfc(const CoreAnsx& text);    // false for the text "0"
    bool settf(const CoreAnsx& path) const;
    bool getff(const CoreAnsx& path);    // false when it can't be read

private:
    const char separator;
    std::vector<CoreAnsx> fields;
};

// A file of rows, each ended by the separator. Reading moves a cursor; writing appends what lies behind it.
class CoreCsv_ {
public:
    explicit CoreCsv_(char separator) : separator(separator) {}

    bool getff(const CoreAnsx& path, bool skipFirst);    // an unfinished last row is dropped
    bool pop__(CoreCsvb& row);                           // false at the end
    void push_(const CoreCsvb& row);
    bool settf(const CoreAnsx& path);    // from the start, a new file

private:
    // Behind a last row that somebody couldn't finish, which ends there. All or nothing.
    bool append(const CoreAnsx& path, const std::string& added) const;

    const char separator;
    CoreSmph lock;
    std::vector<CoreAnsx> rows;
    size_t cursor = 0;
};
