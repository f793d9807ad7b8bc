#include "../Program/ProgramFolder.h"
#include "KeysLookedFor.h"
#include "Misspelling.h"
#include "PageWords.h"

// Tests that the page about program files has a row for each section, key and source.
namespace {

const std::string page = readFile(PAGES "Reference.md").value();

// Returns words without their digits, as one row explains LFO1, LFO2 and so on.
Words withoutNumbers(const Words& words)
{
    Words result;
    for (const std::string& word : words)
        result.insert(withoutNumber(word));
    return result;
}

// A program with all sections: a load only looks up the keys of sections that exist.
constexpr const char* program = R"(
    <DISPLAY><PRM1><A>MIX1</A></PRM1></DISPLAY>
    <EVF1><EXP>1</EXP></EVF1>
    <LFO1><SHAPE>Sine</SHAPE></LFO1>
    <FUN1><A>LFO1</A></FUN1>
    <DNM1><INPUTSOURCE>EVF1</INPUTSOURCE></DNM1>
    <ENV1><TIME><ATTACK>1000</ATTACK></TIME></ENV1>
    <CLIPPER><FUN>tanh</FUN></CLIPPER>
    <BLENDER1><FUN>stereo link</FUN></BLENDER1>
    <DELAYER><FUN1><FUN>lfo</FUN></FUN1></DELAYER>
    <CON1><B>BUS1</B></CON1>
    <AUX><AUX1>EVF1</AUX1></AUX>
    <RAWFUN1><C>RAW1</C></RAWFUN1>
    <RAW1><ELEMENT><FILENAME>List.xml</FILENAME><CONTROL><SOURCE>EVF1</SOURCE></CONTROL></ELEMENT></RAW1>
    <H1><ELEMENT><FILENAME>List.xml</FILENAME><CONTROL><SOURCE>EVF1</SOURCE></CONTROL></ELEMENT></H1>
    <A1><CONTROL><GAINPADFACTOR>-6</GAINPADFACTOR></CONTROL></A1>)";
constexpr const char* list =
    "<VECTOR><COMMON><MAXVALUE>1</MAXVALUE></COMMON><ELEMENT><FILENAME>One.wav</FILENAME></ELEMENT></VECTOR>";

}

TEST(ReferencePage, explainsAllKeys)
{
    ProgramFolder files;
    files.wave("One.wav", {1});
    files.text("List.xml", list);
    const KeysLookedFor keys;
    ASSERT_TRUE(files.load(program));

    const Words lookedUp(keys.all().begin(), keys.all().end());
    expectSameWords(withoutNumbers(explainedIn(chapterOf(page, "## Sections and their keys"))), lookedUp);
}

TEST(ReferencePage, explainsAllSources)
{
    std::vector<CoreAnsx> labels, keys;
    DataSrce().getgi(labels, keys);
    const Words sources(keys.begin(), keys.end());
    const Words explained = explainedIn(chapterOf(page, "## Sources"));

    expectSameWords(withoutNumbers(explained), withoutNumbers(sources));
    for (const std::string& source : explained)
        EXPECT_TRUE(sources.contains(source)) << "there is no source " << source;
}
