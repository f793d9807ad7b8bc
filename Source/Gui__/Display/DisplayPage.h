#pragma once

#include "DisplayDesk.h"

#include <memory>

// Input for the current page in a pass (one update of the display), and the page's requests.
struct DisplayPass {
    CoreAnsx event;      // event that leads to the next page
    int x = 0, y = 0;    // cell that was pressed in this pass; (0, 0) without a press
    int program = 0;     // number of the loaded program: bank × 100 + slot
    // Whether the page opened so recently that a press may still be meant for the page before
    bool isNew = false;
    // If `event` begins a batch (a command of several steps), these are the batch's variables.
    std::vector<DisplayDesk::Variable> command{};
    CoreAnsx failure{};    // the page's error message, which the next batch shows
};

// A page of the display. It lives as long as the display.
class DisplayPage {
public:
    explicit DisplayPage(DisplayDesk& desk)
        : desk(desk), screen(*desk.buffer), engine(*desk.parameterView), selectors(desk.selectors),
          editors(desk.editors)
    {
    }
    virtual ~DisplayPage() = default;

    // Called when the page is opened or has to be rebuilt. The page's part of the screen has been cleared. If
    // setUp sets an event, the page isn't drawn.
    virtual void setUp(DisplayPass& pass) = 0;
    virtual void cycle(DisplayPass& pass) = 0;    // called in each pass that draws the page

protected:
    struct Label {
        const char* text;
        int column, row;
    };
    void writeLabels(std::initializer_list<Label> labels);

    // Texts that several pages show
    void drawTitle(const CoreAnsx& text, int width = 48);
    void drawUpdatePeriod(int column);
    void drawSampleRate(int column);
    void drawLoad(int column);
    void drawMemory(int column);    // draws the size of the program's impulse responses
    // Draws `number`, `name` and the loaded program's description above the menu bar.
    void drawProgram(int number, const CoreAnsx& name);

    // Draw a button, and act if the button is pressed. `event` leads to the page that follows.
    void drawExit(DisplayPass& pass, const char* event = "PROG");
    void drawSaveProgram(DisplayPass& pass, int row, const char* event);
    void drawSaveSettings(DisplayPass& pass, const char* event);    // `event` is only used if saving fails
    void drawEconomy(const DisplayPass& pass, int column, int row);

    // Draws a button, and returns whether the button is pressed.
    bool presses(const DisplayPass& pass, int column, int row, const CoreAnsx& button);
    // Draws a scroll bar from row 1 on. Returns −1 for a press on its upper end, 1 for its lower end, or 0.
    int drawScrollBar(const DisplayPass& pass, int column, int lastRow);

    DisplayDesk& desk;
    CoreDsbf& screen;
    CoreVdsp& engine;
    CoreDsgt& selectors;
    CoreDsge& editors;
};

// Functions that make the pages. The source file of each page defines the page's function.
using PageMaker = std::unique_ptr<DisplayPage>(DisplayDesk&);

PageMaker programPage, simpleProgramPage;
PageMaker listPage, simpleListPage;
PageMaker masterPage, simpleMasterPage;
PageMaker midiPage, diskPage, kernelPage, memoryPage;
PageMaker lfoPage, globalPage, functionPage, followerPage, envelopePage, dynamicsPage;
PageMaker parametersPage, parameterPage;
PageMaker aboutPage, testPage;
