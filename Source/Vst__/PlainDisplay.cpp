#include "PlainDisplay.h"

#include "CoreLog_.h"

PlainDisplay::PlainDisplay(const PanelParts& panel)
    : CoreTthh(true), view(std::make_shared<CoreVdsp>(panel.engine, panel.skin->getsk()->edit)),
      messages(panel.queue)
{
    Resume();
}

PlainDisplay::~PlainDisplay()
{
    Terminate();
    wake.SetEvent();
    WaitFor();
}

void PlainDisplay::updte(bool, bool)
{
    for (const auto kind : {CoreDspc::CoreMslc::click, CoreDspc::CoreMslc::state})
        messages->clrms(kind, -1);
}

void PlainDisplay::loadp(int number, short midiChannel)
{
    std::lock_guard hold(noting);
    program = Command{.program = number, .midiChannel = midiChannel, .nextStep = "READPROGRAM"};
    wake.SetEvent();
}

void PlainDisplay::setdr(const CoreAnsx& nextStep)
{
    std::lock_guard hold(noting);
    reload = Command{.nextStep = nextStep};
    wake.SetEvent();
}

std::optional<PlainDisplay::Command> PlainDisplay::next()
{
    std::lock_guard hold(noting);
    return std::exchange(program ? program : reload, {});
}

void PlainDisplay::Execute()
{
    while (!terminated) {
        wake.WaitFor(100);
        try {
            while (const auto command = next())
                run(*command);
        } catch (const CoreAnsx& error) {
            CoreLog_::loger("Program not loaded: " + error, 1);
        }
    }
}

void PlainDisplay::run(const Command& command)
{
    const auto say = [this](const CoreAnsx& name, const CoreAnsx& value) {
        view->setbs(223, name);
        view->setbs(224, value);
    };
    std::unique_lock hold(engineLock);
    if (view->getbb(342))
        return;    // nothing is loaded before the engine has booted
    view->setbv(225);
    say("LOADED", "LOADED:");
    say("LOADING", "LOADING:");
    if (command.program) {
        say("NEWPROGRAM", *command.program);
        say("MIDICHANNEL", CoreAnsx(static_cast<int>(command.midiChannel)));
    }
    say("ACTION", "PROG");
    say("NEXTSTEP", command.nextStep);

    constexpr int stepsAtMost = 1000;
    for (int step = 0; step < stepsAtMost && !view->getbb(226); ++step) {
        hold.unlock();
        hold.lock();
    }
}
