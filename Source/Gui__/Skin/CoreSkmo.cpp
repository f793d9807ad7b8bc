#include "CoreSkmo.h"

#include "CoreButl.h"
#include "NoValue.h"

#include <algorithm>
#include <cmath>
#include <mutex>

bool isGiven(const CoreAnsx& name)
{
    return hasValue(name) && name != CoreButl::sCnull;
}

namespace CoreSkmd {

int CorePrlc::detents() const
{
    const auto graphic = std::find(graphicNumbers.begin(), graphicNumbers.end(), selectedGraphic);
    return graphic == graphicNumbers.end() ? -1 : detentsOfGraphic[graphic - graphicNumbers.begin()];
}

int CorePrlc::stateAt(double value) const
{
    const int lastDetent = detents() - 1;
    return lastDetent < 1 ? sequence : sequence + CoreButl::toint(std::floor(value * lastDetent + 0.5));
}

double cnvsl(const CorePrlc& slider, double value, bool mirror)
{
    const int detents = slider.detents();
    if (detents == 1)
        value = 0;
    else if (detents > 1)
        value = std::floor(value * (detents - 1) + 0.5) / (detents - 1);
    return slider.reversed && mirror ? 1 - value : value;
}

void CoreSkmo::adddb(const CoreAnsx& name, iCdynbittypes type, bool takeData, int size, const char* data,
                     const CoreAnsx& extra)
{
    const CoreAnsx key = CoreButl::getky(name);
    if (key.Length() == 0)
        return;

    std::lock_guard hold(lock);
    const auto [place, isNew] = pictures.try_emplace(key);
    CoreDblc& picture = place->second;
    if (isNew) {
        picture.key = key;
        picture.type = type;
        picture.extra = extra;
        return;
    }

    const bool wasPending = picture.pending;
    picture.pending = (wasPending || takeData) && size > 0;
    if (picture.pending) {
        picture.data = std::make_shared<CoreDblc::Bytes>(data, data + size);
        picture.extra = extra;
        picturesChanged |= !wasPending;
    }
}

std::vector<CoreDblc> CoreSkmo::getdb(bool lockHeld)
{
    std::unique_lock hold(lock, std::defer_lock);
    if (!lockHeld)
        hold.lock();

    std::vector<CoreDblc> taken;
    for (auto& [key, picture] : pictures)
        if (std::exchange(picture.pending, false))
            taken.push_back(picture);
    picturesChanged = false;
    return taken;
}

bool CoreSkmo::isdbl()
{
    std::lock_guard hold(lock);
    return picturesChanged;
}

}
