/*
 * Both benchmarks give a loop of our code and a peer loop to reportRatio. The first parses one
 * generated text of 12 sections with five values each, using a new document for each turn. The
 * second writes an archive to the temporary directory once, then compares loading it to reading
 * the file from start to end.
 */
#include "CoreFsys.h"
#include "Ratio.h"

#include <filesystem>
#include <pugixml.hpp>

// Compares our XML parser to pugixml, and opening an archive to only reading its bytes.

namespace {

std::string programText()
{
    std::string text = "<PROGRAM>";
    for (int section = 0; section < 12; ++section) {
        text += "<H" + std::to_string(section) + ">";
        for (const char* key : {"OFFSET", "FADEIN", "LENGTH", "SMOOTH", "GAINLIMITER"})
            text += std::string("<") + key + "> 1234.5 </" + key + ">";
        text += "</H" + std::to_string(section) + ">";
    }
    return text + "</PROGRAM>";
}

void TenThousandPrograms(benchmark::State& state)
{
    const CoreAnsx text = programText();
    const auto ours = [&] {
        for (int i = 0; i < 10000; ++i) {
            CoreXml_ document;
            benchmark::DoNotOptimize(document.getfc(text));
        }
    };
    const auto peer = [&] {
        for (int i = 0; i < 10000; ++i) {
            pugi::xml_document document;
            // load_buffer parses a copy of its own, so `text` stays intact for the next turn.
            document.load_buffer(text.c_str(), text.Length());
            benchmark::DoNotOptimize(document.first_child());
        }
    };
    reportRatio(state, ours, peer);
}

void ArchiveOfTenThousandItems(benchmark::State& state)
{
    const std::string path = std::filesystem::temp_directory_path() / "bench.v2s";
    const auto pool = std::make_shared<CorePool>();
    CoreFsys made(pool);
    const std::string content(16384, 'x');
    for (int i = 0; i < 10000; ++i) {
        bool isNew;
        // The names differ by the index, so the archive gets 10,000 items of 16 KiB, about 156 MiB
        // in all.
        made.setit(made.crtit(isNew, CoreAnsx("programs/item") + CoreAnsx(i) + ".wav"), content.data(),
                   content.size());
    }
    made.savea(path, state.range(0) ? ArchiveChecksum::crc32 : ArchiveChecksum::none, CoreXmlm::plain);

    // `files` is destroyed inside the lambda, so its destruction is part of the measured time.
    const auto open = [&] {
        CoreFsys files(pool);
        files.loada(path);
    };
    const auto readBytes = [&] {
        const auto file = CoreVfle::open_(path);
        std::string piece(1 << 18, '\0');
        while (file->vread(piece.data(), piece.size()) > 0)
            benchmark::ClobberMemory();
    };
    reportRatio(state, open, readBytes);
    // Both loops open the file anew in each turn, so it can go only after the measurement.
    std::filesystem::remove(path);
}

}

BENCHMARK(TenThousandPrograms)->Iterations(5);
BENCHMARK(ArchiveOfTenThousandItems)->Arg(0)->Arg(1)->Iterations(20);
