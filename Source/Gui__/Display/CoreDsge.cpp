#include "CoreDsge.h"

#include "PanelRecords.h"

#include <algorithm>

CoreDsge::CoreDsge(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreDspc> queue, CorePpwr* instance)
    : buffer(std::move(buffer)), queue(std::move(queue)), instance(instance)
{
}

void CoreDsge::reset(int count)
{
    fields.clear();
    for (int i = 0; i < count; ++i)
        fields.emplace_back(std::make_shared<CoreDsed>())->init_(buffer);
}

CoreSptr<CoreDsed> CoreDsge::gettx(int index) const
{
    return index >= 0 && index < std::ssize(fields) ? fields[index] : nullptr;
}

void CoreDsge::draw_()
{
    const std::string keys = takeKeys();
    for (const auto& field : fields) {
        if (field->getar())
            field->updte(keys);
        field->draw_();
    }
}

std::string CoreDsge::takeKeys()
{
    constexpr int second = 33;    // passes in a second, at the panel's usual rate
    std::string keys;
    CoreDspc::CoreMslc message;
    while (capture && queue->getms(CoreDspc::CoreMslc::key, message, false, -1))
        keys += static_cast<char>(message.value);
    if (!keys.empty())
        passesToWait = keys.find(CoreDsed::enter) == std::string::npos ? second : 1;
    return keys;
}

// After a key has disarmed a field, the display keeps receiving the typed keys for a short time, and drops
// them. Otherwise the host would receive the rest of a text that is too long for the field.
void CoreDsge::endPass()
{
    if (capture && std::ranges::none_of(fields, &CoreDsed::getar)) {
        takeKeys();
        if (passesToWait-- <= 0)
            setCapture(false);
    }
    if (!capture)
        queue->clrms(CoreDspc::CoreMslc::key, -1);
}

void CoreDsge::focus(int column, int row, bool pressed)
{
    if (!pressed || (column == 0 && row == 0))
        return;
    bool hit = false;
    for (const auto& field : fields) {
        const bool here = field->ishre(column, row);
        field->setar(here);
        hit = hit || here;
    }
    setCapture(hit);
}

void CoreDsge::release()
{
    for (const auto& field : fields)
        field->setar(false);
}

void CoreDsge::setCapture(bool on)
{
    if (capture == on)
        return;
    capture = on;
    passesToWait = 0;
    publishRecord(instance, PanelProperty::keyboard, static_cast<uint8_t>(on));
}
