#pragma once

#include "CorePrcs.h"
#include "CoreTthh.h"

#include <functional>

// Runs commands on the processor of one chain, on a thread of its own, so that all chains of an engine can
// work at once: the engine calls syncr on each chain's CoreTprc, gives each one a command, and then calls
// syncw on each. A processor has only one CoreTprc at a time, as only one thread may wait for
// CorePrcs::attention.
class CoreTprc final : public CoreTthh {
public:
    explicit CoreTprc(CorePrct& processor);    // the processor must live longer
    ~CoreTprc() override;

    void syncr();    // waits until the last command has run; exactly one new command has to follow
    void syncw();    // waits until the new command has run
    bool valid() const { return given; }    // returns whether there was a new command since syncr
    void Terminate() override;

    // The commands. These calls return at once, before the command has run.
    void getbb(Property::Flag id, const CorePrcs::CoreBnst* context = nullptr);
    void setbb(Property::Flag id, bool newValue, const CorePrcs::CoreBnst* context = nullptr);
    void setck(const CoreAnsx& text, bool later, bool isPart);

    bool value = false;    // result of getbb; false if that failed

private:
    void give(std::function<void()> newCommand);
    void Execute() override;

    CorePrcs& processor;
    CoreSmph busy;    // locked by syncr, unlocked when the command has run
    std::function<void()> command;
    std::atomic<bool> waits = false;    // whether a command waits for the thread
    bool given = false;
};
