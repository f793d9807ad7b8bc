#include "CacheForms.h"

#include "CoreButl.h"
#include "CoreHutl.h"

#include <algorithm>
#include <charconv>
#include <set>

namespace {

enum Column {
    file,
    veltaFile,
    name,
    category,
    vendor,
    category1,
    category2,
    description,
    packed,
    unused,
    source
};
using Texts = std::array<CoreAnsx, 11>;    // texts of a cache entry, by column

const struct {
    CoreAnsx tag;
    Column column;
    bool always;    // whether the element is written even without a value
} elements[] = {
    {"ORIGINALFILENAME", file, true},
    {"VELTAFILE", veltaFile, false},
    {"NAME", name, true},
    {"VENDOR", vendor, false},
    {"CATEGORY", category, true},
    {"SUBCATEGORY1", category1, false},
    {"SUBCATEGORY2", category2, false},
    {"DESCRIPTION", description, true},
    {"WASCRYPTED", packed, true},
    {"CACHEDFILE", source, true},
};

Texts textsOf(const CoreMelc& program)
{
    const auto& categories = program.categories;
    Texts texts = {program.programFile,
                   program.veltaFile,
                   program.name,
                   categories[0],
                   program.vendor,
                   categories[1],
                   categories[2],
                   program.description,
                   program.packed ? "1" : "0",
                   "0",
                   program.cachedFile};
    for (const auto& element : elements)
        if (!element.always && texts[element.column] == "0")
            texts[element.column] = "";
    return texts;
}

CoreMelc programOf(Texts texts)
{
    CoreMelc program;
    program.programFile = std::move(texts[file]);
    program.veltaFile = std::move(texts[veltaFile]);
    program.name = std::move(texts[name]);
    program.categories = {std::move(texts[category]), std::move(texts[category1]),
                          std::move(texts[category2])};
    program.vendor = std::move(texts[vendor]);
    program.description = std::move(texts[description]);
    program.packed = texts[packed] == "1";
    program.cachedFile = std::move(texts[source]);
    return program;
}

}

// The index file. An entry holds the program's texts, then the time and the size of the file that was read.

namespace {

constexpr char fieldEnd = '\x1f';
constexpr char entryEnd = '\x1e';
// Change this whenever the code reads program files differently, so that old index files are ignored.
constexpr std::string_view version = "2\x1e";

// Returns the text up to the next `end`, and removes that text and the `end` from `text`. Returns nothing if
// there is no `end`.
std::optional<std::string_view> take(std::string_view& text, char end)
{
    const size_t size = text.find(end);
    if (size == text.npos)
        return {};
    const std::string_view taken = text.substr(0, size);
    text.remove_prefix(size + 1);
    return taken;
}

std::optional<CoreMelc> indexed(std::string_view entry)
{
    Texts texts;
    for (CoreAnsx& text : texts) {
        const auto field = take(entry, fieldEnd);
        if (!field)
            return {};
        text = *field;
    }
    CoreMelc program = programOf(std::move(texts));
    for (long* number : {&program.source.changedAt, &program.source.size}) {
        const std::string_view field = take(entry, fieldEnd).value_or("");
        if (std::from_chars(field.data(), field.data() + field.size(), *number).ec != std::errc())
            return {};
    }
    return program;
}

}

std::vector<CoreMelc> readCacheIndex(const CoreAnsx& path)
{
    const std::string content = readFile(path).value_or("");
    std::vector<CoreMelc> programs;
    programs.reserve(std::ranges::count(content, entryEnd));
    if (content.starts_with(version))
        for (std::string_view rest = std::string_view(content).substr(version.size());
             const auto entry = take(rest, entryEnd);)
            if (auto program = indexed(*entry))
                programs.push_back(std::move(*program));
    return programs;
}

bool writeCacheIndex(const CoreAnsx& path, const std::vector<const CoreMelc*>& programs)
{
    std::string content(version);
    for (const CoreMelc* program : programs) {
        for (const CoreAnsx& text : textsOf(*program))
            content += text.str() + fieldEnd;
        for (const long number : {program->source.changedAt, program->source.size})
            content += std::to_string(number) + fieldEnd;
        content += entryEnd;
    }
    return FileFinder().replaceFile(path, content);
}

// Cache files in XML

CoreAnsx XmlCache::written(const CoreMelc& program) const
{
    const Texts texts = textsOf(program);
    CoreXml_ document;
    document.bldrt("CACHE");
    for (const auto& [tag, column, always] : elements)
        if (always || texts[column] != "")
            document.getrt()->getcd()->addcd(CoreNode(tag, texts[column]));
    return document.settc();
}

CoreAnsx XmlCache::fileContent(const CoreAnsx& entry) const
{
    return CoreButl::sCxmlheader + entry + "\n";
}

void XmlCache::saveSecondLevel()
{
    const CoreAnsx file = folder + "~2ndlevel.xml";
    if (!hasScanned() || !setup.secondLevel || CoreHutl::getst(file) >= CoreHutl::getst(indexFile()))
        return;
    CoreAnsx all = "<CACHE2NDLEVEL>";
    for (const auto& [name, program] : byName())
        all += written(*program);
    FileFinder().replaceFile(file, all + "</CACHE2NDLEVEL>\n");
}

// Cache files with rows of text

CoreAnsx RowCache::written(const CoreMelc& program) const
{
    CoreCsvb row('\t');
    const Texts texts = textsOf(program);
    for (int column = 0; column < static_cast<int>(texts.size()); ++column) {
        std::string text = texts[column].str();
        // Replace separators within a text, as they would split the row.
        std::ranges::replace_if(
            text, [](char c) { return c == '\t' || c == '\b' || c == '\r'; }, ' ');
        row.set__(column, text);
    }
    return row.settc();
}

void RowCache::tidyLog()
{
    if (!setup.secondLevel)
        return;
    const auto programs = byName();
    std::set<CoreAnsx> logged;
    int outdated = 0;
    CoreCsvb row('\b');
    log->getff(logFile(), false);
    while (log->pop__(row))
        outdated += !logged.insert(row.get__(0)).second;
    if (outdated <= setup.compactionThreshold && logged.size() >= programs.size())
        return;

    log = emptyLog();
    for (const auto& [name, program] : programs)
        if (name != "")
            push(*program);
    log->settf(logFile());
}

void RowCache::push(const CoreMelc& program)
{
    CoreCsvb row('\b');
    row.set__(0, cacheName(program));
    row.set__(1, written(program));
    log->push_(row);
}

void RowCache::added(const CoreMelc& program)
{
    if (!setup.secondLevel)
        return;
    push(program);
    log->settf(logFile());
}
