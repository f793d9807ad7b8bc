/*
 * Carries one value per update from a source or number through a shared slot into a source at the
 * other end; both ends must name the same slot.
 */
#include "CoreConn.h"

CoreConn::CoreConn(CoreSptr<DataSrce> sources, CoreSptr<CoreVcsy> slots)
    : sources(std::move(sources)), slots(std::move(slots)), value(-1, 1, this->sources)
{
}

void CoreConn::setvl(int newSlot, const CoreAnsx& written, const CoreAnsx& targetKey)
{
    connected = slots != nullptr;
    writes = written != "0";
    slot = static_cast<short>(newSlot);
    if (writes)
        value.setsr(written, -1, 1);
    else
        target = sources->getsc(targetKey);
}

void CoreConn::setvl()
{
    // A reading end leaves the slot alone, because its content belongs to the writing end.
    if (connected && writes)
        slots->clear(slot);
    connected = false;
}

void CoreConn::updte()
{
    if (!connected)
        return;
    if (writes)
        slots->put__(slot, value.getvl());
    else
        target->setvl(slots->get__(slot));
}
