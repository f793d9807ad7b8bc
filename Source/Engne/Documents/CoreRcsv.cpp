#include "CoreRcsv.h"

#include "CoreButl.h"

#include <algorithm>

bool CoreRcsv::open_(const CoreAnsx& name)
{
    bool found;
    const CoreAnsx content = files->getas(name, found);
    text = found ? content : CoreAnsx();
    return found;
}

long CoreRcsv::getdr() const
{
    return std::ranges::count(text.str(), ';');
}

long CoreRcsv::getdt(CoreArry<double>& values) const
{
    values.init_(static_cast<unsigned>(getdr()));
    const char* value = text.c_str();
    for (double& number : values) {
        const char* end = value + std::string_view(value).find(';');
        number = CoreAnsx(value, end - value).ToDouble();
        value = end + 1;
    }
    return values.size();
}

double CoreRcsv::getdt() const
{
    CoreArry<double> values;
    getdt(values);
    return values[0];
}

CoreAnsx CoreRcsv::crtcn(const double* values, long count)
{
    std::string result;
    for (long i = 0; i < count; ++i)
        result += CoreAnsx::_FloatToStrF(values[i], 0, 0, 16).str() + ";\n";
    return result;
}

bool CoreRcsv::wfile(const CoreAnsx& name, const double* values, long count, bool append)
{
    const CoreAnsx content = crtcn(values, count);
    return CoreButl::logbu(files->getdt() + name, content.c_str(), content.Length(), append);
}

void CoreRcsv::wval_(const CoreAnsx& name, DataCollector* collector, double value, bool toFile)
{
    if (toFile)
        wfile(name, &value, 1, false);
    if (!collector)
        return;
    const CoreAnsx content = crtcn(&value, 1);
    collector->addit(name, content.Length(), content.c_str());
}
