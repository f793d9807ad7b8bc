#include "CoreDsga.h"

#include "CoreDdst.h"

#include <algorithm>
#include <mutex>

namespace {

constexpr int lastPosition = 65'535;
constexpr int ringLimitMilliseconds = 5000;    // longest wait for an answer of another server

bool answers(EngineLink& link)
{
    try {
        return link.getbs(Property::serverVersion) != "0";
    } catch (const CoreAnsx&) {
        return false;
    }
}

}

CoreDsga::CoreDsga(CoreSptr<CorePool> pool, const CoreAnsx& moduleKeys)
    : CoreScmg(moduleKeys), pool(std::move(pool))
{
}

CoreDsga::~CoreDsga() = default;

// Records

CoreDsga::CoreIslc* CoreDsga::recordOf(int number)
{
    return number >= 0 && number < std::ssize(instances) ? &instances[number] : nullptr;
}

CoreDsga::CoreChlc* CoreDsga::channelAt(int position)
{
    if (position < 0 || position >= std::ssize(positions) || positions[position] < 0)
        return nullptr;
    CoreChlc& channel = channels[positions[position]];
    return channel.inUse ? &channel : nullptr;
}

CoreSptr<CoreDdst> CoreDsga::engineOf(int number)
{
    const CoreIslc* record = recordOf(number);
    return record && record->instance ? record->instance->engine() : nullptr;
}

CoreSptr<CoreDdst> CoreDsga::engineAt(int number)
{
    std::lock_guard hold(records);
    return engineOf(number);
}

CoreSptr<CoreDdst> CoreDsga::engineOfChannel(int position)
{
    std::lock_guard hold(records);
    const CoreChlc* channel = channelAt(position);
    return channel ? engineOf(channel->instance) : nullptr;
}

template <class Change>
void CoreDsga::change(Change change)
{
    std::lock_guard inOrder(telling);
    Orders orders;
    {
        std::lock_guard hold(records);
        change(orders);
        ++changes;
    }
    tell(orders);
}

void CoreDsga::tell(const Orders& orders)
{
    for (const Order& order : orders)
        order.engine->setbb(order.id, order.value);
}

// Instances and their references

int CoreDsga::crtit(CoreSptr<ServedInstance> instance, int references, int type, int position,
                    const CoreAnsx& name)
{
    std::lock_guard hold(records);
    const int number = static_cast<int>(instances.size());
    if (type == withChannel)
        position = 0;
    if (position >= 0)
        while (position < std::ssize(positions) && channelAt(position))
            ++position;
    position = std::min(position, lastPosition);
    instances.push_back(
        {.instance = std::move(instance), .references = references, .position = std::max(position, -1)});
    if (position >= 0) {
        channels.push_back(
            {.inUse = true, .instance = number, .active = references > 0, .type = type, .name = name});
        if (position >= std::ssize(positions))
            positions.resize(position + 1, -1);
        positions[position] = static_cast<int>(channels.size()) - 1;
    }
    ++changes;
    return number;
}

CoreDsga::Binding CoreDsga::setpr(int number)
{
    std::lock_guard hold(records);
    ++changes;
    CoreIslc* record = recordOf(number);
    if (!record || !record->instance)
        return {};
    Binding binding{record->instance->engine()};
    if (!binding.engine)
        return {};
    record->bound = true;
    if (record->references++ == 0)
        if (CoreChlc* channel = channelAt(record->position))
            binding.first = channel->active = true;
    return binding;
}

void CoreDsga::addrf(int number)
{
    std::lock_guard hold(records);
    if (CoreIslc* record = recordOf(number); record && record->instance)
        ++record->references;
}

void CoreDsga::ustpr(int number, bool deactivate, bool release)
{
    change([&](Orders& orders) {
        CoreIslc* record = recordOf(number);
        if (!record || !record->instance)
            return;
        const bool last = --record->references <= 0;
        if (last || release)
            leaveChannel(*record, orders);
        else if (CoreChlc* channel = channelAt(record->position); channel && deactivate)
            channel->active = false;
        if (last)
            leaving.add__(record->instance);
    });
}

void CoreDsga::dropUnbound(int number)
{
    change([&](Orders& orders) {
        CoreIslc* record = recordOf(number);
        if (!record || !record->instance || record->references > 0)
            return;
        leaveChannel(*record, orders);
        leaving.add__(record->instance);
    });
}

void CoreDsga::leaveChannel(CoreIslc& record, Orders& orders)
{
    CoreChlc* channel = channelAt(std::exchange(record.position, -1));    // the position becomes free
    if (!channel)
        return;
    channel->inUse = channel->active = false;
    setsm(channel->group, orders);
}

CoreSptr<ServedInstance> CoreDsga::getnb(int number)
{
    std::lock_guard hold(records);
    const CoreIslc* record = recordOf(number);
    return record ? record->instance : nullptr;
}

// Totals

int CoreDsga::getic()
{
    std::lock_guard hold(records);
    return static_cast<int>(instances.size());
}

int CoreDsga::getcs()
{
    std::lock_guard hold(records);
    return static_cast<int>(positions.size());
}

std::vector<CoreSptr<CoreDdst>> CoreDsga::boundEngines()
{
    std::lock_guard hold(records);
    std::vector<CoreSptr<CoreDdst>> engines;
    for (const CoreIslc& record : instances)
        if (record.instance && record.bound)
            engines.push_back(record.instance->engine());
    return engines;
}

int CoreDsga::getpf(int which)
{
    long sum = 0;
    for (const auto& engine : boundEngines())
        sum += engine->getbi(Property::load, At(which));
    return CoreButl::toint(static_cast<double>(sum));
}

int CoreDsga::getma()
{
    long sum = 0;
    for (const auto& engine : boundEngines())
        sum += engine->getbi(Property::memory);
    return CoreButl::toint(static_cast<double>(sum));
}

// Channels

CoreDsga::CoreChlc CoreDsga::getel(int position)
{
    std::lock_guard hold(records);
    const CoreChlc* channel = channelAt(position);
    return channel && channel->active ? *channel : CoreChlc();
}

void CoreDsga::setsm(const CoreAnsx& group, Orders& orders)
{
    const auto inGroup = [&](const CoreChlc& channel) { return channel.inUse && channel.group == group; };
    const bool soloed = std::ranges::any_of(
        channels, [&](const CoreChlc& channel) { return inGroup(channel) && channel.solo; });
    for (CoreChlc& channel : channels) {
        const bool muted = channel.mute || (soloed && !channel.solo);
        if (!inGroup(channel) || channel.muted == muted)
            continue;
        channel.muted = muted;
        if (auto engine = engineOf(channel.instance))
            orders.push_back({std::move(engine), Property::mutedByServer, muted});
    }
}

bool CoreDsga::setso(int position, bool on)
{
    change([&](Orders& orders) {
        if (CoreChlc* channel = channelAt(position)) {
            channel->solo = on;
            channel->mute = channel->mute && !on;
            setsm(channel->group, orders);
        }
    });
    return true;
}

bool CoreDsga::setmu(int position, bool on)
{
    change([&](Orders& orders) {
        if (CoreChlc* channel = channelAt(position)) {
            channel->mute = on;
            channel->solo = channel->solo && !on;
            setsm(channel->group, orders);
        }
    });
    return true;
}

bool CoreDsga::setby(int position, bool on)
{
    change([&](Orders& orders) {
        if (CoreChlc* channel = channelAt(position)) {
            channel->bypass = on;
            if (auto engine = engineOf(channel->instance))
                orders.push_back({std::move(engine), Property::bypassedByServer, on});
        }
    });
    return true;
}

bool CoreDsga::getbo(int position, bool loaded)
{
    const auto engine = engineOfChannel(position);
    const bool answer = engine && engine->getbb(loaded ? Property::loaded : Property::restored);
    if (!answer)
        ++changes;
    return answer;
}

double CoreDsga::getlf(int position)
{
    const auto engine = engineOfChannel(position);
    return engine ? engine->getbd(Property::age) : -1;
}

void CoreDsga::setel(int number, int position, bool notify)
{
    struct Place {
        CoreSptr<CoreDdst> engine;
        int position;
    };
    std::vector<Place> places;

    std::lock_guard inOrder(telling);
    {
        std::lock_guard hold(records);
        ++changes;
        CoreIslc* record = recordOf(number);
        if (!record || !record->instance || !record->bound || position > lastPosition)
            return;
        if (position < 0) {
            places.push_back({engineOf(number), record->position});
        } else if (record->position >= 0) {
            if (position >= std::ssize(positions))
                positions.resize(position + 1, -1);
            const int from = record->position;
            if (const CoreChlc* other = channelAt(position); other && position != from) {
                instances[other->instance].position = from;
                if (notify && instances[other->instance].bound)
                    places.push_back({engineOf(other->instance), from});
            }
            std::swap(positions[from], positions[position]);
            record->position = position;
            if (notify)
                places.push_back({engineOf(number), position});
        }
    }
    for (const Place& place : places)
        place.engine->setbi(Property::element, place.position);
}

// Instances

int CoreDsga::getme(int number)
{
    const auto engine = engineAt(number);
    return engine ? engine->getbi(Property::element) : -2;
}

CoreAnsx CoreDsga::getmn(int number)
{
    const auto engine = engineAt(number);
    return engine ? engine->getbs(Property::elementName) : CoreAnsx();
}

void CoreDsga::setmn(int number, const CoreAnsx& name)
{
    std::lock_guard inOrder(telling);
    if (const auto engine = engineAt(number))
        engine->setbs(Property::elementName, name);
}

CoreAnsx CoreDsga::getmg(int number)
{
    const auto engine = engineAt(number);
    return engine ? engine->getbs(Property::elementGroup) : CoreAnsx("A");
}

void CoreDsga::setmg(int number, const CoreAnsx& group)
{
    CoreSptr<CoreDdst> engine;
    std::lock_guard inOrder(telling);
    Orders orders;
    {
        std::lock_guard hold(records);
        const CoreIslc* record = recordOf(number);
        CoreChlc* channel = record && record->instance ? channelAt(record->position) : nullptr;
        if (!channel)
            return;
        const CoreAnsx before = std::exchange(channel->group, group);
        setsm(before, orders);
        setsm(group, orders);
        ++changes;
        engine = engineOf(number);
    }
    engine->setbs(Property::elementGroup, group);
    tell(orders);
}

// Console

int CoreDsga::o3gvk(const CoreOriv::CoreVclc& place, int key)
{
    const int answer = getoa().o3gvk(key, CoreOriv::iCnovalue);
    return answer != CoreOriv::iCnovalue ? answer : getog().o3gvk(place, key);
}

bool CoreDsga::o3dps(int index, int action)
{
    constexpr int keyToLoad = 106, keyOfPlace = 104;
    switch (action) {
    case 7:
        return getoa().o3stp();
    case 8:
        return getoa().o3sta();
    case 9: {
        const int wanted = getog().o3gvk(keyToLoad, CoreOriv::iCnovalue);
        const int place = getog().o3gvk(keyOfPlace, CoreOriv::iCnovalue);
        return wanted != CoreOriv::iCnovalue && getoa().o3loa(wanted, place);
    }
    case 10:
        return getoa().setog(&getog());
    case 11:
        return getog().o3svc(3);
    case 12:
    case 13:
    case 14:
        return getog().o3svc(action - 12);
    case 15:
        return getog().o3dp_({}, 1);
    case 16:
        return getog().o3dp_({}, 0);
    }
    return getog().o3dps(index, action);
}

// Other servers

bool CoreDsga::isadn()
{
    CoreAnsx address;
    int port = -1;
    getdr().getdn(address, port);
    return port >= 1 && EngineLink(pool, ringLimitMilliseconds).strtc(address, port);
}

bool CoreDsga::setrg(const CoreAnsx& name, const CoreAnsx& address, int port)
{
    CoreSptr<EngineLink> link;
    {
        std::lock_guard hold(ringLock);
        const auto known = ring.find(name);
        if (known != ring.end() && known->second.address == address && known->second.port == port)
            link = known->second.link;
    }
    if (link && answers(*link))
        return true;

    ustrn(name);    // ends a link that is broken or has another address
    link = std::make_shared<EngineLink>(pool, ringLimitMilliseconds);
    if (!link->strtc(address, port))
        return false;
    std::lock_guard hold(ringLock);
    ring[name] = {address, port, link};
    return true;
}

bool CoreDsga::ustrn(const CoreAnsx& name)
{
    RINGLOC last;    // destroyed after the lock is released
    std::lock_guard hold(ringLock);
    const auto known = ring.find(name);
    if (known == ring.end())
        return false;
    last = std::move(known->second);
    ring.erase(known);
    return true;
}

void CoreDsga::dropLinks()
{
    std::map<CoreAnsx, RINGLOC> last;
    {
        std::lock_guard hold(ringLock);
        std::swap(last, ring);
    }
    for (const auto& [name, server] : last)
        server.link->hangUp();
}

bool CoreDsga::brddr(const CoreAnsx& text)
{
    std::map<CoreAnsx, RINGLOC> linked;
    {
        std::lock_guard hold(ringLock);
        linked = ring;
    }
    for (const auto& [name, server] : linked)
        try {
            server.link->setbs(Property::serverDirectory, text);
        } catch (const CoreAnsx&) {    // the request failed, so the link ends
            ustrn(name);
        }
    return true;
}

int CoreDsga::getrc()
{
    std::lock_guard hold(ringLock);
    return static_cast<int>(ring.size());
}
