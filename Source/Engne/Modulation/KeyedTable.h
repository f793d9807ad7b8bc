#pragma once

#include "CoreAnsx.h"

#include <span>
#include <string_view>
#include <vector>

// The key and the label of a function in a constant table. Derived classes add the function itself. Program
// files and setups refer to it by its key.
class KeyedRow {
public:
    constexpr KeyedRow(std::string_view key, std::string_view label) : key(key), label(label) {}

    CoreAnsx getky() const { return key; }
    CoreAnsx getlb() const { return label; }

private:
    std::string_view key;
    std::string_view label;
};

// A constant table of functions, in the order in which lists show them. The object is only a view, and can be
// created for each lookup. Pointers to rows stay valid.
template <class Row>
class KeyedTable {
public:
    const Row* getgf(const CoreAnsx& key) const    // returns the first row for an unknown key; never null
    {
        for (const Row& row : rows)
            if (row.getky() == key)
                return &row;
        return &rows.front();
    }
    int getnm() const { return static_cast<int>(rows.size()); }
    void getgs(std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const    // lists all rows
    {
        labels.clear();
        keys.clear();
        for (const Row& row : rows) {
            labels.push_back(row.getlb());
            keys.push_back(row.getky());
        }
    }

protected:
    constexpr explicit KeyedTable(std::span<const Row> rows) : rows(rows) {}

private:
    std::span<const Row> rows;
};
