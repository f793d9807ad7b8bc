#pragma once

#include "CorePrcs.h"
#include "CoreTthh.h"

#include <functional>

// Runs commands on the processor of one chain, on a thread of its own, so that an engine has all its chains
// at work at once: it calls syncr on each, gives each one command, and then calls syncw on each. A processor
// has only one at a time, which alone hears its `attention`.
class CoreTprc final : public CoreTthh {
public:
    explicit CoreTprc(CorePrct& processor);    // which outlives it
    ~CoreTprc() override;

    void syncr();                           // waits until the last command has run; exactly one has to follow
    void syncw();                           // waits until that has run
    bool valid() const { return given; }    // has one followed?
    void Terminate() override;

    // The commands. They return at once.
    void getbb(Property::Flag id, const CorePrcs::CoreBnst* context = nullptr);
    void setbb(Property::Flag id, bool newValue, const CorePrcs::CoreBnst* context = nullptr);
    void setck(const CoreAnsx& text, bool later, bool isPart);

    bool value = false;    // that getbb has read; false when that failed

private:
    void give(std::function<void()> newCommand);
    void Execute() override;

    CorePrcs& processor;
    CoreSmph busy;    // taken by syncr, given back when the command has run
    std::function<void()> command;
    std::atomic<bool> waits = false;    // the command, for this thread
    bool given = false;
};
