#pragma once

#include "CoreAnsx.h"

#include <arpa/inet.h>
#include <optional>

// Converts IPv4 addresses between dotted text and the structures of the system.

inline CoreAnsx dotted(const sockaddr_in& address)
{
    char text[INET_ADDRSTRLEN];
    return ::inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
}

// Returns nothing if `dotted` isn't an IPv4 address, or if `port` isn't from 0 to 65535.
inline std::optional<sockaddr_in> internetAddress(const CoreAnsx& dotted, int port)
{
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    if (port < 0 || port > 65535 || ::inet_pton(AF_INET, dotted.c_str(), &address.sin_addr) != 1)
        return {};
    return address;
}

template <class Address>
const sockaddr* generic(const Address& address)
{
    return reinterpret_cast<const sockaddr*>(&address);
}

template <class Address>
sockaddr* generic(Address& address)
{
    return reinterpret_cast<sockaddr*>(&address);
}
