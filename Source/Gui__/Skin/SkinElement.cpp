#include "SkinElement.h"

#include <algorithm>
#include <cmath>

const CoreNode* SkinElement::toLookUp(const CoreAnsx& name) const
{
    if (lookUps)
        (*lookUps)[node].insert(name.str());
    return node;
}

SkinElement SkinElement::operator[](const CoreAnsx& name) const
{
    return {has(name) ? node->getcd(name) : nullptr, lookUps};
}

bool SkinElement::has(const CoreAnsx& name) const
{
    return toLookUp(name) && node->exslc(name);
}

CoreAnsx SkinElement::text(const CoreAnsx& name, const CoreAnsx& absent) const
{
    return CoreNode::gtnls(toLookUp(name), name, absent);
}

bool SkinElement::flag(const CoreAnsx& name, bool absent) const
{
    return CoreNode::gtnlb(toLookUp(name), name, absent);
}

int SkinElement::whole(const CoreAnsx& name, int absent) const
{
    return CoreNode::gtnli(toLookUp(name), name, absent);
}

short SkinElement::number16(const CoreAnsx& name, short absent) const
{
    return static_cast<short>(whole(name, absent));
}

double SkinElement::number(const CoreAnsx& name, double absent) const
{
    const double value = CoreNode::gtnld(toLookUp(name), name, absent);
    return std::isfinite(value) ? value : absent;
}

int SkinElement::pixels(const CoreAnsx& name, int absent) const
{
    return std::clamp(whole(name, absent), -32767, 32767);
}

SkinPoint SkinElement::point(const CoreAnsx& name) const
{
    return {pixels(name + "X"), pixels(name + "Y")};
}

SkinArea SkinElement::area(const CoreAnsx& name) const
{
    return {pixels(name + "MINX"), pixels(name + "MINY"), pixels(name + "MAXX"), pixels(name + "MAXY")};
}

std::vector<SkinElement> SkinElement::all(const CoreAnsx& name) const
{
    std::vector<SkinElement> found;
    if (toLookUp(name))
        for (const CoreNode& child : node->getcn())
            if (sameName(child.gettx(), name))
                found.push_back({&child, lookUps});
    return found;
}

std::vector<SkinElement> SkinElement::allExactly(const CoreAnsx& name) const
{
    std::vector<SkinElement> found = all(name);
    std::erase_if(found, [&](SkinElement element) { return element.node->gettx() != name; });
    return found;
}

std::vector<short> SkinElement::numbersExactly(const CoreAnsx& name) const
{
    std::vector<short> numbers;
    for (const SkinElement element : allExactly(name))
        if (element.node->getvl() != "")
            numbers.push_back(static_cast<short>(element.node->getvl().ToInt()));
    return numbers;
}
