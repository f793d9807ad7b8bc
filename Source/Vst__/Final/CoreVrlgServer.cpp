#include "CoreVrlg.h"

// What an instance keeps of an engine on a server.

// With each program that somebody has chosen, the state is kept as the host's own.
void CoreVrlg::keepStateOfPrograms()
{
    CoreDdst& engine = *ofEngine.proxy;
    std::vector<int> programs(std::max<short>(engine.getbh(Property::chainCount), 0));
    for (short chain = 0; chain < std::ssize(programs); ++chain)
        programs[chain] = engine.getbi(Property::program, nullptr, chain);
    if (programs == keptPrograms || engine.getbb(Property::bypassedNow))    // one loads
        return;

    if (keepState())
        keptPrograms = std::move(programs);
}

void CoreVrlg::replaceLostServer()
{
    {
        const CoreDdst::Replacement silence(*ofEngine.proxy);
        root->replaceLostServer();
        setBlockSize(blockSize);
        ofEngine.proxy->setbb(Property::hasSideChain, hasSideChain);

        std::unique_lock hold(session.lock);
        const std::string state =
            session.state.empty() ? CorePrcs::sCemptyxml : session.state;    // which boots it, too
        hold.unlock();
        restore(state.data(), static_cast<int>(state.size()));
        for (int index = 0; index < hostParameters; ++index)
            handOver(index);
    }
    announceDelay();
}
