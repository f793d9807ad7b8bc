#include "CoreSrce.h"

#include "NoValue.h"

#include <algorithm>

namespace {

constexpr std::nullopt_t kept = std::nullopt;

// Sources whose keys are one name with rising numbers ("LFO1" to "LFO4"), or a single source without a
// number, for which `last` is 0.
struct Family {
    const char* name;
    int first, last;
    std::optional<double> resetValue;
    const char* label = "";
};

constexpr Family families[] = {
    {"OFF", 0, 0, -1},       {"LFO", 1, 4, -1},      {"FUN", 1, 8, 0},
    {"ENV", 1, 4, -1},       {"AMC", 1, 2, -1},      {"MIX", 1, 8, kept},
    {"LSTO", 0, 0, kept},    {"GAININ", 0, 0, kept}, {"GAINOUT", 0, 0, kept},
    {"EVF", 1, 4, -1},       {"DNM", 1, 2, -1},      {"PRM", 1, 12, -1},
    {"IN_L", 0, 0, -1},      {"IN_R", 0, 0, -1},     {"OUTL", 0, 0, -1},
    {"OUTR", 0, 0, -1},      {"BUS", 1, 8, -1},      {"RATELFO", 1, 4, kept, "RTELFO"},
    {"IN_P", 0, 0, kept},    {"OUTP", 0, 0, kept},   {"RAWFUN", 1, 4, -1},
    {"PRM", 13, 16, -1},     {"EAT", 1, 4, -1},      {"ERT", 1, 4, -1},
    {"EVF", 5, 5, -1},       {"EAT", 5, 5, -1},      {"ERT", 5, 5, -1},
    {"ECT", 1, 5, -1},       {"FUN", 9, 10, 0},      {"EVF", 6, 6, -1},
    {"FUN", 11, 12, 0},      {"RAWFUN", 5, 5, -1},   {"MIX", 9, 10, kept},
    {"DELAYER", 1, 1, kept}, {"EVF", 7, 8, kept},    {"FUN", 13, 24, kept},
    {"ON", 0, 0, 1},
};

CoreAnsx numbered(const char* name, int number)
{
    return number == 0 || *name == 0 ? CoreAnsx(name) : CoreAnsx(name) + CoreAnsx(number);
}

}

CoreSrce::CoreSrce(CoreAnsx key, CoreAnsx label)
    : key(std::move(key)), label(std::move(label)), fixed(this->key == DataSrce::sCoff), value(fixed ? -1 : 0)
{
}

const CoreAnsx& CoreSrce::getlb() const
{
    return hasValue(label) ? label : key;
}

DataSrce::DataSrce()
{
    for (const Family& family : families)
        for (int number = family.first; number <= family.last; ++number)
            sources.push_back(
                {std::make_shared<CoreSrce>(numbered(family.name, number), numbered(family.label, number)),
                 family.resetValue});
}

CoreSptr<CoreSrce> DataSrce::getsc(const CoreAnsx& key) const
{
    return getis(indexOf(key));
}

CoreSptr<CoreSrce> DataSrce::getis(int index) const
{
    return sources[index >= 0 && index < getgs() ? index : 0].source;
}

void DataSrce::getgi(std::vector<CoreAnsx>& labels, std::vector<CoreAnsx>& keys) const
{
    labels.clear();
    keys.clear();
    for (const Slot& slot : sources) {
        labels.push_back(slot.source->getlb());
        keys.push_back(slot.source->getky());
    }
}

bool DataSrce::isact(const CoreAnsx& key) const
{
    return indexOf(key) > 0;
}

bool DataSrce::isils(const CoreAnsx& key) const
{
    return key == "" || indexOf(key) >= 0;
}

void DataSrce::zero_()
{
    for (const Slot& slot : sources)
        if (slot.resetValue)
            slot.source->setvl(*slot.resetValue);
}

void DataSrce::read(std::vector<double>& values) const
{
    values.resize(sources.size());
    std::ranges::transform(sources, values.begin(), [](const Slot& slot) { return slot.source->getvl(); });
}

bool DataSrce::standAt(const std::vector<double>& values) const
{
    return std::ranges::equal(sources, values, {}, [](const Slot& slot) { return slot.source->getvl(); });
}

int DataSrce::indexOf(const CoreAnsx& key) const
{
    for (int i = 0; i < getgs(); ++i)
        if (sources[i].source->getky() == key)
            return i;
    return -1;
}
