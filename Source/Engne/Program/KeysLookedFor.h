#pragma once

#include "CoreNode.h"

#include <set>
#include <unordered_map>

// Finds the mistakes in the files of a program, which would otherwise play without notice: keys that nothing
// reads, and values that count as others.
//
// A KeysLookedFor exists while a document is read. The readers in its thread tell it which keys they look for
// in which element, and which values they can't take as they are. At its end, also after an exception, it
// logs the mistakes with their lines. Those in vector files are logged at the end of the program's
// KeysLookedFor, once each, as a program can read the same file several times.
class KeysLookedFor {
public:
    using Names = std::set<std::string, std::less<>>;

    // `document` was read from the file with this path. What the file doesn't have, such as a session's
    // changes, is no mistake. Without a document, only `all` is of use.
    explicit KeysLookedFor(const CoreNode* document = nullptr, CoreAnsx path = {});
    ~KeysLookedFor();
    KeysLookedFor(const KeysLookedFor&) = delete;
    KeysLookedFor& operator=(const KeysLookedFor&) = delete;

    // Records that a load looks for a key, or would do so under some condition. `element` is null if the file
    // lacks it.
    static void add(const CoreNode* element, const CoreAnsx& name);
    // Records a key that stored files have, although no reader looks for it.
    static void allow(const CoreNode* element, const CoreAnsx& name);
    // Records what is wrong with an element, as the end of a sentence that begins with its name. With
    // `onlyByHand`, this is no mistake in what a save has written.
    static void addMistake(const CoreNode& element, const CoreAnsx& what, bool onlyByHand = false);
    // Does the same for a section of the program that is being loaded.
    static void addMistakeOf(const CoreAnsx& section, const CoreAnsx& what);

    // Records that a key names a source. That is a mistake if the source never moves: the program lacks the
    // section or control of that name, and `addMoved` hasn't recorded the source.
    static void addSource(const CoreNode& key, const CoreAnsx& source);
    // Records that a unit writes to a source that a key names. Such a source moves without its section, too.
    static void addMoved(const CoreAnsx& source);

    // Records that all readers have looked for their keys. Without this, only misspelt keys count as unread.
    static void allLookedFor();

    // Returns all keys that `add` has recorded, without their digits.
    const Names& all() const { return names; }

private:
    struct Mistake {
        CoreAnsx file;
        int line;
        CoreAnsx text;      // names the key, its line and the file
        CoreAnsx source;    // the mistake is that this source never moves; "" for other mistakes
        auto operator<=>(const Mistake&) const = default;
    };
    struct Doubt {
        CoreAnsx what;
        bool onlyByHand;         // whether this is no mistake in what a save has written
        CoreAnsx source = {};    // as in Mistake
    };
    struct File;

    static const CoreNode* programBeingLoaded();
    void findMistakes();
    bool isKnownElsewhere(const CoreAnsx& key) const;
    Doubt unknown(const CoreAnsx& key, const std::vector<CoreAnsx>& known) const;
    void doubtUnread(const CoreNode& element);
    void locateDoubts(const CoreNode& read, const CoreNode& written, File& file);

    const CoreNode* const document;
    const CoreAnsx path;
    KeysLookedFor* const outer;
    bool complete = false;    // whether all readers have looked for their keys
    Names names;
    // Keys by the element that may have them; some are there several times.
    std::unordered_map<const CoreNode*, std::vector<CoreAnsx>> lookedFor;
    std::unordered_map<const CoreNode*, Doubt> doubts;
    std::set<Mistake> mistakes;
    std::set<CoreAnsx> moved;    // what `addMoved` has recorded
};
