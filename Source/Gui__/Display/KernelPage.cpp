#include "EditPage.h"

#include <algorithm>

namespace {

// Edits how the program's sections are convolved: in the time domain or in the frequency domain. On the
// display, they are called kernels. The page has a row for the clean section, one for the even harmonics, and
// one for the odd harmonics. Only the clean section can be split between both domains.
class KernelPage : public EditPage {
public:
    using EditPage::EditPage;

    void setUp(DisplayPass&) override
    {
        desk.selIndex = -1;
        desk.label("", CoreAnsx(DataLclz::sCkernhdimlabel) + ":", 0, 1);
        desk.label("", CoreAnsx(DataLclz::sCkerncleanlabel) + ":", 0, rowOf(clean));
        desk.label("", CoreAnsx(DataLclz::sCkernevenlabel) + ":", 0, rowOf(even));
        desk.label("", CoreAnsx(DataLclz::sCkernoddslabel) + ":", 0, rowOf(odd));
        writeLabels({{DataLclz::sCkerndirlabel, 13, 4},
                     {DataLclz::sCkernfftlabel, 31, 4},
                     {DataLclz::sCkernfadeoutlabel, 42, 4}});

        begin(fieldCount);
        const int choices =
            std::clamp<int>(engine.getbh(Property::sectionLimit) + 1, 1, DataLclz::iCkernhdim);
        choice<short>(limit, {13, 1, 8}, std::span(DataLclz::sCkernhdim).first(choices),
                      {Property::programSectionLimit});
        for (int row = 0; row < rows; ++row) {
            addTime(timedLengths + row, {13, rowOf(row), 5}, Property::longestStage, Property::stageLength,
                    At(row, timed));
            addTime(frequencyLengths + row, {31, rowOf(row), 6}, Property::longestStage,
                    Property::stageLength, At(row, frequency));
            addTime(fades + row, {42, rowOf(row), 6}, Property::largestSectionOffset, Property::sectionOffset,
                    At(row, frequency));
        }
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  KernelMode", DisplayDesk::iCdimx);
        drawUpdatePeriod(16);
        drawLoad(48);
        drawFields(pass);
        fields[limit].send();

        sections = engine.getbh(Property::runningSections);
        for (int row = 0; row < rows; ++row)
            drawSide(pass, row);
        for (int row = 0; row < rows; ++row)
            sendTimes(row);
        drawModes(pass);
        if (engine.getbb(Property::workerRuns))
            screen.write('T', 45, 0, 1, true);
        drawProgram(pass.program, engine.getbs(Property::programName));
    }

private:
    enum { clean, even, odd, rows };
    enum { timed, frequency };
    enum {
        limit,
        timedLengths,
        frequencyLengths = timedLengths + rows,
        fades = frequencyLengths + rows,
        fieldCount = fades + rows
    };
    static int rowOf(int row) { return 5 + row; }

    void addTime(int field, Place place, Property::Number longest, Property::Number id, const At& at)
    {
        place.unit = DataLclz::sCunitms;
        place.decimals = 1;
        const Scale<double> scale{.show = [](double time) { return time * DisplayDesk::dC1000divisr; },
                                  .take = {}};
        number<double>(field, place, {0, scale.show(engine.getbd(longest, at))}, {id, at}, scale);
    }

    void forSections(int row, auto&& call) const
    {
        for (int section = row; section < (row == clean ? 1 : sections); section += 2)
            call(section);
    }

    // Draws how many sections a row has, in the column of the time or frequency domain, and an arrow button
    // that moves them to the other domain.
    void drawSide(const DisplayPass& pass, int row)
    {
        constexpr int timedColumn = 8, arrowColumn = 23, frequencyColumn = 26;
        constexpr int width = 4;    // length of "(10)"
        constexpr const char* blank = "    ";
        const int y = rowOf(row);
        if (row != clean && row >= sections) {
            writeLabels({{blank, timedColumn, y}, {" ", arrowColumn, y}, {blank, frequencyColumn, y}});
            return;
        }
        if (row == clean && engine.getbb(Property::splitFirst)) {    // the clean section runs in both domains
            screen.write("(1)", timedColumn, y, 0);
            screen.write("(1)", frequencyColumn, y, 0);
            return;
        }

        int count = 0;
        forSections(row, [&](int) { ++count; });
        if (row == clean && engine.getbh(Property::swapCurve) >= 0)
            count = 2;
        const CoreAnsx text = CoreButl::rpad_(CoreAnsx("(") + count + ")", width, ' ');
        const bool isTimed = engine.getbb(Property::stageIsUsed, At(row, 0));
        if (presses(pass, arrowColumn, y, isTimed ? ">" : "<"))
            move(row, isTimed);
        screen.write(text, isTimed ? timedColumn : frequencyColumn, y, 0);
        screen.write(blank, isTimed ? frequencyColumn : timedColumn, y, 0);
    }

    // Moves a row's sections to the frequency domain (`toBlocks`), or to the time domain. If the sections
    // can't run there, restores the program's settings.
    void move(int row, bool toBlocks)
    {
        std::vector<bool> before;
        forSections(row, [&](int section) {
            before.push_back(engine.getbb(Property::economyOfSection, At(section, 0)));
            engine.setbb(Property::economyOfSection, toBlocks, At(section, 0));
        });
        engine.setbh(Property::directAlgorithm, -1);
        if (engine.getbb(Property::stageIsUsed, At(row, 0)) != toBlocks)
            return;
        forSections(row, [&, i = size_t{0}](int section) mutable {
            engine.setbb(Property::economyOfSection, before[i++], At(section, 0));
        });
    }

    void sendTimes(int row)
    {
        const Field& timedLength = fields[timedLengths + row];
        const Field& frequencyLength = fields[frequencyLengths + row];
        const Field& fade = fields[fades + row];
        const auto microseconds = [](const Field& field) {
            return field->getvl() * DisplayDesk::dC1000factor;
        };
        if (timedLength->ischg())
            forSections(row, [&](int section) {
                engine.setbd(Property::stageLength, microseconds(timedLength), At(section, timed));
            });
        if (frequencyLength->ischg())
            forSections(row, [&](int section) {
                engine.setbd(Property::stageLength, microseconds(frequencyLength), At(section, frequency));
            });
        if (fade->ischg())
            forSections(row, [&](int section) {
                engine.setbd(Property::sectionOffset, microseconds(fade), At(section));
            });
    }

    void drawModes(DisplayPass& pass)
    {
        drawEconomy(pass, 50, 1);
        const bool isSplit = engine.getbb(Property::splitFirst);
        if (desk.drtbt(50, 2, "SPLITH", "CLASSC", isSplit, pass.x, pass.y))
            change(pass, {"HYBRID", DataLclz::sCkerhybridprint}, {"BVFORCEHYBRID", isSplit ? 0 : 1},
                   "CHANGEHYBRID");
        const bool isMono = engine.getbb(Property::mono);
        if (desk.drtbt(40, 1, "MONO-L", "STEREO", isMono, pass.x, pass.y))
            change(pass, {"MONO", DataLclz::sCkermonoprint}, {"BVFORCEMONO", isMono ? 0 : 1}, "CHANGEMONO");
        drawSaveProgram(pass, 2, "KERN");
    }

    void change(DisplayPass& pass, const DisplayDesk::Variable& report, const DisplayDesk::Variable& mode,
                const CoreAnsx& step)
    {
        desk.command(pass, {report,
                            {"LOADED", DataLclz::sCgenloadedprint},
                            {"LOADING", DataLclz::sCgenloadingprint},
                            {"NEWPROGRAM", pass.program},
                            mode,
                            {"ACTION", "KERN"},
                            {"NEXTSTEP", step}});
    }

    int sections = 0;
};

}

std::unique_ptr<DisplayPage> kernelPage(DisplayDesk& desk)
{
    return std::make_unique<KernelPage>(desk);
}
