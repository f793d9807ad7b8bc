#include "CoreButl.h"
#include "CoreMmry.h"
#include "Files.h"
#include "Ratio.h"

#include <filesystem>
#include <fstream>
#include <sys/stat.h>

// Measures how long it takes to open and to scan a library of thousands of programs.

namespace {

namespace fs = std::filesystem;

struct Programs {
    explicit Programs(int count)
    {
        fs::remove_all(folder);
        for (const char* name : {"Programs", "Setups"})
            fs::create_directories(folder / name);
        std::string values;    // about as much as a real program contains
        for (int i = 0; i < 300; ++i)
            values += "<GAIN> " + std::to_string(i) + ".5 </GAIN>";
        std::string entries;
        for (int i = 0; i < count; ++i) {
            const std::string name = "Program " + std::to_string(i);
            std::ofstream(folder / "Programs" / (name + ".xml"))
                << "<PROGRAM><NAME>" << name << "</NAME><CATEGORY>REV</CATEGORY><H1>" << values
                << "</H1></PROGRAM>";
            entries += "<PROGRAM><SEQUENCE>" + std::to_string(i) + "</SEQUENCE><FILENAME>" + name +
                       "</FILENAME></PROGRAM>";
        }
        std::ofstream(folder / "Setups/main.xml") << "<SETUP>" << entries << "</SETUP>";
        setup.dataPath = folder.string() + "/";
        setup.setupSubPath = "Setups/";
        setup.programSubPath = "Programs/";
        setup.cacheSubPath = "Cache/";
        setup.cached = setup.secondLevel = true;
    }
    ~Programs() { fs::remove_all(folder); }

    void open() const    // opens the library as a processor does when it boots
    {
        CoreMmry library(pool, setup);
        library.init2();
        library.loads("main.xml", 0, {.clearBank = true});
        library.scanp(false);
    }

    const fs::path folder = fs::temp_directory_path() / "LibraryBench";
    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    LibrarySetup setup;
};

// Compares opening a cached library to the file accesses alone: reading the program list and the cache's
// index, listing both folders, and getting the time and size of each program file. The argument is 0 for a
// cache that holds XML, and 1 for a cache that holds rows.
void StartFromTheCache(benchmark::State& state)
{
    Programs programs(5000);
    programs.setup.cacheRows = state.range(0) == 1;
    programs.open();
    std::vector<std::string> files;
    for (const auto& entry : fs::directory_iterator(programs.folder / "Programs"))
        files.push_back(entry.path());
    const auto readFiles = [&] {
        CoreXml_ list;
        list.getff((programs.folder / "Setups/main.xml").string());
        benchmark::DoNotOptimize(readFile((programs.folder / "Cache/~index").string()));
        for (const char* folder : {"Cache", "Programs"})
            for (const auto& entry : fs::directory_iterator(programs.folder / folder))
                benchmark::DoNotOptimize(entry);
        struct stat about;
        for (const std::string& file : files)
            benchmark::DoNotOptimize(::stat(file.c_str(), &about));
    };
    reportRatio(
        state, [&] { programs.open(); }, readFiles);
}

void ColdStart(benchmark::State& state)
{
    Programs programs(5000);
    const auto cold = [&] {
        fs::remove_all(programs.folder / "Cache");
        programs.open();
    };
    const auto warm = [&] { programs.open(); };
    reportRatio(state, cold, warm);
}

void ForcedScan(benchmark::State& state)
{
    Programs programs(10000);
    CoreMmry library(programs.pool, programs.setup);
    const auto walk = [&] {
        for (const auto& entry : fs::directory_iterator(programs.folder / "Programs"))
            benchmark::DoNotOptimize(std::ifstream(entry.path()).get());
    };
    reportRatio(
        state, [&] { library.scanp(true); }, walk);
}

}

BENCHMARK(StartFromTheCache)->Arg(0)->Arg(1)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK(ColdStart)->Iterations(2)->Unit(benchmark::kMillisecond);
BENCHMARK(ForcedScan)->Iterations(10)->Unit(benchmark::kMillisecond);
