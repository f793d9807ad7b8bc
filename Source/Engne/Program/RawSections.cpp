#include "CoreEnvu.h"
#include "CoreLog_.h"
#include "ProgramSections.h"
#include "VectorTree.h"

namespace {

class RawTree final : public VectorTree {
public:
    RawTree(CoreProg& program, std::optional<CoreRvct::Publication> publication)
        : VectorTree(*program.services.files, program.setup.vectorFolder, program.rate, program.fileNames),
          program(program), publication(std::move(publication))
    {
    }

private:
    void readMore(SectionKeys& common, CoreVctr::Settings& vector) override;
    std::unique_ptr<CoreVctr> make(const CoreVctr::Settings& settings,
                                   std::vector<CoreVctr::Element> elements) override
    {
        return std::make_unique<CoreRvct>(program.treeServices(), settings, std::move(elements), publication);
    }

    const CoreProg& program;
    const std::optional<CoreRvct::Publication> publication;
};

void RawTree::readMore(SectionKeys& common, CoreVctr::Settings& vector)
{
    const auto period = [&](const char* name) {
        long microseconds = -1;
        common.truncated(name, microseconds, -1);
        return CoreButl::tpfup(program.rate, microseconds);
    };
    // Returns n if only every n-th update applies to a vector, or −1 if all do. n is the period `own` divided
    // by the period `unit`. Without `own`, n is the period in the key `otherwise`, in samples and undivided.
    const auto divider = [&](long own, long unit, const char* otherwise) {
        const long count = own > 0 ? std::max(own / std::max(unit, 1L), 1L) : period(otherwise);
        return count > 0 ? CoreButl::toint(count) : -1;
    };
    const long programPeriod = CoreButl::tpfup(program.rate, program.settings.programRate);
    const long vectorPeriod = period("VECTORPROGRAMRATE");
    vector.updateDivider = divider(vectorPeriod, programPeriod, "PROGRAMRATE");
    vector.childUpdateDivider =
        divider(period("VECTORSPOTOFFPROGRAMRATE"), vectorPeriod > 0 ? vectorPeriod : programPeriod,
                "SPOTOFFPROGRAMRATE");
}

void loadCurves(CoreProg& program, CoreProg::RAWLOC& raw, int number)
{
    CoreLog_::debug(CoreAnsx("starting raw ") + number, 2, 2);
    logTree(raw);
    struct Curve {
        CoreRvct& leaf;
        int index;
        CoreSptr<CoreWave> samples;
    };
    std::vector<Curve> curves;
    long longest = 1;
    for (CoreRvct* leaf : raw.leaves)
        for (int i = 0; i < std::ssize(leaf->getel()); ++i) {
            const CoreAnsx file = CoreAnsx("\"") + leaf->getel()[i].file + "\"";
            CoreEnvu reader(program.services.pool, program.services.files);
            const long length = reader.open_(leaf->getel()[i].file);
            if (length == 0)
                CoreLog_::logfl(file, 1);
            else
                CoreLog_::debug(CoreAnsx("opened ") + file + ":" + length, 3, 3);
            curves.push_back({*leaf, i, reader.getim()});
            longest = std::max(longest, length);
        }

    for (const Curve& curve : curves)
        curve.leaf.setre(curve.index, longest,
                         {curve.samples->getwv(0), static_cast<size_t>(curve.samples->getdm())});
    raw.root->chncp(longest);
    CoreLog_::debug(CoreAnsx("end raw ") + number, 2, 3);
}

}

void readRaws(CoreProg& program, const CoreNode& element)
{
    for (int i = 0; i < std::ssize(program.raws); ++i) {
        const CoreAnsx name = CoreAnsx("RAW") + (i + 1);
        auto keys = openSection(program, element, name);
        if (!keys.exists())
            continue;
        program.lastActive.raws = std::max(program.lastActive.raws, i);

        std::optional<CoreRvct::Publication> publication;
        if (keys.has("SINGLE")) {
            publication.emplace();
            keys.onlySource("SINGLE", publication->target);
            KeysLookedFor::addMoved(publication->target);
            keys.function("FUN", publication->functionKey, DataRgfn());
            keys.not0("DISABLEBOUNDS", publication->unbounded);
        }
        keys.mayHave({"FUN", "DISABLEBOUNDS"});
        plant(program.raws[i], RawTree(program, std::move(publication)).read(*element.getcd(name)));
    }
}

void CoreProg::starr()
{
    CoreLog_::debug("starting raw reader", 2, 5);
    for (int i = 0; i < std::ssize(raws); ++i) {
        if (!raws[i].present)
            continue;
        loadCurves(*this, raws[i], i + 1);
        for (CoreRfun& unit : units.rawFunctions)
            for (int list = 0; list < CoreRfun::iCsupportedraws; ++list)
                if (unit.getfr(list) == CoreAnsx("RAW") + (i + 1))
                    unit.setvl(list, raws[i].root->values());
    }
    for (CoreRfun& unit : units.rawFunctions)
        unit.chckv();
    for (CorePfun* clipper : {&units.clipper, &units.inputClipper})
        clipper->setsa();
}
