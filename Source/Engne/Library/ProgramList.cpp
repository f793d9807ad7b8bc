#include "ProgramList.h"

#include "Latin1.h"
#include "NoValue.h"

#include <algorithm>

namespace {

// Sorts by `sequence`. Keep this algorithm: it isn't stable, and saved sessions rely on the order that it
// gives to programs with equal numbers.
void sortBySequence(std::vector<ProgramList::Program>& programs)
{
    if (std::ranges::is_sorted(programs, {}, &ProgramList::Program::sequence))
        return;
    std::vector<std::pair<int, size_t>> order;    // `sequence` and index of each program
    for (size_t place = 0; place < programs.size(); ++place)
        order.emplace_back(programs[place].sequence, place);
    for (size_t i = 0; i < order.size(); ++i)
        for (size_t j = i + 1; j < order.size(); ++j)
            if (order[j].first < order[i].first)
                std::swap(order[i], order[j]);

    std::vector<ProgramList::Program> sorted;
    for (const auto& [sequence, place] : order)
        sorted.push_back(std::move(programs[place]));
    programs = std::move(sorted);
}

}

void ProgramList::add(int sequence, const ProgramEntry& program)
{
    CoreNode& element = document.getrt()->getcd()->addcd(CoreNode("PROGRAM"));
    CoreNode::stlf_(element, "SEQUENCE", sequence);
    CoreNode::stlf_(element, "FILENAME", program.file);
    if (hasValue(program.vectorSubPath))
        CoreNode::stlf_(element, "VECTORSUBPATH", program.vectorSubPath);
    if (hasValue(program.patch)) {
        CoreXml_ patch;
        element.getcn().splice(element.getcn().end(), patch.getfc(program.patch)->getcn());
    }
}

std::vector<ProgramList::Program> ProgramList::programsOf(const CoreNode& listElement)
{
    std::vector<Program> programs;
    for (const CoreNode& element : listElement.getcn()) {
        if (!sameName(element.gettx(), "PROGRAM"))
            continue;
        Program& program = programs.emplace_back();
        program.sequence = element.getli("SEQUENCE");
        program.load = element.getlb("LOAD");
        // The scan for programs writes file names in the disk's encoding. This can be UTF-8, so convert them.
        program.entry.file = fromUtf8(element.getls("FILENAME").str());
        program.entry.vectorSubPath = CoreNode::gtnls(&element, "VECTORSUBPATH", "0");
        if (element.exslc("PATCH")) {
            CoreXml_ patch;
            patch.pappd({}, *element.getcd("PATCH"));
            program.entry.patch = patch.settc();
        }
    }
    sortBySequence(programs);
    return programs;
}
