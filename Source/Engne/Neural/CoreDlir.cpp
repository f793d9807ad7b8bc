#include "CoreDlir.h"

#include "CoreButl.h"
#include "FileSource.h"

namespace {

std::string contentOf(CoreFsys& archive, const CoreAnsx& name)
{
    const int item = archive.getit(CoreButl::getky(name));
    const auto content = item < 0 ? nullptr : archive.getct(item);
    return content ? wholeContent(*content).value_or("") : "";
}

}

bool CoreDlir::load_(CoreFsys& archive, const CoreAnsx& image, const CoreSptr<CoreDlmg>& manager)
{
    if (instance)
        return true;
    const std::string code = contentOf(archive, image);
    if (code.empty())
        return false;
    module = std::make_unique<CoreDlls>(code.data(), static_cast<int>(code.size()), manager);
    if (module->getpd(CoreDlls::newInstance))
        instance = module->newi4();
    for (const int entry :
         {CoreDlls::deleteInstance, CoreDlls::version, CoreDlls::loadModel, CoreDlls::predict})
        module->getpd(entry);    // looks up the function, so that it can be called
    return instance != 0;
}

bool CoreDlir::loadm(CoreFsys& archive, const CoreAnsx& data, const int (&setup)[4])
{
    const std::string model = data == "0" ? "" : contentOf(archive, data);
    return !model.empty() &&
           module->loai4(instance, setup, model.data(), static_cast<int>(model.size())) != 0;
}

bool CoreDlir::prdct(const std::vector<float>& input, std::vector<float>& output)
{
    return module->prdi4(instance, input.data(), static_cast<int>(input.size()), output.data(),
                         static_cast<int>(output.size())) != 0;
}

void CoreDlir::delte()
{
    if (instance)
        module->deli4(std::exchange(instance, 0));
}
