#include "ProgramFileChanges.h"

#include "FollowerTypes.h"
#include "Misspelling.h"
#include "XmlWriter.h"

#include <array>
#include <map>
#include <set>

namespace {

// Loads a program from a document, without its responses and without units that only a file can change.
// Returns its `PROGRAM` element as a save would then write it. So two documents can be compared by what they
// mean. Throws a CoreAnsx if the program doesn't load.
CoreNode asLoaded(const CoreNode& document, const CoreProg& playing)
{
    CoreXml_ units;
    units.setrt(document);
    CoreNode& element = units.getrt()->make({"PROGRAM"});
    std::erase_if(element.getcn(), [](const CoreNode& section) {
        constexpr std::array leftOut{"H",   "A",   "RAW",     "RAWFUN",       "CLIPPER", "INPUTCLIPPER",
                                     "CON", "AUX", "BLENDER", "INPUTBLENDER", "DELAYER"};
        return !section.leaf_() && std::ranges::find(leftOut, withoutNumber(section.key())) != leftOut.end();
    });
    element.addcd(CoreNode("A1"))
        .addcd(CoreNode("MUTE", "1"));    // a program needs responses or this section

    CoreProg program({.pool = playing.services.pool, .files = playing.services.files}, playing.setup);
    program.rate = playing.rate;
    units.getfc(units.settc());    // processors load programs from this text, in which "0" becomes a value
    if (!program.load_(units.getrt(), {}))
        throw program.readingTag;
    for (CoreLfo_& lfo : program.units.lfos)
        if (lfo.settings().shape == "")    // without a shape, the LFO wouldn't be written
            lfo.settings().shape = DataGfun().getgf(0, "")->getky();

    CoreNode written = document;
    program.write(written, program.settings.programRate > 0, program.settings.programRate);
    return *written.getcd("PROGRAM");
}

CoreNode::Children childrenOf(const CoreNode& element, const std::string& key)
{
    CoreNode::Children children;
    std::ranges::copy_if(element.getcn(), std::back_inserter(children),
                         [&](const CoreNode& child) { return child.key() == key; });
    return children;
}

std::string textOf(const CoreNode::Children& elements)
{
    std::string text;
    for (const CoreNode& element : elements)
        writeXml(text, element, 0, {});
    return text;
}

// Returns keys that `present` has although nobody has changed them: they don't belong into the program's
// file.
std::vector<CoreAnsx> keysToLeaveOut(const CoreNode& file, const CoreNode& present, const CoreAnsx& fileName)
{
    std::vector<CoreAnsx> keys{"SEQUENCE", "ORIGINALFILENAME", "ORIGINALALTERNATIVEFILENAME",
                               "VECTORFILENAME", "WASCRYPTED"};    // sessions add these
    if (!file.exslc("NAME") && present.getls("NAME") == fileName)
        keys.push_back("NAME");

    // If the file lacks EVF5 to EVF8, a load switches them off and copies EVF1's keys to them. The copies
    // stay the same when the user changes EVF1. Followers that are still alike are such copies.
    std::map<std::string, std::vector<CoreAnsx>> copies;
    for (const char* key : {"EVF5", "EVF6", "EVF7", "EVF8"})
        if (const CoreNode* follower = present.getcd(key);
            follower && !file.exslc(key) && follower->getli("EXP") == FollowerType::off)
            copies[textOf(follower->getcn())].push_back(key);
    for (const auto& [values, alike] : copies)
        if (alike.size() > 1)
            keys.insert(keys.end(), alike.begin(), alike.end());
    return keys;
}

// Returns keys that the file must have even if their values are the defaults.
std::vector<CoreAnsx> keysToWrite(const CoreNode& before, const CoreNode& present, const CoreMelc& arrived)
{
    std::vector<CoreAnsx> keys;
    // A load ignores a source without its factor.
    for (const CoreAnsx gain : {"FEEDBACK", "GAINDRY"})
        if (before.getls(gain + "SOURCE") != present.getls(gain + "SOURCE"))
            keys.push_back(gain + "FACTOR");
    // A load without these keys leaves the gains as the program before had them. If the program already had
    // edits when it was loaded, such as from a session, nothing tells whether the gains are among them.
    const CoreNode* const old = arrived.document ? arrived.document->getrt()->getcd("PROGRAM") : nullptr;
    for (const char* gain : {"GAININ", "GAINOUT"})
        if (arrived.edited || (old && old->exslc(gain) && old->getls(gain) != present.getls(gain)))
            keys.push_back(gain);
    return keys;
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
        const bool areSections =
            old.size() == 1 && now.size() == 1 && !old.front().leaf_() && !now.front().leaf_();
        if (areSections) {
            const bool isNew = !file.exslc(key);
            CoreNode& section = file.make({key});
            any |= bringChanges(section, old.front(), now.front());
            // EVF5 to EVF8 get EVF1's keys while their own section is missing or empty. So write one key: the
            // next attempt adds the others that are necessary.
            if (isNew && section.leaf_())
                section.addcd(now.front().getcn().front());
        } else {
            file.delcn(key);
            file.getcn().insert(file.getcn().end(), now.begin(), now.end());
            any = true;
        }
    }
    return any;
}

}

CoreNode withChanges(CoreNode file, const CoreNode& present, const ProgramToSave& playing)
try {
    CoreNode* const program = file.getcd("PROGRAM");
    if (!program)    // a new file
        return present;
    CoreNode now = asLoaded(present, playing.program);
    const std::vector<CoreAnsx> leftOut = keysToLeaveOut(*program, now, playing.fileName);
    for (const CoreAnsx& key : leftOut)
        now.delcn(key);

    // Some keys are the defaults of others, and a new section switches its unit on. So load the changed file,
    // too, until it is right.
    for (int attempt = 0; attempt < 4; ++attempt) {
        CoreNode before = asLoaded(file, playing.program);
        for (const CoreAnsx& key : leftOut)
            before.delcn(key);
        for (const CoreAnsx& key : keysToWrite(before, now, playing.arrived))
            if (!program->exslc(key))
                before.delcn(key);
        if (!bringChanges(*program, before, now))
            return file;
    }
    return present;
} catch (const CoreAnsx&) {
    return present;
}
