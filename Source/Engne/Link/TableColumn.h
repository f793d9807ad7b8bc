#pragma once

#include "CoreArrt.h"
#include "CoreTrsp.h"

#include <algorithm>
#include <cstring>

// A table of properties is sent in columns: each field of the message contains the same member of all
// entries.

template <class T, class Member>
void writeColumn(const CoreArrt<T>& table, Member CoreArrt<T>::Entry::*member, CoreTrsp& message, int field)
{
    message.resze(field, table.size());
    char* to = message.getrf(field);
    for (int i = 0; i < table.size(); ++i)
        to = std::copy_n(reinterpret_cast<const char*>(&(table[i].*member)), sizeof(Member), to);
}

// Entries for which no value arrived stay as they are.
template <class T, class Member>
void readColumn(CoreArrt<T>& table, Member CoreArrt<T>::Entry::*member, const CoreTrsp& message, int field)
{
    const int arrived = message.length(field) / int{sizeof(Member)};
    const char* from = message.getrf(field);
    for (int i = 0; i < std::min(arrived, table.size()); ++i, from += sizeof(Member))
        if constexpr (std::is_same_v<Member, bool>)
            table[i].*member = *from != 0;
        else
            std::memcpy(&(table[i].*member), from, sizeof(Member));
}
