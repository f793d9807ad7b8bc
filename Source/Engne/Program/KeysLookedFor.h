#pragma once

#include "CoreNode.h"

#include <set>
#include <unordered_map>

// Finds the mistakes in the files of a program, which would otherwise play without notice: keys that nothing
// reads, and values that count as others.
//
// While a KeysLookedFor exists, the readers of its thread tell it which keys they look for in which element,
// and which values they can't take as they are. Once a document is read, `check` finds the other keys, and
// the lines of them all. If another KeysLookedFor exists already, it takes over what this one has found.
class KeysLookedFor {
public:
    using Names = std::set<std::string, std::less<>>;
    struct Mistake {
        CoreAnsx file;
        int line;
        CoreAnsx text;    // names the key, its line and the file
        auto operator<=>(const Mistake&) const = default;
    };

    KeysLookedFor();
    ~KeysLookedFor();
    KeysLookedFor(const KeysLookedFor&) = delete;
    KeysLookedFor& operator=(const KeysLookedFor&) = delete;

    // Records that a load looks for a key, or would do so under some condition. `element` is null if the file
    // lacks it.
    static void add(const CoreNode* element, const CoreAnsx& name);
    // Records a key that stored files have, although no reader looks for it.
    static void allow(const CoreNode* element, const CoreAnsx& name);
    // Records that a key's value counts as another one.
    static void addMisread(const CoreNode& key, const CoreAnsx& countsAs);
    // Records that a key does nothing, and why. In what a save has written, this is no mistake.
    static void addIdle(const CoreNode& key, const CoreAnsx& why);

    // Records that all readers have looked for their keys. Until then, only misspelt keys count as unread.
    static void end();

    // Finds the mistakes in a document that was read from a file. Leaves out what the file doesn't have, such
    // as a session's changes.
    void check(const CoreNode& document, const CoreAnsx& path);

    const std::set<Mistake>& mistakes() const { return found; }
    // Returns all keys that `add` has recorded, without their digits.
    const Names& all() const { return names; }

private:
    struct Doubt {
        CoreAnsx what;
        bool onlyByHand;    // whether this is no mistake in what a save has written
    };
    struct File;

    static Doubt unknown(const CoreAnsx& key, const std::vector<CoreAnsx>& known);
    void doubtUnread(const CoreNode& element);
    void locateDoubts(const CoreNode& read, const CoreNode& written, File& file);

    KeysLookedFor* const outer;
    bool ended = false;
    Names names;
    // Keys by the element that may have them; some are there several times.
    std::unordered_map<const CoreNode*, std::vector<CoreAnsx>> lookedFor;
    std::unordered_map<const CoreNode*, Doubt> doubts;
    std::set<Mistake> found;
};
