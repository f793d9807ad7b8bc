#include "ProgramRig.h"

#include <gtest/gtest.h>

namespace {

using Samples = HostStream::Samples;

// A processor that has booted on a data folder.
class Session : public CorePrcs {
public:
    explicit Session(const DataFolder& data, const std::string& keys = "")
        : CorePrcs({.pool = std::make_shared<CorePool>(), .blink = std::make_shared<CoreBlnk>()},
                   {.folder = data.folder / "",
                    .text = "<MASTER><DATAPATH>" + (data.folder / "") +
                            "</DATAPATH><PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH><VECTORSUBPATH>Vectors/"
                            "</VECTORSUBPATH><SETUPROMNAME>rom.xml</SETUPROMNAME><FASTBOOT>1</FASTBOOT>"
                            "<OTIMED>3</OTIMED><DSPBUFFER>512</DSPBUFFER>" +
                            keys + "</MASTER>"})
    {
        EXPECT_TRUE(boots(true).succeeded);
    }
    void select(int slot) { setpg(slot, false, false, false, false); }
    CoreIfce& control(int index) { return program->units.controls[index]; }
    std::array<Samples, 2> play(const Samples& signal) { return HostStream{*this}.play(signal); }

    using CorePrcs::loaded, CorePrcs::program, CorePrcs::rate, CorePrcs::sources;
};

// Three sounds: the first program, one whose first control chooses between two responses, and another one.
struct Studio : DataFolder {
    Studio()
    {
        wave("dark.wav", response(900, 0.05));
        wave("bright.wav", response(900, 0.9));
        program("Init", "<A1><CONTROL><GAINPADFACTOR>-6.0206</GAINPADFACTOR></CONTROL></A1>");
        program("Room", "<MIX1>0.25</MIX1><H1><ELEMENT><VECTOR><COMMON><OT1><LENGTH>1000000</LENGTH></OT1>"
                        "</COMMON><ELEMENT><FILENAME>dark.wav</FILENAME></ELEMENT>"
                        "<ELEMENT><FILENAME>bright.wav</FILENAME></ELEMENT></VECTOR>"
                        "<CONTROL><SOURCE>MIX1</SOURCE></CONTROL></ELEMENT></H1>");
        program("Other", "<MIX1>1</MIX1><GAINPADIN>6</GAINPADIN>" + section(1, "bright.wav"));
    }
    static Samples response(int length, double factor)
    {
        Samples samples(length);
        for (int i = 0; i < length; ++i)
            samples[i] = std::sin(i * factor) * std::exp(-8.0 * i / length);
        return samples;
    }
};

Samples noise(int length)
{
    Samples samples(length);
    unsigned seed = 1;
    for (double& sample : samples) {
        seed = seed * 1664525 + 1013904223;
        sample = seed / 4294967296.0 - 0.5;
    }
    return samples;
}

}

TEST(Chunk, aSessionComesBackBitEqualInAFreshProcessor)
{
    const Studio data;
    Session first(data);
    first.select(1);
    first.control(0).setvl(0.5, true);
    first.control(8).setvl(0.5, true);    // 0 dB
    const CoreAnsx state = first.getck(false);

    Session second(data);
    second.select(2);
    second.control(8).setvl(0.9, true);
    second.play(noise(5000));
    second.setck(state, false);
    EXPECT_EQ(second.loaded.slot, 1);
    EXPECT_EQ(second.control(0).getvl(true, false), 0.5);
    EXPECT_TRUE(second.control(0).isval(true));

    for (Session* session : {&first, &second})
        session->play(Samples(60000));    // until every fade has ended
    EXPECT_EQ(first.play(noise(20000)), second.play(noise(20000)));
}
