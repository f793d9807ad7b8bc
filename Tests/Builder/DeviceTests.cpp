#include "CoreHdco.h"
#include "Files.h"
#include "MeasuredDevice.h"
#include "TemporaryFolder.h"

#include <gtest/gtest.h>

TEST(MeasuredDevice, readsItsDocumentAndRejectsMistakes)
{
    const TemporaryFolder folder;
    const auto read = [&](const std::string& text) {
        replaceFile(folder / "device.xml", text);
        return MeasuredDevice(folder / "device.xml");
    };
    const MeasuredDevice attack = read("<DEVICE><TONE><LEVELSTEP>1,5</LEVELSTEP></TONE></DEVICE>");
    EXPECT_EQ(attack.tone.levelstep, 1.5);
    EXPECT_TRUE(attack.tone.holdseries);
    EXPECT_FALSE(attack.tone.release);

    const MeasuredDevice release =
        read("<DEVICE><TONE><SECONDLENGTH>1</SECONDLENGTH><HOLDTIME>0.1</HOLDTIME><HOLDTIME>0.2</HOLDTIME>"
             "</TONE><MODEL><SPLIT>1</SPLIT></MODEL></DEVICE>");
    EXPECT_TRUE(release.tone.release);
    EXPECT_EQ(release.tone.holdtimes[1], 0.2);
    EXPECT_TRUE(release.model.splitmode);

    const MeasuredDevice held = read("<DEVICE><TONE><SECONDLENGTH>1</SECONDLENGTH><HOLDTIME>0.1</HOLDTIME>"
                                     "<HOLDTIME>0.2</HOLDTIME></TONE><MODEL><PERHOLD>1</PERHOLD></MODEL>"
                                     "<FIT><RELEASESEARCH>1</RELEASESEARCH></FIT></DEVICE>");
    EXPECT_TRUE(held.model.perhold);
    EXPECT_EQ(held.model.firsthold, 1);
    EXPECT_EQ(held.model.lasthold, 1);
    EXPECT_TRUE(held.fit.releasesearch);

    const MeasuredDevice zeros = read("<DEVICE><TONE><TYPE>0</TYPE><LEVELSTEP>0</LEVELSTEP></TONE>"
                                      "<MODEL><EXP>0</EXP></MODEL></DEVICE>");
    EXPECT_EQ(zeros.tone.tonetype, CoreEnvu::square);
    EXPECT_EQ(zeros.tone.levelstep, 0);
    EXPECT_EQ(zeros.model.exptype, 0);

    EXPECT_THROW(read("<PROGRAM></PROGRAM>"), CoreAnsx);
    EXPECT_THROW(read("<DEVICE><TUNE></TUNE></DEVICE>"), CoreAnsx);
    for (const char* keys :
         {"<LENGTH>-1</LENGTH>", "<PAUSE>none</PAUSE>", "<PAUSE>0</PAUSE>", "<HOLDTIME>9</HOLDTIME>",
          "<LENGTH>60</LENGTH><LEVELS>1000</LEVELS>", "<LEVLES>3</LEVLES>", "<SPLIT>1</SPLIT>",
          "<LEVELS>2.5</LEVELS>", "<PERIOD>30</PERIOD>", "<RATE>8000</RATE>", "<HOLDTIME>0.1</HOLDTIME>"})
        EXPECT_THROW(read("<DEVICE><TONE>" + std::string(keys) + "</TONE></DEVICE>"), CoreAnsx) << keys;
    EXPECT_THROW(MeasuredDevice(folder / "none.xml"), CoreAnsx);
}

TEST(DataFiles, stayBelowTheirFolder)
{
    const TemporaryFolder folder;
    DataFiles files(folder / "New/");
    files.addit("Comp\\0 dB.csv", 2, "1;");
    EXPECT_EQ(readFile(folder / "New/Comp/0 dB.csv"), "1;");
    EXPECT_THROW(files.addit("../out.csv", 2, "1;"), CoreAnsx);
}
