#include "PageWords.h"
#include "SkinRig.h"
#include "SkinSections.h"

namespace {

// Returns whether a name is a later one of a row, such as MIX2 after MIX1.
bool isFurther(const std::string& name, const Words& names)
{
    const size_t digits = name.find_last_not_of("0123456789") + 1;
    const std::string number = name.substr(digits);
    return number != "" && number != "1" && names.contains(name.substr(0, digits) + "1");
}

// Returns all names that a skin file can have. Begins with an empty skin, and adds each element that is
// looked up, until nothing else is. Of a row of elements, only the first is added.
Words wordsOfSkins()
{
    Words words;
    CoreNode skin("SKIN");
    for (bool grows = true; grows;) {
        grows = false;
        SkinElement::LookUps lookUps;
        CoreSkel panel;
        readPanel({&skin, &lookUps}, panel);
        for (const auto& [element, names] : lookUps) {
            words.insert(names.begin(), names.end());
            for (const std::string& name : names)
                if (element && !isFurther(name, names) && !element->getcd(name)) {
                    const_cast<CoreNode*>(element)->addcd(CoreNode(name, "1"));
                    grows = true;
                }
        }
    }
    return words;
}

}

TEST(SkinsPage, explainsEachWordThatSkinsCanHave)
{
    const Words onPage = explainedIn(*readFile(PAGES "Skins.md"));
    Words words = wordsOfSkins();
    // The page needs to explain only the first of a row.
    std::erase_if(words, [all = words, &onPage](const std::string& word) {
        return isFurther(word, all) && !onPage.contains(word);
    });
    expectSameWords(onPage, words);
}

TEST(SkinsPage, printsALargeKnobThatFitsIntoTheShippedSkin)
{
    const std::string page = *readFile(PAGES "Skins.md"), end = "</MIX1>\n```";
    const size_t begin = page.find("```xml\n<MIX1>") + 7;
    const std::string knob = page.substr(begin, page.find(end) - begin) + "</MIX1>";
    const auto patch =
        std::make_shared<CorePtcx>("<SKIN><SKIN><SLIDERS>" + knob + "</SLIDERS></SKIN></SKIN>");

    const CoreSkin skin(pool, RESOURCES "Skins/Graphite", {}, patch);

    const auto& [large, next] = std::tie(skin.getsk()->model->sliders[0], skin.getsk()->model->sliders[1]);
    EXPECT_EQ(large.graphics[0], "Large.png");
    EXPECT_EQ(large.area.bottom - large.area.top, large.height);
    EXPECT_LE(large.area.right, next.area.left);
    EXPECT_LE(large.area.bottom, large.displayAdd.y);
    EXPECT_EQ(next.displayCharactersFirst, 7);
}
