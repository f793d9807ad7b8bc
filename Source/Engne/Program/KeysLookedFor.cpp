#include "KeysLookedFor.h"

#include "Files.h"
#include "Latin1.h"
#include "Misspelling.h"
#include "RecentErrors.h"
#include "XmlReader.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <utility>

namespace {

thread_local KeysLookedFor* learning = nullptr;

int numberIn(const CoreAnsx& name)
{
    const size_t place = name.str().find_first_of("0123456789");
    return place == std::string::npos ? 0 : CoreAnsx(name.str().substr(place)).ToInt();
}

// Returns whether an element has a value with a blank on both sides. That is how a save writes values.
bool hasSavedValue(const CoreNode& element)
{
    const std::string& value = element.getvl().str();
    return (value.size() > 2 && value.starts_with(' ') && value.ends_with(' ')) ||
           std::ranges::any_of(element.getcn(), hasSavedValue);
}

bool isSaved(const CoreNode& key, const CoreNode& parent)
{
    const bool isEmpty = key.leaf_() && key.getvl().Trim() == "";
    return hasSavedValue(isEmpty ? parent : key);
}

}

struct KeysLookedFor::File {
    CoreAnsx path;
    std::string_view text;
    XmlPlaces places;
    size_t counted = 0;    // size of the text before the last element that `lineOf` was asked for
    int line = 1;

    // Returns the line in which an element begins. Callers ask in the order of the file, so that large files
    // are counted only once.
    int lineOf(const CoreNode& element)
    {
        const size_t begin = places.elements.at(&element).data() - text.data();
        line += static_cast<int>(std::ranges::count(text.substr(counted, begin - counted), '\n'));
        counted = begin;
        return line;
    }
};

KeysLookedFor::KeysLookedFor(const CoreNode* document, CoreAnsx path)
    : document(document), path(std::move(path)), outer(std::exchange(learning, this))
{
}

KeysLookedFor::~KeysLookedFor()
{
    learning = outer;
    if (document)
        findMistakes();
    if (outer) {
        outer->names.merge(names);
        outer->mistakes.merge(mistakes);
        outer->moved.merge(moved);
    } else {
        // If the load has failed, a later reader could have found what moves the source.
        for (const Mistake& mistake : mistakes)
            if (mistake.source == "" || (complete && !moved.contains(mistake.source)))
                logRemark(mistake.text);
    }
}

void KeysLookedFor::add(const CoreNode* element, const CoreAnsx& name)
{
    if (learning && !learning->names.contains(name.str()))
        learning->names.insert(withoutNumber(name.str()));
    allow(element, name);
}

void KeysLookedFor::allow(const CoreNode* element, const CoreAnsx& name)
{
    if (learning && element)
        learning->lookedFor[element].push_back(name);
}

void KeysLookedFor::addMistake(const CoreNode& element, const CoreAnsx& what, bool onlyByHand)
{
    if (learning)
        learning->doubts.insert_or_assign(&element, Doubt{what, onlyByHand});
}

void KeysLookedFor::addMistakeOf(const CoreAnsx& section, const CoreAnsx& what)
{
    const CoreNode* program = programBeingLoaded();
    if (const CoreNode* element = program ? program->getcd(section) : nullptr)
        addMistake(*element, what);
}

void KeysLookedFor::addSource(const CoreNode& key, const CoreAnsx& source)
{
    constexpr std::array needSections{"MIX", "LFO", "FUN", "EVF", "DNM", "ENV", "RAWFUN"};
    const CoreNode* program = programBeingLoaded();
    if (!program || program->exslc(source) ||
        std::ranges::find(needSections, withoutNumber(source.str())) == needSections.end())
        return;
    const CoreAnsx why = program->getcd(source) ? source + " is empty" : "there is no " + source;
    learning->doubts.insert_or_assign(
        &key, Doubt{"is \"" + source + "\", which never moves: " + why, true, source});
}

void KeysLookedFor::addMoved(const CoreAnsx& source)
{
    if (learning)
        learning->moved.insert(source);
}

void KeysLookedFor::allLookedFor()
{
    if (learning)
        learning->complete = true;
}

// Returns the `PROGRAM` element of the program that is being loaded, also while one of its vector files is
// read. Returns null if the program isn't from a file that its author has written.
const CoreNode* KeysLookedFor::programBeingLoaded()
{
    const KeysLookedFor* ofProgram = learning;
    while (ofProgram && ofProgram->outer)
        ofProgram = ofProgram->outer;
    return ofProgram && ofProgram->document ? ofProgram->document->getcd("PROGRAM") : nullptr;
}

void KeysLookedFor::findMistakes()
{
    try {
        doubtUnread(*document);
        if (doubts.empty())
            return;
        const std::string text = fromEditor(readFile(path).value_or(""));
        std::string converted;
        File file{existingPath(path), latin1Xml(text, converted), {}};
        const CoreNode written = readXml(file.text, &file.places);
        locateDoubts(*document, written, file);
    } catch (...) {    // the document isn't from a text file, or there is no memory
    }
}

// Returns whether a reader has looked for the key in some element, also in the files that refer to this one.
bool KeysLookedFor::isKnownElsewhere(const CoreAnsx& key) const
{
    return names.contains(withoutNumber(key.str())) || (outer && outer->isKnownElsewhere(key));
}

// Returns what is wrong with a key that isn't among the known ones of its element.
KeysLookedFor::Doubt KeysLookedFor::unknown(const CoreAnsx& key, const std::vector<CoreAnsx>& known) const
{
    std::vector<CoreAnsx> family;    // known keys that differ only in their numbers, such as LFO1 for LFO5
    std::ranges::copy_if(known, std::back_inserter(family), [&](const CoreAnsx& name) {
        return withoutNumber(name.str()) == withoutNumber(key.str());
    });
    if (family.empty()) {
        const CoreAnsx meant = probablyMeant(key, known);
        if (meant != "")
            return {"does nothing: is it " + meant + "?", false};
        return {isKnownElsewhere(key) ? "does nothing here" : "does nothing", true};
    }
    const auto [first, last] = std::ranges::minmax(family, {}, numberIn);
    if (numberIn(last) > 0 && numberIn(key) > numberIn(last))
        return {"does nothing: the last one is " + last, true};
    return {"does nothing: is it " + first + "?", true};
}

// Adds doubts for all keys in an element that nothing reads.
void KeysLookedFor::doubtUnread(const CoreNode& element)
{
    const auto known = lookedFor.find(&element);
    if (known == lookedFor.end())    // no reader needs the whole element
        return;

    std::set<CoreAnsx> below;
    for (auto child = element.getcn().rbegin(); child != element.getcn().rend(); ++child) {
        const CoreAnsx key = child->key();
        std::optional<Doubt> doubt;
        if (std::ranges::find(known->second, key) == known->second.end())
            doubt = unknown(key, known->second);
        else if (!below.insert(key).second && !lookedFor.contains(&*child))
            doubt = {"does nothing, as there is another one below", true};
        // If the load has failed, a later reader could have looked for this key. Only misspelt ones are sure.
        if (doubt && (complete || !doubt->onlyByHand))
            doubts.emplace(&*child, *doubt);
        doubtUnread(*child);
    }
}

// Finds the lines of all doubts in an element, by going through the same element in the file.
void KeysLookedFor::locateDoubts(const CoreNode& read, const CoreNode& written, File& file)
{
    auto next = written.getcn().begin();
    for (const CoreNode& key : read.getcn()) {
        const auto same = std::find_if(next, written.getcn().end(), [&](const CoreNode& other) {
            return sameName(other.gettx(), key.gettx());
        });
        if (same == written.getcn().end())
            continue;
        next = std::next(same);

        const auto doubt = doubts.find(&key);
        // The value differs if a session has changed it, or if the file was changed after it had been read.
        const bool isInFile = fromUtf8(key.getvl().Trim().str()) == same->getvl().Trim().str();
        if (doubt != doubts.end() && isInFile && !(doubt->second.onlyByHand && isSaved(*same, written))) {
            const int line = file.lineOf(*same);
            mistakes.insert(
                {file.path, line,
                 key.gettx().Trim() + " in line " + line + " of " + file.path + " " + doubt->second.what,
                 doubt->second.source});
        }
        locateDoubts(key, *same, file);
    }
}
