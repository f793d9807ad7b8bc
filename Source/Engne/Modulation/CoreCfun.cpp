#include "CoreCfun.h"

#include "Levels.h"

#include <algorithm>
#include <cstdio>

namespace {

template <class T>
struct Pair {
    T left, right;
};

// The channels of a route, as samples of type T.
template <class T>
class Route {
public:
    using Sample = T;
    struct Channel {
        T* samples;
        int step;    // distance between samples: 1, or 0 for a missing channel
        T& operator[](int frame) const { return samples[frame * step]; }
    };

    explicit Route(const CoreCfun::FUNEXTENSION& record) : record(record) {}

    int channels() const { return record.channels; }
    int right() const { return std::min(channels() - 1, 1); }    // returns 0 (left channel) on a mono route
    const CoreCfun::Parameters& parameters() const { return *record.parameters; }

    Channel input(int index) { return channel(record.source, record.sourceCount, index, silence); }
    Channel present(int index)    // returns a destination channel for reading
    {
        return channel(record.destination, record.destinationCount, index, silence);
    }
    Channel output(int index)
    {
        return channel(record.destination, record.destinationCount, index, unwanted);
    }

    // Reads both samples of a frame before it writes any, as source and destination may be the same arrays.
    template <class Formula>
    void pairs(Channel left, Channel right, int toLeft, int toRight, Formula formula)
    {
        const Channel newLeft = output(toLeft), newRight = output(toRight);
        for (int i = 0; i < record.frames; ++i) {
            const Pair<T> result = formula(left[i], right[i]);
            newLeft[i] = result.left;
            newRight[i] = result.right;
        }
    }
    template <class Formula>
    void single(int from, int to, Formula formula)
    {
        const Channel before = input(from), after = output(to);
        for (int i = 0; i < record.frames; ++i)
            after[i] = formula(before[i], after[i]);
    }
    template <class Formula>
    void all(Formula formula)
    {
        for (int index = 0; index < channels(); ++index)
            single(index, index, formula);
    }

private:
    static Channel channel(void* const* arrays, int count, int index, T& missing)
    {
        const bool there = index >= 0 && (count <= 0 || index < count);
        return there ? Channel{static_cast<T*>(arrays[index]), 1} : Channel{&missing, 0};
    }

    const CoreCfun::FUNEXTENSION& record;
    T silence = 0;
    T unwanted = 0;
};

template <auto function>
void inItsPrecision(const CoreCfun::FUNEXTENSION& record)
{
    if (record.frames <= 0)
        return;
    if (record.doublePrecision)
        function(Route<double>(record));
    else
        function(Route<float>(record));
}

constexpr auto same = [](auto a, auto b) { return Pair{a, b}; };
constexpr auto exchanged = [](auto left, auto right) { return Pair{right, left}; };
constexpr auto midOnly = [](auto left, auto right) { return Pair{right + left, decltype(left)(0)}; };
constexpr auto sideOnly = [](auto left, auto right) { return Pair{decltype(left)(0), left - right}; };
constexpr auto decoded = [](auto mid, auto side) { return Pair{(side + mid) / 2, (mid - side) / 2}; };
constexpr auto copied = [](auto from, auto) { return from; };

constexpr auto fromSide = [](auto route) {
    if (route.channels() > 2)
        route.pairs(route.input(2), route.input(std::min(3, route.channels() - 1)), 0, 1, same);
    else
        route.pairs(route.input(0), route.input(route.right()), 0, route.right(), same);
};

constexpr auto copyOne = [](auto route) {
    const int from = route.parameters().b, to = route.parameters().c;
    if (to <= route.channels())
        route.single(from <= route.channels() ? from : -1, to, copied);
};

constexpr auto fastGain = [](auto route) {
    const double setting = route.parameters().d;
    const auto gain = static_cast<typename decltype(route)::Sample>(setting > 0 ? 1 / setting : -setting);
    route.all([gain](auto from, auto) { return from * gain; });
};

constexpr auto debug = [](auto route) {
    CoreAnsx line = "DEBUG CHANNELS(" + CoreAnsx(route.channels()) + ") A(";
    const auto level = [&](auto channel) { return CoreAnsx().sprintf("%f", decibelsOf(channel[0])); };
    for (int i = 0; i < 4; ++i)
        line += level(route.input(i)) + (i < 3 ? " " : ") B(");
    for (int i = 0; i < 4; ++i)
        line += level(route.present(i)) + (i < 3 ? " " : ")\n");
    std::fputs(line.c_str(), stdout);
};

constexpr CoreCfun channelFunctions[] = {
    {"swap", inItsPrecision<[](auto route) {
         route.pairs(route.input(0), route.input(route.right()), 0, route.right(), exchanged);
     }>},
    {"from side", inItsPrecision<fromSide>},
    {"to side",
     inItsPrecision<[](auto route) { route.pairs(route.input(0), route.input(route.right()), 2, 3, same); }>},
    {"from side left", "from sideleft",
     inItsPrecision<[](auto route) { route.pairs(route.present(2), route.present(-1), 0, 1, same); }>},
    {"from side right",
     inItsPrecision<[](auto route) { route.pairs(route.present(-1), route.present(3), 0, 1, same); }>},
    {"from side M", inItsPrecision<[](auto route) {
         if (route.right() == 1)
             route.pairs(route.present(2), route.present(3), 0, 1, midOnly);
     }>},
    {"from side S", inItsPrecision<[](auto route) {
         if (route.right() == 1)
             route.pairs(route.present(2), route.present(3), 0, 1, sideOnly);
     }>},
    {"MS to stereo", inItsPrecision<[](auto route) {
         if (route.right() == 1)
             route.pairs(route.present(0), route.present(1), 0, 1, decoded);
     }>},
    {"from side stereo",
     inItsPrecision<[](auto route) { route.pairs(route.input(2), route.input(3), 0, 1, same); }>},
    {"true dummy replacing", inItsPrecision<[](auto route) { route.all(copied); }>},
    {"true dummy sum",
     inItsPrecision<[](auto route) { route.all([](auto from, auto present) { return present + from; }); }>},
    {"debug", inItsPrecision<debug>},
    {"from a copy b into c", inItsPrecision<copyOne>},
    {"test", inItsPrecision<copyOne>},
    {"fastgain+-", inItsPrecision<fastGain>},
};

}

DataCfun::DataCfun() : KeyedTable(channelFunctions) {}
