#include "CoreDdsc.h"

#include "CoreFsys.h"
#include "CoreLog_.h"
#include "CoreSckt.h"
#include "CoreXml_.h"

#include <mutex>

namespace {

constexpr const char* root = "ROOT";
constexpr size_t datagramBytes = 1024;

}

CoreDdsc::CoreDdsc(const CoreAnsx& broadcastAddress, int broadcastPort, int periodMilliseconds,
                   const Record& own, CoreDrnv& ring)
    : CoreTthh(true), broadcastPort(broadcastPort), period(periodMilliseconds), ring(ring),
      broadcastAddress(broadcastAddress), record(own), packed(wrtem(own))
{
    Resume();
}

CoreDdsc::~CoreDdsc()
{
    Terminate();
    wake.SetEvent();
    WaitFor();
}

void CoreDdsc::setns(const CoreAnsx& suffix)
{
    std::lock_guard hold(lock);
    record.suffix = suffix;
    packed = wrtem(record);
}

void CoreDdsc::moves(const CoreAnsx& newBroadcastAddress, const Record& own)
{
    {
        std::lock_guard hold(lock);
        broadcastAddress = newBroadcastAddress;
        record = own;
        packed = wrtem(record);
    }
    wake.SetEvent();
}

void CoreDdsc::wrtex(CoreNode& parent, const Record& record)
{
    CoreNode::stlf_(parent, "V4DISCOVERYSERVERNAME", record.name);
    CoreNode::stlf_(parent, "V4DISCOVERYSERVERNAMESUFFIX", record.suffix);
    CoreNode::stlf_(parent, "V4SERVERADDRESS", record.address);
    CoreNode::stlf_(parent, "V4SERVERPORT", record.port);
    CoreNode::stlf_(parent, "PAYLOAD", record.payload);
    CoreNode::stlf_(parent, "ALIVE", record.alive);
}

CoreDdsc::Record CoreDdsc::readx(const CoreNode& node)
{
    const Record none;
    return {.name = CoreNode::gtnls(&node, "V4DISCOVERYSERVERNAME", none.name),
            .suffix = CoreNode::gtnls(&node, "V4DISCOVERYSERVERNAMESUFFIX", none.suffix),
            .address = CoreNode::gtnls(&node, "V4SERVERADDRESS", none.address),
            .payload = CoreNode::gtnls(&node, "PAYLOAD", none.payload),
            .port = CoreNode::gtnli(&node, "V4SERVERPORT", none.port),
            .alive = CoreNode::gtnli(&node, "ALIVE", none.alive)};
}

std::string CoreDdsc::wrtem(const Record& record)
{
    CoreXml_ document;
    document.bldrt(root);
    wrtex(*document.getrt()->getcd(), record);
    const CoreAnsx text = document.settc();

    CoreVfle memory;
    CoreFsys::setem(text.c_str(), text.Length() + 1, memory, root, ArchiveChecksum::crc32, true);
    if (memory.size() > static_cast<long>(datagramBytes)) {
        CoreLog_::loger("This server's name is too long to be announced", 1);
        return {};
    }
    return {memory.data(), static_cast<size_t>(memory.size())};
}

bool CoreDdsc::readm(const char* bytes, int count, Record& record)
try {
    CoreAnsx name;
    const auto item = CoreFsys::getem(CoreVfle(std::string(bytes, count)), name);
    const std::string text = item ? item->rest() : "";
    if (text.empty() || text.back() != 0)
        return false;
    CoreXml_ document;
    const CoreNode* top = document.getfc(CoreAnsx(text.c_str()));
    const CoreNode* content = top ? top->getcd(root) : nullptr;
    if (content)
        record = readx(*content);
    return content;
} catch (const CoreAnsx&) {    // malformed text
    return false;
}

void CoreDdsc::Execute()
{
    while (!terminated) {
        const int linked = ring.getrc();
        if (linked < 2)
            broadcast();
        if (linked >= 1)
            ring.brddr();
        wake.WaitFor(period);
    }
}

void CoreDdsc::broadcast()
{
    CoreAnsx address;
    std::string datagram;
    {
        std::lock_guard hold(lock);
        address = broadcastAddress;
        datagram = packed;
    }
    CoreSckt socket(CoreSckt::broadcast);
    if (!datagram.empty() && socket.open_(0))
        socket.cnnct(broadcastPort, address, datagram.data(), static_cast<int>(datagram.size()));
}
