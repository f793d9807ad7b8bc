#include "CoreTprc.h"

namespace {

// Copies a caller's context, which may no longer exist when the command runs.
auto copyOf(const CorePrcs::CoreBnst* context)
{
    return context ? std::optional(*context) : std::nullopt;
}

auto* pointerTo(const std::optional<CorePrcs::CoreBnst>& context)
{
    return context ? &*context : nullptr;
}

}

CoreTprc::CoreTprc(CorePrct& processor) : CoreTthh(true), processor(processor)
{
    Resume();
}

CoreTprc::~CoreTprc()
{
    Terminate();
    WaitFor();
}

void CoreTprc::syncr()
{
    busy.locks();
    given = false;
}

void CoreTprc::syncw()
{
    if (given)
        std::lock_guard wait(busy);
}

void CoreTprc::getbb(Property::Flag id, const CorePrcs::CoreBnst* context)
{
    give([this, id, context = copyOf(context)] { value = processor.getbb(id, pointerTo(context)); });
}

void CoreTprc::setbb(Property::Flag id, bool newValue, const CorePrcs::CoreBnst* context)
{
    give([this, id, newValue, context = copyOf(context)] {
        processor.setbb(id, newValue, pointerTo(context));
    });
}

void CoreTprc::setck(const CoreAnsx& text, bool later, bool isPart)
{
    give([this, text, later, isPart] {
        if (text != "")
            processor.setck(text, later, isPart);
    });
}

void CoreTprc::give(std::function<void()> newCommand)
{
    given = true;
    value = false;
    command = std::move(newCommand);
    waits = true;
    processor.attention.SetEvent();
}

void CoreTprc::Terminate()
{
    CoreTthh::Terminate();
    processor.attention.SetEvent();
}

void CoreTprc::Execute()
{
    constexpr int hour = 3'600'000;    // milliseconds; a new command wakes the thread
    while (!terminated) {
        processor.attention.WaitFor(hour);
        processor.logNewPeriod();
        if (!waits.exchange(false))
            continue;
        try {
            command();
        } catch (...) {    // a command must not end the process
        }
        busy.relse();
    }
}
