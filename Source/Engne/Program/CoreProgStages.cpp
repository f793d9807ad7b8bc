#include "CoreLog_.h"
#include "CoreProg.h"

#include <algorithm>

namespace {

template <class Sections>
auto* presentAt(Sections& sections, int index)
{
    auto* section = unitAt(sections, index);
    return section && section->present ? section : nullptr;
}

// Returns the result of `answer` for a stage of a section, or 0 if there is no such stage.
template <class Answer>
long ofStage(const std::vector<CoreProg::CoreHloc>& sections, int index, int stage, Answer answer)
{
    const CoreProg::CoreHloc* section = presentAt(sections, index);
    return section && (stage == 0 || stage == 1) ? answer(section->stages[stage]) : 0;
}

void makeRoom(const CoreProg::CoreHloc& section)
{
    section.root->chncp(section.stages[0].length, section.stages[1].length, section.paddedLength);
}

template <class Do>
void forResponses(const CoreProg::CoreHloc& section, Do act)
{
    for (const CoreVctr* leaf : section.leaves)
        for (const CoreVctr::Element& element : leaf->getel())
            act(element);
}

}

CoreProg::CoreHloc* CoreProg::hybridRest()
{
    return settings.forceHybrid && sections[restNumber()].present ? &sections[restNumber()] : nullptr;
}

bool CoreProg::setnp(CoreHloc& section, int direct, int blocks)
{
    auto& [first, second] = section.stages;
    const bool changed = first.wanted != direct || second.wanted != blocks;
    first.wanted = direct;
    second.wanted = blocks;

    const long head = std::max(section.offset, section.fadeIn) + 1L;
    for (CoreHloc::Stage& stage : section.stages) {
        stage.shortest = stage.fadeOut + head;
        stage.length =
            CoreButl::toint(std::max(std::min<long>(stage.wanted, section.usefulLength), stage.shortest));
    }
    first.length = CoreButl::setmn(first.length, 4);
    second.length = std::max(first.length, second.length);
    if (section.bufferLength > 0) {    // loaded responses can't get longer than their buffers
        const int room = CoreButl::toint(section.bufferLength);
        first.length = std::min(first.length, room - room % 4);
        second.length = std::min(second.length, room);
    }
    for (CoreHloc::Stage& stage : section.stages)
        stage.longest = std::max<long>(std::min<long>(stage.limit, section.usefulLength), stage.length);

    section.block = static_cast<int>(std::min<long>(
        std::max<long>(CoreButl::getp2(second.length / 4), setup.smallestBlock), setup.largestBlock));
    section.paddedLength = CoreButl::toint(CoreButl::getp2(second.length + section.block - 1L));
    for (const auto& [name, value] : {std::pair("iVirn2dim:", first.length),
                                      {"iVirn3dim:", second.length},
                                      {"iVirn3paddim:", section.paddedLength},
                                      {"iVirn3blockdim:", section.block}})
        CoreLog_::debug(CoreAnsx(name) + value, 3, 3);
    return changed;
}

void CoreProg::setot(short index, short stage)
{
    CoreHloc* section = presentAt(sections, index);
    if (!section)
        return;
    if (stage == 0 || stage == 1)
        section->stage = stage;

    const CoreHloc* hybrid = hybridRest();
    if (section == hybrid && section->stage == 1)
        section->fadeIn = 0;
    const bool goesOn = hybrid && index == 0 && section->stage == 0;
    section->root->setcr(section->fadeIn, goesOn ? 0 : section->stages[section->stage].fadeOut);
    section->root->chncd(section->stage);
}

long CoreProg::getod(short index, short stage) const
{
    return ofStage(sections, index, stage, [](const CoreHloc::Stage& stage) { return stage.length; });
}

long CoreProg::getib(short index, short stage, bool longest) const
{
    return ofStage(sections, index, stage,
                   [&](const CoreHloc::Stage& stage) { return longest ? stage.longest : stage.shortest; });
}

CoreProg::CoreHloc::Kept CoreProg::kept(short index)
{
    const CoreHloc& section = sections[index];
    const auto saved = [](const CoreHloc::Stage& stage) {
        return CoreHloc::Saved{stage.length, stage.fadeOut};
    };
    const CoreHloc* hybrid = index == 0 ? hybridRest() : nullptr;
    const bool waits = section.afterReload && !hybrid;
    return {section.forceBlockStage,
            {saved(section.stages[0]),
             waits ? *section.afterReload : saved((hybrid ? *hybrid : section).stages[1])}};
}

void CoreProg::rememberAsRead(short index)
{
    const short inFile = index == restNumber() ? 0 : index;
    if (CoreHloc& section = sections[inFile]; !section.asRead)
        section.asRead = kept(inFile);
}

void CoreProg::takeAsRead(short index)
{
    sections[index].asRead.reset();
    sections[index].elementAsRead.reset();
}

bool CoreProg::setod(short index, short stage, long length)
{
    CoreHloc* section = presentAt(sections, index);
    if (!section)
        return false;
    rememberAsRead(index);
    int wanted[2] = {};
    if (stage == 0 || stage == 1) {
        wanted[stage] = CoreButl::toint(length);
        wanted[1 - stage] = section->stages[1 - stage].length;
    }
    const auto stages = section->stages;
    const int block = section->block, paddedLength = section->paddedLength;
    if (!setnp(*section, wanted[0], wanted[1]))
        return false;
    try {
        makeRoom(*section);
    } catch (...) {    // out of memory: the buffers are unchanged, so restore their lengths
        section->stages = stages;
        section->block = block;
        section->paddedLength = paddedLength;
        throw;
    }

    if (CoreHloc* hybrid = hybridRest(); hybrid && index == 0) {
        cpyir(*hybrid, *section);
        trsir(*hybrid, section->stages[0].length);
        makeRoom(*hybrid);
    }
    return true;
}

long CoreProg::getco(short index) const
{
    return ofStage(sections, index, 1, [](const CoreHloc::Stage& stage) { return stage.fadeOut; });
}

long CoreProg::getmo(short index) const
{
    const CoreHloc* section = presentAt(sections, index);
    return section ? section->stages[1].length - std::max(section->offset, section->fadeIn) : 0;
}

void CoreProg::setco(short index, long length)
{
    CoreHloc* section = presentAt(sections, index);
    const int fadeOut = CoreButl::toint(std::max(std::min(length, getmo(index)), 1L));
    if (!section || fadeOut == section->stages[1].fadeOut)
        return;
    rememberAsRead(index);
    section->stages[1].fadeOut = fadeOut;
    if (section->stage == 1)
        setot(index, 1);
}

void CoreProg::setn3(short index, bool force)
{
    if (CoreHloc* section = presentAt(sections, index)) {
        rememberAsRead(index);
        section->forceBlockStage = force;
    }
}

bool CoreProg::getn3(short index) const
{
    const CoreHloc* section = presentAt(sections, index);
    return section && section->forceBlockStage;
}

void CoreProg::setsp(short set, bool heard)
{
    if (CoreHloc* first = presentAt(sections, 0))
        first->root->setcc(set, heard);
}

void CoreProg::dropMix()
{
    if (CoreHloc* first = presentAt(sections, 0))
        first->root->drop();
}

std::optional<CoreVctr::FilePart> CoreProg::getrz(const CoreAnsx& name) const
{
    std::optional<CoreVctr::FilePart> part;
    for (short i = 0; i < sectionCount; ++i)
        forResponses(sections[i], [&](const CoreVctr::Element& element) {
            if (element.response.samples && itemKey(element.file) == itemKey(name))
                part = element.response.part;
        });
    return part;
}

void CoreProg::cpyir(const CoreHloc& to, const CoreHloc& from)
{
    std::vector<const StereoBuffer*> sources;
    forResponses(
        from, [&](const CoreVctr::Element& element) { sources.push_back(element.response.samples.get()); });
    forResponses(to, [&, next = sources.begin()](const CoreVctr::Element& element) mutable {
        const StereoBuffer& source = **next++;
        const StereoBuffer& target = *element.response.samples;
        const long length = std::min(source.size(), target.size());
        for (int channel : {0, 1})
            CoreCnvl::copy1(Stereo(target)[channel], Stereo(source)[channel], length, 0, false);
    });
}

void CoreProg::trsir(const CoreHloc& section, long count)
{
    forResponses(section, [&](const CoreVctr::Element& element) {
        const StereoBuffer& samples = *element.response.samples;
        for (int channel : {0, 1})
            CoreCnvl::copy1(Stereo(samples)[channel], nullptr, std::min(count, samples.size()), 0, false);
    });
}
