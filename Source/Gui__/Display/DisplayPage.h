#pragma once

#include "DisplayDesk.h"

#include <memory>

// One pass, as the page that shows it sees it.
struct DisplayPass {
    CoreAnsx event;      // leads to another page, in the next pass; the last one set counts
    int x = 0, y = 0;    // the cell that was pressed in this pass; (0, 0) when none was
    int program = 0;     // that is loaded: bank × 100 + slot
    std::vector<DisplayDesk::Variable> command{};    // for the batch
    CoreAnsx failure{};                              // of the page itself: the batch shows it
};

// A page of the display. It lives as long as the display, and keeps to itself what no other page needs.
class DisplayPage {
public:
    explicit DisplayPage(DisplayDesk& desk)
        : desk(desk), screen(*desk.buffer), engine(*desk.parameterView), selectors(desk.selectors),
          editors(desk.editors)
    {
    }
    virtual ~DisplayPage() = default;

    // Once when it becomes current, on an empty page area. One that sets an event isn't drawn.
    virtual void setUp(DisplayPass& pass) = 0;
    virtual void cycle(DisplayPass& pass) = 0;    // each pass, the first one too

protected:
    struct Label {
        const char* text;
        int column, row;
    };
    void writeLabels(std::initializer_list<Label> labels);

    // What several pages show
    void drawTitle(const CoreAnsx& text, int width = 48);
    void drawRate(int column);    // how often the program's controls act
    void drawRateOfHost(int column);
    void drawLoad(int column);
    void drawMemory(int column);                           // that the program takes
    void drawProgram(int number, const CoreAnsx& name);    // and its description, above the menu bar

    // Buttons, which also act. An event names the page that comes then.
    void drawExit(DisplayPass& pass, const char* event = "PROG");
    void drawSaveProgram(DisplayPass& pass, int row, const char* event);
    void drawSaveSettings(DisplayPass& pass, const char* event);    // which comes back when that has failed
    void drawEconomy(const DisplayPass& pass, int column, int row);

    bool presses(const DisplayPass& pass, int column, int row, const CoreAnsx& button);    // draws it, too
    // From row 1 on: -1 when its upper end is pressed, 1 when its lower end is, otherwise 0.
    int drawScrollBar(const DisplayPass& pass, int column, int lastRow);

    DisplayDesk& desk;
    CoreDsbf& screen;
    CoreVdsp& engine;
    CoreDsgt& selectors;
    CoreDsge& editors;
};

// What the page states show. Each maker stands in its page's source file.
using PageMaker = std::unique_ptr<DisplayPage>(DisplayDesk&);

PageMaker programPage, simpleProgramPage;
PageMaker listPage, simpleListPage;
PageMaker masterPage, simpleMasterPage;
PageMaker midiPage, diskPage, kernelPage, memoryPage;
PageMaker lfoPage, globalPage, functionPage, followerPage, envelopePage, dynamicsPage;
PageMaker parametersPage, parameterPage;
PageMaker aboutPage, testPage;
