#include "CoreKehk.h"

#include "CoreDspc.h"
#include "PanelRecords.h"

CoreKehk::CoreKehk(CoreSptr<CoreFrme> frame, CorePpwr* effect) : frame(std::move(frame)), effect(effect) {}

CoreKehk::~CoreKehk()
{
    frame->endTyping();
}

void CoreKehk::updte()
{
    uint8_t wanted = 0;
    if (!readRecord(effect, PanelProperty::keyboard, wanted) || !wanted) {
        frame->captureKeys({});
        return;
    }
    frame->captureKeys([effect = effect](int key) {
        using Message = CoreDspc::CoreMslc;
        writeRecord(effect, PanelProperty::message, Message{.kind = Message::key, .value = key});
    });
}
