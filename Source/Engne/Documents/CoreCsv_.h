#pragma once

#include "CoreAnsx.h"
#include "CoreSmph.h"

#include <vector>

// A row of fields, each followed by the separator.
class CoreCsvb {
public:
    explicit CoreCsvb(char separator) : separator(separator) {}

    void set__(int index, const CoreAnsx& field);    // sets a field; lengthens the row if necessary
    CoreAnsx get__(int index) const;                 // returns a field; empty outside the row
    int count() const { return static_cast<int>(fields.size()); }

    // settc and getfc convert the row to text and back. settf writes this text and a line feed to a file;
    // getff reads a file. getfc returns false for the text "0". getff also returns false for a file that
    // can't be read.
    CoreAnsx settc() const;
    bool getfc(const CoreAnsx& text);
    bool settf(const CoreAnsx& path) const;
    bool getff(const CoreAnsx& path);

private:
    const char separator;
    std::vector<CoreAnsx> fields;
};

// A file of rows, each followed by the separator. pop__ moves a cursor through the rows.
class CoreCsv_ {
public:
    explicit CoreCsv_(char separator) : separator(separator) {}

    bool getff(const CoreAnsx& path, bool skipFirst);    // reads the rows, except for an unfinished last one
    bool pop__(CoreCsvb& row);    // reads the row at the cursor; returns false at the end
    void push_(const CoreCsvb& row);
    // If the cursor is at the first row, replaces the file with all rows; else appends the rows from the
    // cursor on. On success, moves the cursor to the end.
    bool settf(const CoreAnsx& path);

private:
    // Appends the rows in `added`, or none on failure. If the file ends with an unfinished row, adds the
    // missing separator first.
    bool append(const CoreAnsx& path, const std::string& added) const;

    const char separator;
    CoreSmph lock;
    std::vector<CoreAnsx> rows;
    size_t cursor = 0;
};
