#include "ProgramFileChanges.h"

#include "XmlWriter.h"

#include <set>

namespace {

// Loads a program from a document, without its responses, and returns the document as a save would then write
// it. So two documents can be compared by what they mean. Throws a CoreAnsx if the program doesn't load.
CoreNode asLoaded(const CoreNode& document, const CoreProg& playing, const CoreAnsx& name)
{
    CoreNode units = document;
    CoreNode& element = units.make({"PROGRAM"});
    std::erase_if(element.getcn(), [](const CoreNode& section) {
        const std::string key = section.key();
        return key.size() > 1 && (key.starts_with("RAW") || key[0] == 'H') && isdigit(key.back());
    });
    element.addcd(CoreNode("A1"))
        .addcd(CoreNode("MUTE", "1"));    // a program needs responses or this section

    CoreProg program(
        {.pool = playing.services.pool, .files = playing.services.files, .blink = playing.services.blink},
        playing.setup);
    program.rate = playing.rate;
    if (!program.load_(&units, {}))
        throw program.readingTag;
    if (program.header.name == "")
        program.header.name = name;

    CoreNode written = document;
    program.write(written, program.settings.programRate > 0, program.settings.programRate);
    return written;
}

std::vector<CoreNode> childrenOf(const CoreNode& element, const std::string& key)
{
    std::vector<CoreNode> children;
    std::ranges::copy_if(element.getcn(), std::back_inserter(children),
                         [&](const CoreNode& child) { return child.key() == key; });
    return children;
}

std::string textOf(const std::vector<CoreNode>& elements)
{
    std::string text;
    for (const CoreNode& element : elements)
        writeXml(text, element, 0, {});
    return text;
}

// Makes the changes in `file` that lead from `before` to `after`. Returns whether there were any.
bool bringChanges(CoreNode& file, const CoreNode& before, const CoreNode& after)
{
    std::set<std::string> keys;
    for (const CoreNode* element : {&before, &after})
        for (const CoreNode& child : element->getcn())
            keys.insert(child.key());

    bool any = false;
    for (const std::string& key : keys) {
        const auto old = childrenOf(before, key), now = childrenOf(after, key);
        if (textOf(old) == textOf(now))
            continue;
        const bool isSection = old.size() == 1 && now.size() == 1 && file.getcc(key) == 1 &&
                               !old[0].leaf_() && !now[0].leaf_() && !file.getcd(key)->leaf_();
        if (isSection) {
            any |= bringChanges(*file.getcd(key), old[0], now[0]);
            continue;
        }
        file.delcn(key);
        for (const CoreNode& child : now)
            file.addcd(child);
        any = true;
    }
    return any;
}

}

CoreNode withChanges(CoreNode file, const CoreNode& present, const CoreProg& playing, const CoreAnsx& name)
try {
    if (!file.getcd("PROGRAM"))    // a new file
        return present;
    const CoreNode now = asLoaded(present, playing, name);
    bringChanges(file, asLoaded(file, playing, name), now);
    // Some keys only count beside others. If one of these was left out, write them all.
    CoreNode rest = file;
    return bringChanges(rest, asLoaded(file, playing, name), now) ? present : file;
} catch (const CoreAnsx&) {
    return present;
}
