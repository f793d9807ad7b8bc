#include "CoreButl.h"
#include "CoreLog_.h"
#include "DisplayPage.h"
#include "Latin1.h"

namespace {

// Loads, clears and saves banks of 100 programs, and shows how the engine is set up.
//
// The first bank, programs 0 to 99, always belongs to the current library. If the user selects the first
// bank, the page also selects the current library, and vice versa.
class DiskPage : public DisplayPage {
public:
    using DisplayPage::DisplayPage;

    void setUp(DisplayPass&) override
    {
        const CoreAnsx server = engine.getsd();
        drawLine(6, DataLclz::sCdisklatencylabel,
                 CoreAnsx(static_cast<int>(engine.getbl(Property::latency))));
        drawLine(7, DataLclz::sCdiskallcmemlabel, engine.getbs(Property::memoryText));
        drawLine(8, DataLclz::sCdiskshrdmemlabel, engine.getbs(Property::sharedMemoryText));
        drawLine(9, DataLclz::sCdiskbufferslabel, "");
        drawLine(10, DataLclz::sCdiskversionlabel,
                 CoreAnsx(CoreLog_::sCproductn) + " " + CoreLog_::sCversion_);
        drawLine(11, DataLclz::sCdiskbridge_label, engine.getbs(Property::gpuVersion));
        drawLine(12, DataLclz::sCdiskserver_label, server == "0" ? notAvailable : server);

        selectors.reset(2, true, true, 1);
        selectors.gettx(library)->defne(0, valueColumn, 3, 16, "", false, -1);
        if (engine.getbb(Property::archiveData))    // all data are in one archive, without libraries
            return;
        drawLine(3, DataLclz::sCdisklibrarylabel, "");
        drawLine(4, DataLclz::sCdiskbanklabel, "");
        libraries = desk.readr(engine.getbs(Property::setupFolder), "*.XML");
        std::erase_if(libraries, [](const CoreAnsx& name) { return name.str().starts_with('~'); });
        for (CoreAnsx& name : libraries)
            name = fromUtf8(name.str());
        // SAVE creates the current library if it has no file yet, such as that of a second chain.
        const CoreAnsx current = currentLibrary();
        const int count = static_cast<int>(libraries.size());
        if (isGiven(current) && CoreButl::getci(current, count, libraries.data(), false, true) < 0)
            libraries.push_back(current);
        selectors.gettx(library)->setel(libraries, 0);
        selectors.gettx(bank)->defne(0, valueColumn, 4, 9, "", false, -1);
        selectors.gettx(bank)->setel(DataLclz::sCdiskbank, 0);
    }

    void cycle(DisplayPass& pass) override
    {
        drawTitle("  DiskMode", DisplayDesk::iCdimx);
        drawMemory(44);
        if (engine.getbb(Property::archiveData))
            return;
        selectors.focus(pass.x, pass.y, desk.pointerDown);
        selectors.draw_();
        const int chosenBank = selectors.gettx(bank)->getel();
        const int chosenLibrary = selectors.gettx(library)->getel();
        keepTogether(chosenBank, chosenLibrary);
        drawCommands(pass, chosenBank, chosenLibrary);
        drawBuffers();
    }

private:
    enum { library, bank };    // numbers of the selectors
    static constexpr int valueColumn = 17;
    static constexpr int firstBank = DataLclz::iCdiskbank - 1;    // the bank list's last entry, "000..099"
    static constexpr const char* notAvailable = "N/A";

    void drawLine(int row, const CoreAnsx& label, const CoreAnsx& value)
    {
        screen.write(label, 0, row, 0);
        screen.write(value, valueColumn, row, 0);
    }

    CoreAnsx currentLibrary() { return fromUtf8(engine.getbs(Property::libraryName).str()); }

    bool isCurrent(int chosenLibrary)
    {
        return chosenLibrary < std::ssize(libraries) &&
               libraries[chosenLibrary].UpperCase() == currentLibrary().UpperCase();
    }

    // Returns whether the first chain starts from this library. So do chains without a library of their own.
    bool isOfFirstChain(int chosenLibrary)
    {
        const CoreAnsx first = fromUtf8(desk.engine->getbs(Property::libraryName).str());
        return libraries[chosenLibrary].UpperCase() == first.UpperCase();
    }

    void keepTogether(int chosenBank, int chosenLibrary)
    {
        CoreDstx& libraryChoice = *selectors.gettx(library);
        CoreDstx& bankChoice = *selectors.gettx(bank);
        const int count = static_cast<int>(libraries.size());
        if (bankChoice.ischg()) {
            if (chosenBank == firstBank)
                libraryChoice.setel(CoreButl::getci(currentLibrary(), count, libraries.data(), false, false));
            else if (isCurrent(chosenLibrary))
                libraryChoice.setel((chosenLibrary + 1) % count);
        } else if (libraryChoice.ischg()) {
            if (isCurrent(chosenLibrary))
                bankChoice.setel(firstBank);
            else if (chosenBank == firstBank)
                bankChoice.setel(0);
        }
    }

    void drawCommands(DisplayPass& pass, int chosenBank, int chosenLibrary)
    {
        const bool isFirst = chosenBank == firstBank;
        const bool hasLibrary = !libraries.empty();
        const CoreAnsx name = hasLibrary ? libraries[chosenLibrary] : CoreAnsx();
        const CoreAnsx number = isFirst ? CoreAnsx("+0") : CoreAnsx(chosenBank + 1);
        if (presses(pass, 50, 1, "  LOAD  ") && !isFirst && hasLibrary)
            start(pass, {{"LIBRARY", name},
                         {"BANK", number},
                         {"BANKCLEARED", DataLclz::sCgenclearedbankprint},
                         {"LOADED", DataLclz::sCgenloadedprint},
                         {"ACTION", "DISK"},
                         {"NEXTSTEP", "READSETUP"}});
        if (presses(pass, 50, 2, "  CLEAR ") && !isFirst)
            start(pass, {{"BANK", number},
                         {"BANKCLEARED", DataLclz::sCgenclearedbankprint},
                         {"LOADED", DataLclz::sCgenloadedprint},
                         {"ACTION", "DISK"},
                         {"NEXTSTEP", "CLEARBANK"}});
        // Save only the first bank to a library that the next start loads into the first bank.
        if (presses(pass, 50, 3, "  SAVE  ") && hasLibrary &&
            (isFirst || !(isCurrent(chosenLibrary) || isOfFirstChain(chosenLibrary))))
            start(pass, {{"LIBRARY", name},
                         {"BANK", number},
                         {"BANKSAVED", DataLclz::sCgenbanksavedprint},
                         {"BANKSTRING", DataLclz::sCdiskbank[chosenBank]},
                         {"ACTION", "DISK"},
                         {"NEXTSTEP", "SAVEBANK"}});
    }

    void start(DisplayPass& pass, const std::vector<DisplayDesk::Variable>& variables)
    {
        desk.command(pass, variables);
        desk.rescanMenus = true;
    }

    void drawBuffers()
    {
        if (engine.getbs(Property::gpuVersion) != notAvailable)
            screen.write(CoreButl::lpad_(engine.getbi(Property::load, At(1)), 3, ' ') + DataLclz::sCunitpc,
                         52, 11, 0);
        const CoreAnsx sizes =
            CoreAnsx(engine.getbi(Property::hostBlockSize)) + "/" + engine.getbi(Property::collectedBlock);
        screen.write(CoreButl::rpad_(sizes + (engine.getbb(Property::zeroLatency) ? " (0)" : ""), 40, ' '),
                     valueColumn, 9, 0);
    }

    std::vector<CoreAnsx> libraries;
};

}

std::unique_ptr<DisplayPage> diskPage(DisplayDesk& desk)
{
    return std::make_unique<DiskPage>(desk);
}
