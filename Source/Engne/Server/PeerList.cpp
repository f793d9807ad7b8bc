#include "PeerList.h"

#include "CoreLog_.h"

#include <algorithm>
#include <arpa/inet.h>
#include <ifaddrs.h>
#include <memory>
#include <mutex>
#include <optional>
#include <sstream>

namespace {

std::optional<uint32_t> addressOf(const std::string& dotted)
{
    in_addr address{};
    if (inet_pton(AF_INET, dotted.c_str(), &address) != 1)
        return {};
    return ntohl(address.s_addr);
}

uint32_t maskOf(int bits)
{
    return bits <= 0 ? 0 : ~uint32_t{0} << (32 - std::min(bits, 32));
}

}

PeerList::PeerList(const CoreAnsx& text)
{
    std::istringstream words(text.str());
    for (std::string word; words >> word;) {
        const size_t slash = word.find('/');
        const auto address = addressOf(word.substr(0, slash));
        const bool whole = slash == std::string::npos;
        const int bits = whole ? 32 : CoreAnsx(word.substr(slash + 1)).ToInt();
        if (address && bits >= 1 && bits <= 32)
            networks.push_back({*address & maskOf(bits), maskOf(bits)});
        else
            CoreLog_::loger("No address of a peer: " + CoreAnsx(word), 1);
    }
}

bool PeerList::isLoopback(const CoreAnsx& dotted)
{
    const auto address = addressOf(dotted.str());
    return address && *address >> 24 == IN_LOOPBACKNET;
}

// Asks the system each time, as the machine's addresses can change while the server runs.
bool PeerList::isHere(const CoreAnsx& dotted)
{
    if (isLoopback(dotted))
        return true;
    const auto address = addressOf(dotted.str());
    if (!address)
        return false;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0)
        return false;
    const std::unique_ptr<ifaddrs, decltype(&freeifaddrs)> owned(interfaces, freeifaddrs);
    for (const ifaddrs* next = interfaces; next; next = next->ifa_next)
        if (next->ifa_addr && next->ifa_addr->sa_family == AF_INET &&
            ntohl(reinterpret_cast<const sockaddr_in*>(next->ifa_addr)->sin_addr.s_addr) == *address)
            return true;
    return false;
}

bool PeerList::holds(const CoreAnsx& dotted) const
{
    const auto address = addressOf(dotted.str());
    return address && std::ranges::any_of(networks, [&](const Network& network) {
               return (*address & network.mask) == network.address;
           });
}

bool Doorkeeper::admits(const CoreAnsx& address)
{
    if (peers.trusts(address))
        return true;
    constexpr size_t most = 100;    // limits `refused`, which forged addresses could fill
    std::lock_guard hold(lock);
    if (refused.size() < most && refused.insert(address).second)
        CoreLog_::loger("Not served: " + address + " isn't among the V4SERVERPEERS", 1);
    return false;
}
