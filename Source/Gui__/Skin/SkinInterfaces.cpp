#include "CoreButl.h"
#include "SkinSections.h"

#include <map>

// In the host's order, sliders with an "ORDER" come first, sorted by that number. All other sliders follow,
// sorted by their numbers.
void readInterfaces(SkinElement skin, CoreSkel& panel)
{
    const SkinElement section = skin["IFACES"];
    if (!section)
        return;

    std::multimap<CoreAnsx, CoreIflc> sorted;
    for (int slider = 0; slider < CoreIfmp::count; ++slider) {
        const SkinElement element = section[CoreAnsx("IFACE") + (slider + 1)];
        const CoreAnsx order = element.text("ORDER");
        const CoreAnsx key =
            order == "" ? "Z" + CoreButl::lpad_(slider + 1, 20, '0') : "A" + CoreButl::lpad_(order, 20, '0');
        sorted.insert(
            {key,
             {slider, element.text("IFACENAME"), element.number("DEFAULTVALUE", CoreIflc().defaultValue)}});
    }

    CoreIfmp& map = *panel.interfaces;
    int position = 0;
    for (auto& [key, parameter] : sorted) {
        map.positions[parameter.index] = position;
        map.byPosition[position++] = std::move(parameter);
    }
}
