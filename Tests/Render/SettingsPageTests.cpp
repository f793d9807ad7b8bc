#include "Files.h"
#include "PageWords.h"
#include "ProcessorSetup.h"

TEST(SettingsPage, explainsAllKeysOfTheSetup)
{
    Words keys = {"ALTERNATIVEDATAPATH", "DATAPATH", "INPUT", "MAGIC", "MIDISTSMIX1", "OUTPUT", "REDIRECT",
                  "REDIRECTPARENTLEVEL", "SETUP1"};    // those that ProcessorSetup::keys leaves out
    const Words numbered = {"CHANFUN", "MIDICTRMIX"};
    for (const CoreAnsx& key : ProcessorSetup::keys())
        keys.insert(key.str() + (numbered.contains(key.str()) ? "1" : ""));

    const std::string page = readFile(CoreAnsx(PAGES) + "Settings.md").value();
    expectSameWords(
        explainedIn(chapterOf(page, "## All settings") + chapterOf(page, "## What you can forget")), keys);
}
