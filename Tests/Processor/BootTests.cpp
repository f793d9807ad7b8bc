#include "ProgramRig.h"

#include <gtest/gtest.h>

namespace {

constexpr const char* half = "<A1><CONTROL><GAINPADFACTOR>-6.0206</GAINPADFACTOR></CONTROL></A1>";
constexpr const char* quarter = "<A1><CONTROL><GAINPADFACTOR>-12.0412</GAINPADFACTOR></CONTROL></A1>";

// As an engine makes it, before anybody has booted it.
class PoweredOn : public CorePrcs {
public:
    explicit PoweredOn(const DataFolder& data)
        : CorePrcs({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
                   {.folder = data.folder / ""})
    {
    }
    double gain()    // of a steady signal, when every fade is over
    {
        return HostStream{*this}.play(HostStream::Samples(60000, 1.0))[0].back();
    }
    using CorePrcs::loaded, CorePrcs::program, CorePrcs::setup;
};

void writeSetup(const DataFolder& data, const std::string& keys = "")
{
    replaceFile(data.folder / "VORLAN2.XML",
                "<MASTER><DATAPATH>" + (data.folder / "") +
                    "</DATAPATH><PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH><VECTORSUBPATH>Vectors/"
                    "</VECTORSUBPATH><SETUPROMNAME>Rom.xml</SETUPROMNAME>" +
                    keys + "</MASTER>");
}

}

TEST(Boot, leadsFromPowerOnToTheFirstProgram)
{
    DataFolder data;
    data.program("Init", half);
    writeSetup(data);
    PoweredOn processor(data);
    EXPECT_NEAR(processor.gain(), 1, 1e-6);
    const char* texts[] = {"TOLVANE LOADER ver 1.4.440",
                           "DEBUG level: -1",
                           "MASTER Ok (vorlan2.xml)",
                           "ROM MEMORY Ok (rom.xml)",
                           "PROGRAM MANAGER Ok ",
                           "SSE2 supported ",
                           "CONVOLVER ENGINE Ok ",
                           "GRAPHICS Ok ",
                           "PROGRAM #0 Ok (init)",
                           "SETTINGS Ok ",
                           "STARTING...",
                           "STARTING..."};
    for (int number = 0; number < 12; ++number) {
        const BootState::Step step = processor.boots(false);
        EXPECT_TRUE(step.succeeded);
        EXPECT_EQ(step.number, number);
        EXPECT_EQ(step.text, texts[number]);
        EXPECT_EQ(step.first, number == 0);
        EXPECT_EQ(step.last, number == 11);
    }
    const BootState::Step after = processor.boots(false);
    EXPECT_TRUE(after.succeeded && after.last && after.text == "");
    EXPECT_NEAR(processor.gain(), 0.5, 1e-6);
}
