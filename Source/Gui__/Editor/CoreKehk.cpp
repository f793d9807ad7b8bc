#include "CoreKehk.h"

#include "CoreDspc.h"
#include "PanelRecords.h"

CoreKehk::CoreKehk(CoreSptr<CoreFrme> frame, CorePpwr* instance) : frame(std::move(frame)), instance(instance)
{
}

CoreKehk::~CoreKehk()
{
    frame->endTyping();
}

void CoreKehk::updte()
{
    uint8_t wanted = 0;
    if (!readRecord(instance, PanelProperty::keyboard, wanted) || !wanted) {
        frame->captureKeys({});
        return;
    }
    frame->captureKeys([instance = instance](int key) {
        using Message = CoreDspc::CoreMslc;
        writeRecord(instance, PanelProperty::message, Message{.kind = Message::key, .value = key});
    });
}
