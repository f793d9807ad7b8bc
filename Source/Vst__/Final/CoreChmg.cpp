#include "CoreChmg.h"

#include "CoreButl.h"
#include "CoreFsys.h"
#include "Files.h"

#include <mutex>

namespace {

const std::string mark("NOCHUNK", 8);    // includes its closing zero

}

CoreChmg::CoreChmg(CoreSptr<CoreDdst> engine, int type)
    : engine(std::move(engine)), type(type), stateFiles(this->engine->getbs(Property::stateFile))
{
}

CoreChmg::Form CoreChmg::formOf(bool forStateFile) const
{
    switch (type) {
    case 0:
    case 1:
        return {.tag = forStateFile ? 2 : 0};
    case 2:
        return {.tag = 2};
    case 3:
    case 4:
        return {.engineType = type, .lazy = true, .tag = type};
    case 5:
        return {.engineType = 6, .lazy = true, .withoutMenus = true};
    case 6:
        if (forStateFile)
            return {.engineType = 4, .lazy = true, .tag = 4};
        return {.engineType = 6, .lazy = true};
    }
    return {};
}

std::string CoreChmg::getck(bool forStateFile, const std::vector<ProgramRequests::Request>& toCome)
{
    const Form form = formOf(forStateFile);

    std::lock_guard hold(asking);
    if (form.withoutMenus)
        engine->setbb(Property::stateNamesProgram, false);
    if (form.engineType)
        engine->setbi(Property::nextStateType, form.engineType);
    for (const auto& request : toCome)
        engine->setbi(Property::nextStateProgram, request.program, At(-1, request.midiChannel()));
    const CoreAnsx state = engine->getck(form.lazy, form.withoutMenus);
    if (state == "")
        return {};
    const std::string bytes(state.c_str(), state.Length() + 1);
    return form.tag ? wrapped(bytes, form.tag) : bytes;
}

std::string CoreChmg::wrapped(const std::string& state, int tag)
{
    CoreVfle memory(mark);
    memory.vseek(memory.size());
    if (!CoreFsys::setem(state.data(), state.size(), memory, tag, ArchiveChecksum::crc32, true))
        return {};
    return {memory.data(), static_cast<size_t>(memory.size())};
}

void CoreChmg::setck(const char* bytes, long size)
{
    std::lock_guard hold(asking);
    if (const auto state = unwrapped({bytes, static_cast<size_t>(size)}))
        engine->setck(CoreButl::safes(state->data(), static_cast<int>(state->size())));
}

std::optional<std::string> CoreChmg::unwrapped(const std::string& state)
{
    if (!state.starts_with(mark) || state.find_first_not_of('\0', mark.size()) == std::string::npos)
        return state;
    CoreVfle memory(state);
    memory.vseek(mark.size());
    CoreAnsx tag;
    const auto text = CoreFsys::getem(memory, tag);
    if (!text)
        return {};
    const bool isState = text->size() > 0 && tag.ToInt() >= 2 && tag.ToInt() <= 4;
    return isState ? text->rest() : state;
}

void CoreChmg::doup_()
{
    const short request = engine->getbh(Property::stateFileNumber);
    if (request == 0)
        return;
    engine->setbh(Property::stateFileNumber, 0);

    const CoreAnsx path = CoreButl::rnfle(stateFiles, CoreAnsx(std::abs(request)), false);
    if (request < 0) {
        const std::string state = getck(true);
        if (state.empty() || !replaceFile(path, state))
            CoreLog_::loger("State not saved: " + path, 1);
    } else if (const auto state = readFile(path)) {
        engine->setbb(Property::firstLazyRate, false);
        setck(state->data(), state->size());
    }
}
