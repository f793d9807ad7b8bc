#include "CoreXml_.h"
#include "ProgramSections.h"

#include <benchmark/benchmark.h>
#include <chrono>

// Measures the regular update of a program while a control changes, in per cent of the time between two
// updates. The program has followers, functions, LFOs, and a tree of responses with three levels.

namespace {

constexpr int period = 132;
constexpr int responseLength = 4096;

std::unique_ptr<CoreVctr> tree(CoreProg& program, int levels)
{
    const CoreVctr::Services services{program.services.pool, program.units.sources, nullptr};
    std::vector<CoreVctr::Element> elements(3);
    for (int i = 0; i < 3; ++i) {
        elements[i].weight = i * 0.5;
        if (levels > 1)
            elements[i].vector = tree(program, levels - 1);
        else
            elements[i].file = "a.wav";
    }
    auto node =
        std::make_unique<CoreVctr>(services, CoreVctr::Settings{.range = {0, 1}}, std::move(elements));
    node->setvl({.source = "MIX1"});
    for (int i = 0; i < 3 && levels == 1; ++i)
        node->setip(i, {.samples = std::make_shared<StereoBuffer>(program.services.pool, responseLength)});
    return node;
}

CoreAnsx sections()
{
    CoreAnsx text = "<EVFSEXTENSION>2</EVFSEXTENSION><FUNSEXTENSION>12</FUNSEXTENSION>";
    const auto add = [&](const char* name, int count, const char* keys) {
        for (int i = 1; i <= count; ++i)
            text += CoreAnsx("<") + name + i + ">" + keys + "</" + name + i + ">";
    };
    add("EVF", 8, "<EXP>1</EXP><MAXATTACK>1000</MAXATTACK><MAXRELEASE>90000</MAXRELEASE>");
    add("FUN", 24, "<A>LFO1</A><B>EVF1</B><FUN>a*b</FUN>");
    add("LFO", 4, "<MAXRATE>5</MAXRATE><SHAPE>Sine</SHAPE>");
    return text;
}

void updateOfAPeriod(benchmark::State& state)
{
    CoreProg program({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()}, {});
    CoreXml_ document;
    const CoreNode& element = *document.getfc("<PROGRAM>" + sections() + "</PROGRAM>")->getcd("PROGRAM");
    readSettings(program, element, false);
    readLfos(program, element);
    readFunctions(program, element);
    readFollowers(program, element);
    CoreProg::CoreHloc& section = program.sections[0];
    section.present = true;
    section.root = tree(program, 3);
    section.root->chncp(responseLength, responseLength, responseLength);
    section.root->setcr(10, 100);
    program.sectionCount = 1;

    program.units.controls[0].setiv(0, true, true, false);
    double position = 0;
    std::chrono::duration<double> spent{};
    for (auto _ : state) {
        position = position < 1 ? position + 0.001 : 0;
        program.units.controls[0].setvl(position, true);
        const auto start = std::chrono::steady_clock::now();
        program.updte({.samples = period, .beatsPerMinute = 120});
        spent += std::chrono::steady_clock::now() - start;
    }
    state.counters["percent_of_period"] = 100 * spent.count() / state.iterations() * program.rate / period;
}
BENCHMARK(updateOfAPeriod);

}
