/*
 * The test compares the panel's manual with the real display, page by page and in both directions:
 * a label on the page must be explained, and a word that the manual explains must be on the page.
 * It opens each page, clicks the switches it finds there, and gathers the texts of all these
 * states in one `Shown` before it compares.
 */
#include "PageWords.h"
#include "RealPanel.h"

namespace {

// Collects what a page of the display shows.
struct Shown {
    std::string text;
    Words labels;    // texts before a colon, and buttons

    void look(const CoreDsif& display)
    {
        for (int row = 0; row < display.dimY - 1; ++row) {    // the last row has the menu
            std::string line, buttons;
            for (int column = 0; column < display.dimX; ++column) {
                const std::string plain = textOf(*display.buffer, 0, column, row, 1);
                const std::string marked = textOf(*display.buffer, 1, column, row, 1);
                // A cell holds "~" where it has no text of the asked kind, so plain text wins and
                // marked text fills the gaps.
                line += plain == "~" ? marked : plain;
                buttons += column < firstButton ? "~" : marked;
            }
            std::ranges::replace(line, '~', ' ');
            text += line + "\n";
            // "Mix Level : 5" gives "Mix Level"; a digit would end the label.
            collect(line, std::regex("(\\*?[A-Z][A-Za-z/]*(?: [A-Za-z]+)*) ?:"));
            const bool hasButtons = row > 0 && row < display.dimY - 2;    // not the title or the program
            // The lookahead leaves the closing "~" in place, because it may also open the next
            // button: "~ MONO-L ~ECONO~" gives both names.
            if (hasButtons)
                collect(buttons, std::regex("~[ .]*([A-Z]+(?:[- ][A-Z]+)*) *(?=~|$)"));
        }
    }

private:
    static constexpr int firstButton = 40;    // marked texts on the left are values

    void collect(const std::string& line, const std::regex& label)
    {
        for (std::sregex_iterator found(line.begin(), line.end(), label), end; found != end; ++found)
            labels.insert((*found)[1]);
    }
};

}

TEST(SettingsPage, explainsEveryLabelOfTheDisplay)
{
    // Declared before the panel, so the folder is removed only after the panel is gone.
    const TemporaryFolder home;
    setenv("HOME", home.path.c_str(), 1);
    RealPanel panel({.folder = RESOURCES});
    ASSERT_TRUE(panel.starts());
    const auto isCalled = [&](int slot) {
        return panel.engine->getbs(Property::slotName, At(slot)) == "Tube";
    };
    int tube = 1;
    // Fails at slot 100 instead of searching forever.
    while (!isCalled(tube))
        ASSERT_LT(++tube, 100);
    panel.engine->setbi(Property::loadProgram, tube);
    panel.engine->setbs(Property::programName, "Other");    // a renamed program can be saved as a new one

    const auto open = [&](const std::string& page) {
        panel.display->setdp();    // goes back to the program page
        panel.pass(2);
        // The page of a single parameter opens only from a chosen line of the list, so both names
        // start at "PRMS".
        const bool isOfLine = page == "PRMS" || page == "PARM";
        panel.open(isOfLine ? "PRMS" : page);
        if (isOfLine)
            panel.click(5, 2);    // chooses the first line
        if (page == "PARM")
            panel.click("  EDIT  ");
    };

    const std::string manual = readFile(PAGES "Panel.md").value() +
                               chapterOf(readFile(PAGES "Settings.md").value(), "## On the panel");
    const Words notExplained{"DRIVE", "EditMode"};    // the program's control, and a title
    // The spaces belong to the texts that are clicked.
    const std::vector<std::string> switches{"ECONO ", "NORMAL",   "BYPASS",   "PROCSS", "MONO-L", "SPLITH",
                                            "<",      " INVIS  ", " VISIB  ", " L ",    " V "};
    for (const std::string heading :
         {"## PROG", "### MEMO", "### PRMS", "### PARM", "### GLOB", "### LFOS", "### FUNS", "### EVFS",
          "### ENVS", "### DYNS", "### MAST", "### KERN", "### DISK", "### MIDI"}) {
        SCOPED_TRACE(heading);
        open(heading.substr(heading.find(' ') + 1));
        const int state = panel.display->getState();
        Shown shown;
        const auto look = [&] {
            // A click may leave the page for a while, and another page's labels must not be mixed
            // in.
            EXPECT_TRUE(panel.reaches([&] { return panel.display->getState() == state; }));
            panel.pass(2);
            shown.look(*panel.display);
        };
        look();
        // click() returns false if the page has no such button. Labels that appear only after a
        // switch are added to those already gathered.
        for (const std::string& button : switches)
            if (panel.click(button))
                look();

        const Words explained = explainedIn(chapterOf(manual, heading));
        for (const std::string& label : shown.labels)
            EXPECT_TRUE(explained.contains(label) || notExplained.contains(label))
                << "the manual doesn't explain " << label;
        for (const std::string& word : explained)
            EXPECT_THAT(shown.text, testing::HasSubstr(word)) << "the page doesn't show it";
    }
}
