#include "CoreDlex.h"

#include "CoreButl.h"
#include "CoreLog_.h"
#include "Files.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char* codeSuffix = "macx64";    // if DLBASE is Code.bin, the code is in item Codemacx64.bin
constexpr const char* controlPrefix = "MIX";
constexpr size_t outputsAtMost = 65'536;

CoreAnsx codeOf(const CoreNode& setup)
{
    return CoreButl::rnfle(setup.getls("DLBASE"), codeSuffix, false);
}

}

std::vector<CoreAnsx> CoreDlex::itemsOf(const CoreNode& setup)
{
    std::vector<CoreAnsx> items{codeOf(setup)};
    const auto add = [&](const CoreNode& node, std::initializer_list<const char*> keys) {
        for (const char* key : keys)
            if (const CoreAnsx item = node.getls(key); item != "")
                items.push_back(item);
    };
    add(setup, {"DLTEMPLATE", "DLTEMPLATEOVERRIDE", "DLTEMPLATEROUTING"});
    if (const CoreNode* models = setup.getcd("SETUP"))
        for (const CoreNode& model : models->getcn())
            add(model, {"ORIGINALFILENAME", "DLTEMPLATEOVERRIDE"});
    return items;
}

CoreDlex::CoreDlex(const CoreAnsx& path, int threshold, int periodMicroseconds, CoreSptr<CoreDlmg> manager)
    : manager(std::move(manager))
{
    try {
        read(path, threshold, periodMicroseconds);
    } catch (const CoreAnsx& error) {    // a malformed document
        CoreLog_::loger("No neural models: " + error, 1);
        valid = false;
    }
}

void CoreDlex::read(const CoreAnsx& path, int thresholdDecibels, int periodMicroseconds)
{
    if (path == "" || !isFile(path))
        return;
    threshold = std::pow(10, thresholdDecibels * 0.05);
    archive = std::make_unique<CoreFsys>(std::make_shared<CorePool>());
    archive->loada(path);

    CoreXml_ rom = document(sCromname);
    if (!rom.getrt() || !rom.getrt()->getcd("DLSETUP"))
        return;
    const CoreNode& setup = *rom.getrt()->getcd("DLSETUP");
    analysisMicroseconds = CoreButl::toint(CoreNode::gtnld(&setup, "DLAQTIME", 0) * CoreButl::dCu);
    if (analysisMicroseconds > 0)
        windowsPerPeriod = std::max(1, periodMicroseconds / analysisMicroseconds);
    features = FeatureImage::described(setup);
    workChannels = CoreNode::gtnli(&setup, "DLCHWKPX", 0);
    codeImage = codeOf(setup);

    const CoreNode* list = setup.getcd("SETUP");
    if (!list)
        return;
    crtol(overrides.emplace_back(), setup.getls("DLTEMPLATEOVERRIDE"));
    readRouting(setup.getls("DLTEMPLATEROUTING"));
    CoreXml_ outline = document(setup.getls("DLTEMPLATE"));
    if (const CoreNode* program = outline.getrt() ? outline.getrt()->getcd("PROGRAM") : nullptr)
        for (const CoreAnsx& output : pstmp(*program))
            if (outputs.size() < outputsAtMost)
                outputs.push_back(output);
    readModels(*list);
    valid = true;
}

// Reads a document of the archive. A missing item gives an empty document.
CoreXml_ CoreDlex::document(const CoreAnsx& item)
{
    CoreXml_ document;
    const int number = item == "" ? -1 : archive->getit(item);
    document.getfc(number < 0 ? CoreAnsx() : archive->ct2as(number));
    return document;
}

void CoreDlex::readModels(const CoreNode& list)
{
    for (const CoreNode& entry : list.getcn()) {
        if (entry.gettx() != "PROGRAM")
            continue;
        Model model{.data = CoreNode::gtnls(&entry, "ORIGINALFILENAME", "0")};
        if (const CoreAnsx own = entry.getls("DLTEMPLATEOVERRIDE");
            own != "" && crtol(overrides.emplace_back(), own))
            model.overrides = overrides.size() - 1;
        models.emplace(CoreButl::getky(CoreButl::setfx(entry.getls("FILENAME"), "")), model);
    }
}

void CoreDlex::readRouting(const CoreAnsx& item)
{
    CoreXml_ routing = document(item);
    const CoreNode* program = routing.getrt() ? routing.getrt()->getcd("PROGRAM") : nullptr;
    if (program)
        for (const CoreAnsx& control : pstmp(*program))
            routes.emplace(control, program->getls(control));
}

bool CoreDlex::crtol(Overrides& values, const CoreAnsx& item)
{
    CoreXml_ fixed = document(item);
    if (!fixed.getrt())
        return false;
    if (const CoreNode* program = fixed.getrt()->getcd("PROGRAM"))
        for (const CoreAnsx& control : pstmp(*program))
            values.emplace(control, program->getld(control));
    return true;
}

// Returns the names of a program's controls, such as "MIX12", sorted by the first five digits of the number.
// Equal numbers keep their order.
std::vector<CoreAnsx> CoreDlex::pstmp(const CoreNode& program)
{
    std::multimap<CoreAnsx, CoreAnsx> sorted;
    const std::string prefix = controlPrefix;
    for (const CoreNode& child : program.getcn())
        if (child.gettx().str().starts_with(prefix)) {
            const std::string number = child.gettx().str().substr(prefix.size());
            sorted.emplace(CoreButl::lpad_(number.empty() ? " " : number, 5, '0'), child.gettx());
        }
    std::vector<CoreAnsx> controls;
    for (auto& [key, control] : sorted)
        controls.push_back(std::move(control));
    return controls;
}
