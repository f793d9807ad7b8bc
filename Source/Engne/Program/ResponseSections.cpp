#include "ProgramSections.h"
#include "VectorTree.h"

namespace {

class ResponseTree final : public VectorTree {
public:
    explicit ResponseTree(CoreProg& program)
        : VectorTree(*program.services.files, program.setup.vectorFolder, program.rate, program.fileNames),
          program(program)
    {
    }

private:
    void readMore(SectionKeys& common, CoreVctr::Settings& vector) override;
    void readMore(SectionKeys& keys, CoreVctr::Control& control) override;
    std::unique_ptr<CoreVctr> make(const CoreVctr::Settings& settings,
                                   std::vector<CoreVctr::Element> elements) override
    {
        return std::make_unique<CoreVctr>(program.treeServices(), settings, std::move(elements));
    }

    const CoreProg& program;
};

void ResponseTree::readMore(SectionKeys& common, CoreVctr::Settings& vector)
{
    common.truncated("OFFSET", vector.offset);
    if (program.setup.forcedOffset >= 0)
        vector.offset = static_cast<int>(std::min<long>(vector.offset, program.setup.forcedOffset));
    common.truncated("FADEIN", vector.fadeIn);
    vector.fadeIn = std::min(vector.fadeIn, vector.offset);

    common.mayHave({"FADEOUT", "LENGTH"});
    const auto readStage = [&](int stage, SectionKeys keys, int otherwise) {
        keys.truncated("FADEOUT", vector.stages[stage].fadeOut);
        keys.truncated("LENGTH", vector.stages[stage].length, otherwise);
    };
    if (common.has("OT1") || common.has("OT2")) {
        readStage(0, common.inner("OT1"), 0);
        readStage(1, common.inner("OT2"), 0);
    } else {
        readStage(0, common, -1);
    }

    common.mayHave({"SYNCCHAN", "SYNCFORCEPOSITIVE"});
    if (common.has("SYNC")) {
        common.digits("SYNC", vector.syncSlot);
        common.digits("SYNCCHAN", vector.syncChannel, -1);
        common.digits("SYNCFORCEPOSITIVE", vector.syncForcePositive);
    }
}

void ResponseTree::readMore(SectionKeys& keys, CoreVctr::Control& control)
{
    keys.mayHave({"PANSOURCE"});
    if (keys.has("PANFACTOR")) {
        double degrees = 0;
        keys.number("PANFACTOR", degrees);
        control.panFactor = degrees / 90;
        keys.input("PANSOURCE", control.panSource, DataSrce::sCoff);
    }
    keys.gain("GAINPADFACTOR", control.gainPad);
    keys.input("GAINPADSOURCE", control.gainPadSource, "ON");
    keys.input("GAINSOURCE", control.gainSource);
    if (keys.has("GAINHANDLE"))
        keys.number("GAINHANDLE", control.gainHandle.emplace());
    if (keys.has("GAINLIMITER"))
        keys.number("GAINLIMITER", control.gainLimiter.emplace());
}

}

void readResponses(CoreProg& program, const CoreNode& element)
{
    // The user's setup can allow fewer sections than program files have.
    for (int number = 1; number <= CoreProg::Setup().sections; ++number)
        KeysLookedFor::add(&element, CoreAnsx("H") + number);

    ResponseTree tree(program);
    tree.learnKeys();
    for (int i = 0; i < program.setup.sections; ++i) {
        const CoreAnsx name = CoreAnsx("H") + (i + 1);
        auto keys = openSection(program, element, name);
        if (!keys.exists()) {
            for (int later = i + 1; later < program.setup.sections; ++later)
                SectionKeys::from(sectionOf(element, CoreAnsx("H") + (later + 1)), program.rate)
                    .hasMistake("does nothing without " + name);
            return;
        }
        const CoreNode& node = *element.getcd(name);
        program.readingTag = "ELEMENT";

        CoreProg::CoreHloc& section = program.sections[i];
        plant(section, tree.read(node));
        short begin = -1, end = -1;
        keys.truncated("SYNCBEGIN", begin, -1);
        keys.truncated("SYNCEND", end, -1);
        section.sync = {begin, end};
        keys.inner("ELEMENT").gain("TRAINTHRESHOLD", section.trainThreshold, 0);

        if (i == 0 && program.settings.forceHybrid)
            plant(program.sections[program.restNumber()], tree.read(node));
        keys.above0("FORCEOT2", section.forceBlockStage);    // has no effect while the section is hybrid
        ++program.sectionCount;
    }
}

void readABlock(CoreProg& program, const CoreNode& element)
{
    auto keys = openSection(program, element, "A1");
    if (!keys.exists())
        return;
    SectionKeys::from(sectionOf(element, "H1"), program.rate).hasMistake("is silent beside an A1");
    program.aBlock = {true, std::make_shared<CoreAria>(program.units.sources)};
    bool mute = false, muteLeft = false, muteRight = false;
    keys.not0("MUTE", mute);
    keys.not0("MUTELEFT", muteLeft);
    keys.not0("MUTERIGHT", muteRight);
    program.aBlock.table->setgb(mute, muteLeft, muteRight);

    keys.mayHave({"CONTROL"});
    for (const CoreNode& child : element.getcd("A1")->getcn())
        if (sameName(child.gettx(), "CONTROL")) {
            auto control = SectionKeys::from(&child, program.rate);
            double factor = 1;
            CoreAnsx source;
            control.gain("GAINPADFACTOR", factor);
            control.input("GAINPADSOURCE", source, "ON");
            program.aBlock.table->setct(factor, source);
        }
}
