#include "CoreDsgt.h"

#include "CoreButl.h"
#include "Levels.h"
#include "PanelRecords.h"

#include <algorithm>

namespace {

constexpr int selector = 0, valueControl = 1, secondControl = 2;    // numbers of the program's controls

}

CoreDsgt::CoreDsgt(CoreSptr<CoreDsbf> buffer, CoreSptr<CoreVdsp> engine, CorePpwr* instance)
    : buffer(std::move(buffer)), engine(std::move(engine)), instance(instance)
{
}

void CoreDsgt::reset(int count, bool newAlternate, bool newLinked, int newFont)
{
    selectors.clear();
    for (int i = 0; i < count; ++i)
        selectors.emplace_back(std::make_shared<CoreDstx>())->init_(buffer, engine, instance);

    alternate = newAlternate;
    linked = newLinked;
    font = newFont;
    picked = -1;
    constexpr int controls = 8;
    for (int control = 0; control < controls; ++control)
        engine->setbb(Property::switchBank, alternate, At(control));
    if (linked)
        engine->setbd(Property::validInUse, -1, At(selector));
}

CoreSptr<CoreDstx> CoreDsgt::gettx(int index) const
{
    return index >= 0 && index < std::ssize(selectors) ? selectors[index] : nullptr;
}

int CoreDsgt::ct2tx(double control) const
{
    const int count = static_cast<int>(selectors.size());
    const int index = CoreButl::toint(count * toUnipolar(control));
    return std::clamp(index, 0, std::max(count - 1, 0));
}

double CoreDsgt::tx2ct(int index) const
{
    return CoreButl::flush(2 * (index + 0.5) / static_cast<double>(selectors.size()) - 1);
}

void CoreDsgt::pick(int index)
{
    if (const auto before = gettx(picked))
        before->setmx(-1, false);
    selectors[index]->setmx(valueControl, true);
    selectors[index]->setam(secondControl, alternate);
    picked = index;
}

void CoreDsgt::draw_()
{
    if (linked && !selectors.empty())
        if (const int index = ct2tx(engine->getbd(Property::storedInUse, At(selector))); index != picked)
            pick(index);
    for (int i = 0; i < std::ssize(selectors); ++i) {
        selectors[i]->updte();
        selectors[i]->draw_(linked && i == picked ? font : -1);
    }
}

void CoreDsgt::focus(int x, int y, bool arm)
{
    for (int i = 0; linked && i < std::ssize(selectors); ++i)
        if (selectors[i]->ishre(x, y)) {
            focus(i);
            if (arm)
                selectors[i]->setar(true);
        }
}

void CoreDsgt::focus(int index)
{
    if (linked)
        engine->setbd(Property::validInUse, tx2ct(index), At(selector));
}

void CoreDsgt::unarm()
{
    for (const auto& each : selectors)
        if (linked)
            each->setar(false);
}

void CoreDsgt::setmx(int index, int control)
{
    if (const auto found = gettx(index))
        found->setmx(control, false);
}
