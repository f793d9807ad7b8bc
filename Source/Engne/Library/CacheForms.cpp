#include "CacheForms.h"

#include "CoreButl.h"

#include <algorithm>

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
using Texts = std::array<CoreAnsx, 11>;    // of an entry, by column

const struct {
    CoreAnsx tag;
    Column column;
    bool always;    // otherwise it is left out when there is nothing to say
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

// XML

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

CoreMelc XmlCache::programOf(const CoreNode& cacheElement)
{
    Texts texts;
    for (const auto& [tag, column, always] : elements)
        texts[column] = cacheElement.getls(tag);
    if (texts[category1] == "")
        texts[category2] = "";
    texts[packed] = texts[packed].ToInt() != 0 ? "1" : "0";
    return ::programOf(std::move(texts));
}

std::optional<CoreMelc> XmlCache::parsed(const CoreAnsx& entry) const
{
    CoreXml_ document;
    try {
        const CoreNode* root = document.getfc(entry);
        const CoreNode* element = root ? root->getcd("CACHE") : nullptr;
        return element ? std::optional(programOf(*element)) : std::nullopt;
    } catch (const CoreAnsx&) {
        return {};
    }
}

void XmlCache::writeSecondLevel()
{
    if (!secondLevelRead || !setup.secondLevel || !changed)
        return;
    CoreAnsx all = "<CACHE2NDLEVEL>";
    for (const auto& [key, program] : entries)
        all += written(program);
    changed = !CoreButl::setas(folder + secondLevelFile, all + "</CACHE2NDLEVEL>");
}

// Rows

CoreAnsx RowCache::written(const CoreMelc& program) const
{
    CoreCsvb row('\t');
    const Texts texts = textsOf(program);
    for (int column = 0; column < static_cast<int>(texts.size()); ++column) {
        std::string text = texts[column].str();
        std::ranges::replace_if(
            text, [](char c) { return c == '\t' || c == '\b' || c == '\r'; }, ' ');
        row.set__(column, text);    // separators would cut the row
    }
    return row.settc();
}

std::optional<CoreMelc> RowCache::parsed(const CoreAnsx& entry) const
{
    CoreCsvb row('\t');
    if (!row.getfc(entry))
        return {};
    Texts texts;
    for (int column = 0; column < static_cast<int>(texts.size()); ++column)
        texts[column] = row.get__(column);
    return programOf(texts);
}

void RowCache::readLog()
{
    if (!setup.secondLevel)
        return;
    int outdated = 0;
    CoreCsvb row('\b');
    log->getff(logFile(), false);
    while (log->pop__(row))
        if (const auto program = parsed(row.get__(1)))
            outdated += !entries.insert_or_assign(row.get__(0), *program).second;

    if (outdated <= setup.compactionThreshold)
        return;
    log = emptyLog();
    for (const auto& [key, program] : entries)
        if (key != "")
            push(key, program);
    log->settf(logFile());
}

void RowCache::push(const CoreAnsx& key, const CoreMelc& program)
{
    CoreCsvb row('\b');
    row.set__(0, key);
    row.set__(1, written(program));
    log->push_(row);
}

void RowCache::added(const CoreAnsx& key, const CoreMelc& program)
{
    if (!setup.secondLevel)
        return;
    push(key, program);
    log->settf(logFile());
}
