/*
 * Runs two variants of the settings page: a short one with three fields, and a full one with 19 or
 * 20. In both, setUp writes the labels and binds each field to an engine property under an enum
 * number; cycle then draws the fields and sends changes back. The mode field leads from one
 * variant to the other by storing Property::fullDisplay and setting pass.event. The enum numbers
 * are indices into fields, so they have to agree with the count given to begin. The font colour
 * and the loader's priority are also kept in the desk, and change there along with the property.
 */
#include "CoreHutl.h"
#include "CoreLog_.h"
#include "CorePrcs.h"
#include "EditPage.h"

#include <algorithm>

namespace {

// Edits the settings of the instance.
class MasterPage : public EditPage {
public:
    using EditPage::EditPage;

protected:
    static constexpr int firstRow = 3, left = 13, right = 43;
    enum { mode, meters, colour };

    void writeVersion()
    {
        screen.write(CoreAnsx(DataLclz::sCmastversionlabel) + ":", 0, 1, 0);
        screen.write(engine.getbs(Property::version) + " " + CoreLog_::sCsubvrsn_, left, 1, 0);
    }
    void writeLabel(const char* text, int column, int line)
    {
        desk.label("", CoreAnsx(text) + ":", column, firstRow + line);
    }
    // The mode field has the same place on both pages, while the callers place the other two. Both
    // setUp methods call this after begin.
    void addCommon(const Place& metersPlace, const Place& colourPlace)
    {
        choice<bool>(mode, {left, firstRow, 16}, DataLclz::sCmastmode, {Property::fullDisplay});
        choice<short>(meters, metersPlace, DataLclz::sCmastmetertype, {Property::meterType});
        choice<short>(colour, colourPlace, desk.skin->getsk()->fontNames, {Property::font});
    }
    void sendCommon()
    {
        // The meter type goes through setmt instead of the field's send. The loop in sendChanges
        // therefore starts behind the common fields.
        if (fields[meters]->ischg())
            engine.setmt(static_cast<short>(fields[meters]->getel()), false);
        if (fields[colour]->ischg()) {
            // The desk has a colour number of its own, which has to change together with the
            // property.
            desk.fontColour = static_cast<short>(fields[colour]->getel());
            fields[colour].send();
        }
    }
};

class SimpleMasterPage : public MasterPage {
public:
    using MasterPage::MasterPage;

    void setUp(DisplayPass&) override
    {
        writeVersion();
        writeLabel(DataLclz::sCmastmodelabel, 0, 0);
        writeLabel(DataLclz::sCmastmetertypelabel, 0, 1);
        writeLabel(DataLclz::sCmastfontcolourlabel, 0, 2);
        begin(3);
        addCommon({left, firstRow + 1, 16}, {left, firstRow + 2, 16});
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  MasterMode", DisplayDesk::iCdimx);
        drawSampleRate(48);
        drawFields(pass);
        // Element 0 stands for false, the short display. With any other element, fullDisplay is
        // stored first, and then the event asks for the full page.
        if (fields[mode]->getel() != 0) {
            fields[mode].send();
            pass.event = "MAST";
        }
        sendCommon();
        drawSaveSettings(pass, "MAST");
    }
};

// Settings that are marked with "*" take effect at the next start.
class FullMasterPage : public MasterPage {
public:
    using MasterPage::MasterPage;

    void setUp(DisplayPass&) override
    {
        writeVersion();
        nameFields();
        // The skin has the highest number, so it can be left out without moving the others: 19
        // fields (0 to 18) if masterFlag is set, else 20.
        begin(desk.masterFlag ? skin : skin + 1);
        addCommon({right, firstRow, 15}, {left, firstRow + 1, 16});
        addSound();
        addStart();
        if (!desk.masterFlag)
            addSkin();
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  MasterMode", DisplayDesk::iCdimx);
        drawUpdatePeriod(16);
        drawSampleRate(48);
        drawFields(pass);
        sendChanges(pass);
        drawSaveSettings(pass, "MAST");
        // The buttons come after sendChanges, so a press replaces a "MAS2" that was set in the
        // same cycle.
        if (presses(pass, 40, 1, "  ABOUT "))
            pass.event = "ABOUT";
        if (presses(pass, 55, 2, " T "))
            pass.event = "TEST";
    }

private:
    // Continues the numbering of the common fields, so quality is 3 and skin is 19. A new field
    // belongs before skin, because begin and sendChanges rely on skin being last.
    enum {
        quality = colour + 1,
        timedAlgorithm,
        timedLength,
        frequencyAlgorithm,
        frequencyLength,
        programRate,
        panelRate,
        offset,
        ahead,
        sections,
        rateConversion,
        scansAtBoot,
        bootsAtOnce,
        ghostMode,
        dspBuffer,
        loaderPriority,
        skin
    };

    void nameFields()
    {
        constexpr const char* labels[][2] = {
            {DataLclz::sCmastmodelabel, DataLclz::sCmastmetertypelabel},
            {DataLclz::sCmastfontcolourlabel, DataLclz::sCmastaudioqualitylabel},
            {DataLclz::sCmastoptimizationlabel, DataLclz::sCmastforcelengthlabel},
            {DataLclz::sCmastoptimizationfftlabel, DataLclz::sCmastforcelengthfftlabel},
            {DataLclz::sCmastprogramratelabel, DataLclz::sCmastguiratelabel},
            {DataLclz::sCmastforceoffsetlabel, DataLclz::sCmastaheadlabel},
            {DataLclz::sCmasthdimlabel, DataLclz::sCmastforceratelabel},
            {DataLclz::sCmastscanbootlabel, DataLclz::sCmastbootlabel},
            {DataLclz::sCmastnodroplabel, DataLclz::sCmastdspbufferlabels},
            {DataLclz::sCmastloaderprioritylabel, DataLclz::sCmastskinlabel},
        };
        int line = 0;
        for (const auto& [atLeft, atRight] : labels) {
            writeLabel(atLeft, 0, line);
            // Compares addresses, not characters: the table holds this very pointer. The label is
            // left out under the same condition as the field in setUp.
            if (atRight != DataLclz::sCmastskinlabel || !desk.masterFlag)
                writeLabel(atRight, 30, line);
            ++line;
        }
    }

    static Place inLine(int line, int column, int width, const char* unit = "", int decimals = -1)
    {
        return {column, firstRow + line, width, unit, false, decimals};
    }

    void addSound()
    {
        // For properties that count from 1, while selectors count from 0: value 3 selects element
        // 2, and element 2 is sent as 3.
        const Scale<short> fromOne{[](short value) { return value - 1; },
                                   [](double index) { return static_cast<short>(index + 1); }};
        // Shows a stored 6000 as 0.006, and turns 0.006 back into 6000.
        const Scale<long> seconds{[](long time) { return static_cast<double>(time) * 1e-6; },
                                  [](double shown) { return CoreButl::tolng(shown * 1e6); }};
        const Scale<double> aheadScale{[](double time) { return time * DisplayDesk::dC1000divisr; },
                                       [](double shown) { return shown * DisplayDesk::dC1000factor; }};
        const char* ms = DataLclz::sCunitms;
        // Keeps the span within the table, and gives at least one choice: a masterValue of 0
        // offers one entry, and one above iCmasthdim offers iCmasthdim entries.
        const auto sizes = std::span(DataLclz::sCmasthdim)
                               .first(std::clamp<size_t>(desk.masterValue, 1, DataLclz::iCmasthdim));

        choice<short>(quality, inLine(1, right, 9, DataLclz::sCunittimes), DataLclz::sCmastaudioquality,
                      {Property::audioQuality}, fromOne);
        choice<short>(timedAlgorithm, inLine(2, left, 16), DataLclz::sCmastoptimization,
                      {Property::directAlgorithm}, fromOne);
        number<long>(timedLength, inLine(2, right, 12, ms, 1), {6, 30}, {Property::stageLimit, At(0)},
                     milliseconds());
        choice<short>(frequencyAlgorithm, inLine(3, left, 16), DataLclz::sCmastoptimization,
                      {Property::blockAlgorithm}, fromOne);
        // Shares Property::stageLimit with timedLength, which has index 0. The upper limit is read
        // once, when the page is set up: a longest stage of 1500000 allows up to 1.5.
        number<long>(frequencyLength, inLine(3, right, 13, DataLclz::sCunitsc, 3),
                     {0.006, engine.getbd(Property::longestBlockStage) * 1e-6}, {Property::stageLimit, At(1)},
                     seconds);
        number<long>(programRate, inLine(4, left, 13, ms, 1), {1, 40}, {Property::setupProgramRate},
                     milliseconds());
        number<long>(panelRate, inLine(4, right, 12, ms, 1), {5, 150}, {Property::panelPeriod},
                     milliseconds());
        number<long>(offset, inLine(5, left, 13, ms, 1), {0.5, 2}, {Property::forcedOffset}, milliseconds());
        number<double>(ahead, inLine(5, right, 12, ms, 1), {0, 6}, {Property::ahead}, aheadScale);
        choice<short>(sections, inLine(6, left, 16), sizes, {Property::sectionLimit}, fromOne);
        number<long>(rateConversion, inLine(6, right, 12, ms, 2), {0, 9000}, {Property::rateConversion},
                     milliseconds());
    }

    void addStart()
    {
        // The shortest blocks, then those of the usual list. The engine rounds up to one of these sizes, too.
        static const std::vector<CoreAnsx> sizes = [] {
            // Built at the first call, and then shared by all full pages. Being static, the list
            // can be used in the functions below without a capture.
            std::vector<CoreAnsx> all{"16", "32", "64"};
            all.insert(all.end(), DataLclz::sCmastdspbuffers.begin(), DataLclz::sCmastdspbuffers.end());
            return all;
        }();
        constexpr int smallest = 4;    // log2 of the first size
        // Converts between a size and its index by powers of two: 128 is 2 to the 7th, so it has
        // index 3, and index 3 gives 1 << 7 again. The entries behind "64" therefore have to go on
        // with 128, 256 and so on, without gaps. Sizes outside the list select its first or last
        // entry.
        const Scale<long> powers{[](long size) {
                                     return std::clamp<double>(CoreButl::geto2(size) - smallest, 0,
                                                               std::ssize(sizes) - 1);
                                 },
                                 [](double index) { return 1L << (static_cast<int>(index) + smallest); }};
        choice<bool>(scansAtBoot, inLine(7, left, 16), DataLclz::sCmastscanboot, {Property::scanAtBoot});
        choice<bool>(bootsAtOnce, inLine(7, right, 15), DataLclz::sCmastboot, {Property::fastBoot});
        choice<bool>(ghostMode, inLine(8, left, 16), DataLclz::sCmastnodrop, {Property::noDrop});
        choice<long>(dspBuffer, inLine(8, right, 15), sizes, {Property::configuredDspBuffer}, powers);
        choice<short>(loaderPriority, inLine(9, left, 16), DataLclz::sCmastthreadpriority,
                      {Property::loaderPriority});
    }

    // Offers the skins in the folder of the current skin.
    void addSkin()
    {
        const CoreAnsx current = desk.engine->getbs(Property::skin);
        CoreArry<CoreAnsx> found;
        int count = 0;
        CoreHutl::readr(CoreButl::getpt(current), "*.V2S", found, count, "*");
        // The list moves into a member because the function that selects the current skin reads it
        // after this method has returned.
        skins.assign(found.begin(), found.end());
        // The selector works with texts here, not with numbers. The first function ignores the
        // value it gets, and looks up the file name that was captured during setUp. The second
        // returns the selected text: the inner getel gives the index, the outer one the entry.
        add<CoreAnsx>(
            skin, inLine(9, right, 15), skins, {Property::skin},
            [this, name = CoreButl::getfn(current, false)](CoreDstx& selector, const CoreAnsx&) {
                selector.setel(
                    CoreButl::getci(name, static_cast<int>(skins.size()), skins.data(), false, false));
            },
            [this](const CoreDstx& selector) { return selector.getel(selector.getel()); });
    }

    void sendChanges(DisplayPass& pass)
    {
        // The reverse of the test on the short page: element 0 stores false in fullDisplay, and
        // leaves for the short page.
        if (fields[mode]->getel() == 0) {
            fields[mode].send();
            pass.event = "MAS2";
        }
        sendCommon();
        for (int i = quality; i < std::ssize(fields); ++i)
            if (fields[i]->ischg())
                send(i);
        // Asked anew in each cycle, after the changes are sent, so the mark beside the timed
        // algorithm follows the engine.
        const bool fellBack = engine.getbb(Property::algorithmFellBack);    // a chosen algorithm can't run
        screen.write(fellBack ? "!" : " ", markColumn, firstRow + 2, 0, fellBack);
    }

    void send(int changed)
    {
        Field& field = fields[changed];
        // The property counts from 1: element 2 is algorithm 3. If the engine already has that
        // algorithm, nothing is sent.
        if (changed == timedAlgorithm && field->getel() + 1 == engine.getbh(Property::directAlgorithm))
            return;
        if (changed == skin) {
            desk.engine->setbs(Property::skin, field->getel(field->getel()));
            return;
        }
        field.send();
        if (changed == frequencyAlgorithm) {
            // The mark beside this algorithm is rewritten when the choice changes, again with the
            // element plus 1 as the algorithm's number.
            const bool worksInBlocks = engine.getbb(Property::algorithmWorksInBlocks, At(field->getel() + 1));
            screen.write(worksInBlocks ? " " : "!", markColumn, firstRow + 3, 0, !worksInBlocks);
        }
        // The property gets the element itself, but the desk needs the thread priority that gettp
        // derives from it.
        if (changed == loaderPriority)
            desk.batchPriority = CorePrcs::gettp(field->getel());
    }

    // Lies just before the left fields, which begin in column 13, so a mark doesn't touch them.
    static constexpr int markColumn = 11;
    std::vector<CoreAnsx> skins;
};

}

std::unique_ptr<DisplayPage> masterPage(DisplayDesk& desk)
{
    return std::make_unique<FullMasterPage>(desk);
}

std::unique_ptr<DisplayPage> simpleMasterPage(DisplayDesk& desk)
{
    return std::make_unique<SimpleMasterPage>(desk);
}
