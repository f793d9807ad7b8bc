#include "HostedInstance.h"

#include <gmock/gmock.h>

TEST(EffectThreads, aControlChangeIsReportedToTheHostOnce)
{
    const Gains data;
    HostedInstance host(data);
    ASSERT_TRUE(host.plays("Gain 1"));
    ASSERT_TRUE(worksOn(host));
    host.takeAutomation();
    const CoreDdst::Context control{1, -1};
    host.engine().setbd(Property::positionInUse, 0.25, &control);
    EXPECT_TRUE(worksOn(host));
    EXPECT_THAT(host.takeAutomation(), testing::ElementsAre(std::pair(1, 0.25f)));
}

// The panel ignores a move to the position that the host has already. So it must know each move of the host,
// or a user could not take one back at once.
TEST(EffectThreads, thePanelKnowsThePositionsThatTheHostHasSet)
{
    const Gains data;
    HostedInstance host(data);
    ASSERT_TRUE(host.plays("Gain 1"));
    ASSERT_TRUE(worksOn(host));
    host.effect->setParameter(1, 0.25f);
    ParameterRecord record;
    ASSERT_TRUE(readRecord(host.effect.get(), PanelProperty::anyParameter + 1, record));
    EXPECT_EQ(record.reported, 0.25);
}

TEST(EffectThreads, aClosedInstanceReleasesItsEngine)
{
    const Gains data;
    HostedInstance host(data, "<DLAQSUBPATH>Captures/</DLAQSUBPATH><DLAQPERIOD>60</DLAQPERIOD>"
                              "<DLAQTIME>1</DLAQTIME>");
    ASSERT_TRUE(host.plays("Gain 1"));
    const std::weak_ptr<CoreDdst> engine = host.effect->engine();
    host.effect->close();
    EXPECT_TRUE(engine.expired());
}

TEST(EffectThreads, midiChoosesProgramsAndMovesControls)
{
    const Gains data;
    HostedInstance host(data);
    ASSERT_TRUE(host.plays("Gain 1"));
    host.send({0xc2, 2});
    EXPECT_TRUE(host.plays("Gain 3"));

    const CoreDdst::Context learn{-1, -1};
    host.engine().setbh(Property::mapMidi, 1, &learn);
    host.send({0xb3, 20, 127});
    host.play(std::vector<double>(4096));
    host.engine().setbh(Property::lookUpMidi, 1);
    EXPECT_EQ(host.engine().getbi(Property::midiNumber), 20);
    EXPECT_EQ(host.engine().getbi(Property::midiValue), 127);
}

namespace {

// A library whose program Hall has a response of `samples` samples at 48 kHz.
struct Hall : Gains {
    explicit Hall(int samples) : Gains(1)
    {
        wave("Hall.wav", std::vector<double>(samples, 0.01), {}, 48000);
        program("Hall",
                "<H1><FORCEOT2>1</FORCEOT2><ELEMENT><VECTOR><COMMON><OT2><LENGTH>10000000</LENGTH></OT2>"
                "</COMMON><ELEMENT><FILENAME>Hall.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>");
    }
};

}

TEST(EffectThreads, aResponseKeepsItsDurationAtAnyRate)
{
    const Hall data(480);
    HostedInstance host(data, "<DYNAMICRATECONVERSION>1</DYNAMICRATECONVERSION>", 0);
    host.setRate(48000);    // some hosts set the rate only after they have switched the effect on
    ASSERT_TRUE(host.plays("Gain 1"));
    host.send({0xc0, 1});
    ASSERT_TRUE(host.plays("Hall"));
    for (const int rate : {48000, 96000, 48000}) {
        host.setRate(rate);
        const int expected = rate / 100;
        EXPECT_TRUE(soon([&] { return std::abs(host.lengthOfImpulse(8192) - expected) < 20; })) << rate;
    }
}

TEST(EffectThreads, aLongResponseSoundsToItsEnd)
{
    constexpr int length = 4 * 48000, block = 256;
    const Hall data(length);
    HostedInstance host(data);
    ASSERT_TRUE(host.plays("Gain 1"));
    host.send({0xc0, 1});
    ASSERT_TRUE(host.plays("Hall"));
    host.play(std::vector<double>(48000));

    long heard = 0;
    for (int begin = 0; begin < length + 100 * block; begin += block) {
        std::vector<double> sound(block);
        sound[0] = begin == 0 ? 1 : 0;
        heard +=
            std::ranges::count_if(host.play(sound), [](double sample) { return std::abs(sample) > 1e-4; });
        if (begin % (10 * block) == 0)    // gives the controller's thread some time
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_NEAR(heard, length, 1000);
}

TEST(EffectThreads, aBrokenSkinIsReplacedByTheBuiltInPanel)
{
    const Gains data;
    std::filesystem::create_directories(data.folder / "Skins/Broken");
    replaceFile(data.folder / "Skins/Broken/ROM.XML", "<SKIN><GLOBAL></SKIN>");
    HostedInstance host(data, "<SKINSUBPATH>Skins/</SKINSUBPATH><SKINNAME>Broken</SKINNAME>");
    ASSERT_TRUE(host.effect->engine());
    EXPECT_TRUE(host.plays("Gain 1"));
}

// Hosts read names as UTF-8, into a buffer of limited size. A name must not end within a character.
TEST(EffectThreads, parameterNamesAreNotCutWithinACharacter)
{
    Gains data(1);
    const std::string umlauts(15, '\xc4');
    data.program("Large", "<A1><CONTROL></CONTROL></A1><MIX1>0.5</MIX1><MIX2>0.5</MIX2><DISPLAY>"
                          "<PRM1><VISIBLE>1</VISIBLE><PRELABEL>1</PRELABEL><LABEL>Gr\xf6\xdf"
                          "e</LABEL></PRM1>"
                          "<PRM2><VISIBLE>1</VISIBLE><PRELABEL>2</PRELABEL><LABEL>" +
                              umlauts +
                              "</LABEL></PRM2>"
                              "</DISPLAY>");
    HostedInstance host(data);
    ASSERT_TRUE(host.plays("Gain 1"));
    host.send({0xc0, 1});
    ASSERT_TRUE(host.plays("Large"));
    char name[TextRoom::parameter];
    host.effect->getParameterName(0, name);
    EXPECT_STREQ(name, "Gr\u00f6\u00dfe");
    host.effect->getParameterName(1, name);
    EXPECT_STREQ(name, "\u00c4\u00c4\u00c4\u00c4\u00c4\u00c4\u00c4\u00c4\u00c4\u00c4\u00c4");
}

// On a page that edits the program, the first knob selects a value, and the second one changes it. All other
// knobs are shown in the middle, like knobs that the program doesn't use. These positions must change neither
// the program nor the host's parameters.
TEST(EffectThreads, unusedKnobsStayInTheirMiddlePosition)
{
    const Gains data;
    data.program("Plain", "<A1><CONTROL><GAINPADFACTOR>0.0</GAINPADFACTOR></CONTROL></A1>");
    HostedInstance host(data, "<MODE>1</MODE>");
    ASSERT_TRUE(host.plays("Gain 1"));
    host.openPanel();
    const auto show = [&](std::initializer_list<float> knobs) {
        return soon([&] {
            const PanelSnapshot snapshot = host.snapshot();
            return std::ranges::equal(std::span(snapshot.parameters).first(8), knobs);
        });
    };
    EXPECT_TRUE(show({0.75, 0.75, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5}));
    host.engine().setbi(Property::loadProgram, 4);
    EXPECT_TRUE(show({0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5}));

    const std::string before = host.save();
    host.takeAutomation();
    host.click(50, 3);    // "EDIT": the first knob selects the slot field, and the second one shows slot 4
    EXPECT_TRUE(show({0, 0.045f, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5}));
    host.click(50, 0);    // "EXIT"
    EXPECT_TRUE(show({0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5, 0.5}));
    EXPECT_EQ(host.save(), before);
    EXPECT_THAT(host.takeAutomation(), testing::IsEmpty());
}

// A user may hold one control in two places, such as on the display and with a knob of the panel. The host
// must be notified of a single edit.
TEST(EffectThreads, aControlHeldInTwoPlacesIsOneEditForTheHost)
{
    const Gains data;
    HostedInstance host(data);
    for (const bool held : {true, true, false, false, true, false})
        host.effect->holdParameter(0, held);
    EXPECT_EQ(host.gestures, "()()");
}
