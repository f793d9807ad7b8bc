#include "CoreVctr.h"
#include "Ratio.h"

#include <cstring>

namespace {

constexpr long taps = 96000;    // two seconds

std::unique_ptr<CoreVctr> tree(const CoreVctr::Services& services, int levels)
{
    std::vector<CoreVctr::Element> elements(3);
    for (int i = 0; i < 3; ++i) {
        elements[i].weight = i;
        if (levels > 1)
            elements[i].vector = tree(services, levels - 1);
        else
            elements[i].file = "a.wav";
    }
    auto node =
        std::make_unique<CoreVctr>(services, CoreVctr::Settings{.range = {0, 2}}, std::move(elements));
    node->setvl({.source = "MIX1"});
    for (int i = 0; i < 3 && levels == 1; ++i)
        node->setip(i, {.samples = std::make_shared<StereoBuffer>(services.pool, taps)});
    return node;
}

// Compares an update of a tree of responses to a memory copy of as many bytes. The tree has three levels. A
// change of its control changes the mix in every node.
void updateThreeLevels(benchmark::State& state)
{
    const CoreVctr::Services services{std::make_shared<CorePool>(), std::make_shared<DataSrce>(), nullptr};
    const auto root = tree(services, 3);
    root->chncp(taps, taps, taps);
    root->setcr(100, 1000);
    const auto control = services.sources->getsc("MIX1");

    // Each of the 13 nodes reads two elements and its old mix, and writes a new mix. The root's mix is then
    // copied.
    constexpr long bytes = (13 * 4 + 2) * 2 * taps * sizeof(double);
    std::vector<char> from(bytes / 2, 1), to(bytes / 2);

    double position = 0;
    reportRatio(
        state,
        [&] {
            control->setvl(position = position == 0.5 ? 0.25 : 0.5);
            root->chnru(true, false);
            root->setfd();
        },
        [&] {
            std::memcpy(to.data(), from.data(), from.size());
            benchmark::DoNotOptimize(to.data());
        });
}
BENCHMARK(updateThreeLevels);

}
