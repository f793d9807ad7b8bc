/*
 * Turns a user's XML document into settings, and throws a text if the input is wrong. One table of
 * keys, walked by visitKeys, yields the permitted names, reads and checks the values, and prints
 * the help, so a key that is added there takes part in all three. HOLDTIME stands outside this
 * table because it can occur several times, and each of these places handles it separately. The
 * constructor first refuses unknown keys, then reads the values, and only then derives further
 * settings and checks whether they fit together.
 */
#include "MeasuredDevice.h"

#include "CoreButl.h"
#include "Files.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <map>
#include <set>

namespace {

// Calls `visit` for every key except HOLDTIME, with its section, name, value, range and meaning.
void visitKeys(MeasuredDevice& device, auto visit)
{
    // These names bind to the members in the order of their declaration. Each value is passed on
    // by reference, so `visit` can write into the device.
    auto& [tone, model, fit] = device;
    visit("TONE", "TYPE", tone.tonetype, 0, 3, "0 square, 1 noise, 2 sine, 3 constant; 0 and 2 show times");
    visit("TONE", "RATE", tone.rate, 8000, 384'000, "of the file; a recording may have another");
    visit("TONE", "PERIOD", tone.period, 20, 100'000, "microseconds");
    visit("TONE", "LENGTH", tone.tonelength, 0.001, 60, "of a burst, in seconds");
    visit("TONE", "PAUSE", tone.pause, 0.05, 60, "seconds before and after each burst");
    visit("TONE", "LEVELS", tone.levels, 1, 1000, "how many bursts, each lower than the last");
    visit("TONE", "LEVELSTEP", tone.levelstep, -100, 100, "dB that each level is lower");
    visit("TONE", "STARTLEVEL", tone.startlevel, -100, 0, "dB, of the first");
    visit("TONE", "SECONDLENGTH", tone.secondlength, 0, 60,
          "seconds of a second burst: then it is the release that is measured");
    visit("TONE", "SECONDOFFSET", tone.secondoffset, -100, 100, "dB that it is louder than the first");
    visit("MODEL", "EXP", model.exptype, 0, 57, "the type of follower: 0 level, 1 power");
    visit("MODEL", "SEGMENTS", model.segments, 0, 1000, "that are timed; below 3 it is 63 % of the way");
    visit("MODEL", "SPLIT", model.splitmode, 0, 1, "1: a time for each segment, not their mean");
    visit("MODEL", "PERHOLD", model.perhold, 0, 1, "with SPLIT, 1: a model for each HOLDTIME but the first");
    visit("MODEL", "FIRSTHOLD", model.firsthold, 1, 1000, "the first of these, counted from 0");
    visit("MODEL", "LASTHOLD", model.lasthold, 0, 1000, "and the last; 0: of all");
    visit("FIT", "ATTACKSEARCH", fit.attacksearch, 0, 1, "1: looks where in the recording attacks show best");
    visit("FIT", "RELEASESEARCH", fit.releasesearch, 0, 1, "the same for releases");
    visit("FIT", "TOLERANCE", fit.hinttolerance, 0, 100, "dB by which these may miss the furthest level");
}

// Throws if a key is unknown. Otherwise a misspelt key would be ignored.
void refuseOtherKeys(const CoreNode& device, const CoreAnsx& path)
{
    // Both the permitted names and those of the document are compared in the form that
    // CoreNode::key returns.
    std::map<std::string, std::set<std::string>> keys;
    const auto allow = [&](const char* section, const char* name) {
        keys[CoreNode(section).key()].insert(CoreNode(name).key());
    };
    // Only the names are needed here. The device just gives visitKeys something to refer to.
    MeasuredDevice any;
    visitKeys(any, [&](const char* section, const char* name, auto&&...) { allow(section, name); });
    allow("TONE", "HOLDTIME");

    for (const CoreNode& section : device.getcn()) {
        if (!keys.contains(section.key()))
            throw path + ": DEVICE has no " + section.gettx();
        for (const CoreNode& key : section.getcn())
            if (!keys[section.key()].contains(key.key()))
                throw path + ": " + section.gettx() + " has no " + key.gettx();
    }
}

}

MeasuredDevice::MeasuredDevice(const CoreAnsx& path)
{
    // `device` refers to a part of `document`, which must therefore live until the last key is
    // read.
    CoreXml_ document;
    const CoreNode& device = givenElement(document, path, "DEVICE");
    refuseOtherKeys(device, path);
    const auto numberIn = [&](const CoreNode& key, double lowest, double highest) {
        return givenNumber(key.getvl(), lowest, highest, path + ": " + key.gettx() + " ");
    };

    visitKeys(*this, [&](const char* section, const char* name, auto& value, double lowest, double highest,
                         const char*) {
        const CoreNode* keys = device.getcd(section);
        const CoreNode* key = keys ? keys->getcd(name) : nullptr;
        // If the key or its whole section is absent, the default stays.
        if (!key)
            return;
        const double number = numberIn(*key, lowest, highest);
        // The assignment converts the number to the setting's type. An integer turns 2.5 into 2,
        // and a bool turns 0.5 into 1, so the comparison below finds the difference.
        value = number;
        if (value != number)
            throw path + ": " + key->gettx() + " " + key->getvl() + " is no whole number";
    });
    // This must come after the other keys, as the upper limit depends on two of them: with a
    // LENGTH of 0.5 and a SECONDLENGTH of 2, a HOLDTIME can be up to 2.5 seconds.
    if (const CoreNode* keys = device.getcd("TONE"))
        for (const CoreNode& key : keys->getcn())
            if (sameName(key.gettx(), "HOLDTIME"))
                tone.holdtimes.grow_(tone.holdtimes.size() + 1,
                                     numberIn(key, 0, tone.tonelength + tone.secondlength));
    tone.release = tone.secondlength > 0;
    if (!tone.release && !tone.holdtimes.empty())
        throw path + ": a HOLDTIME needs a SECONDLENGTH";
    // A measurement of attacks is a series even without hold times, whereas one of releases needs
    // at least one.
    tone.holdseries = !tone.release || !tone.holdtimes.empty();
    // 0 stands for all hold times, so 4 of them give the index 3. Without hold times this becomes
    // −1, and the check of FIRSTHOLD below is skipped.
    if (model.lasthold == 0)
        model.lasthold = static_cast<int>(tone.holdtimes.size()) - 1;

    // If a model refers to another model, the follower's level (EVF1) controls that other model.
    using Model = CoreEnvu::CoreDclc;
    model.templates.init_(Model::templateCount);
    model.templates[Model::releaseElement] = model.templates[Model::element] =
        "<CONTROL><SOURCE>EVF1</SOURCE></CONTROL>";
    model.templates[Model::stepModel] =
        "<VECTOR><COMMON><MINVALUE>0.0</MINVALUE><MAXVALUE>1</MAXVALUE></COMMON></VECTOR>";

    constexpr double longest = 3600;
    // There is a step for each pair of level and hold time: 9 levels and 4 hold times give 36.
    // Without hold times, each level has one step. As a double, the product can't overflow.
    const double steps = tone.levels * std::max(1.0, static_cast<double>(tone.holdtimes.size()));
    if (steps * tone.stepSamples() > longest * tone.rate)
        throw path + ": the tone would last more than an hour";
    // At a RATE of 8000, a PERIOD of 200 microseconds has only 1.6 samples and is refused. The
    // defaults give 12.
    if (CoreButl::tpfud(tone.rate, tone.period) <= 2)    // a sine with a period of 2 samples is silent
        throw path + ": RATE is too low for a tone of that PERIOD";
    if (model.perhold && model.lasthold > 0 && model.firsthold > model.lasthold)
        throw path + ": there is no HOLDTIME from FIRSTHOLD to LASTHOLD";
}

CoreAnsx MeasuredDevice::help()
{
    MeasuredDevice defaults;
    CoreAnsx text;
    visitKeys(defaults,
              [&](const char* section, const char* name, auto value, double, double, const char* meaning) {
                  // The meaning begins after 4 + 6 + 14 + 7 = 31 columns. The line for HOLDTIME,
                  // which has no default, is spaced by hand to match, so change both together.
                  char line[200];
                  std::snprintf(line, sizeof line, "    %-6s%-14s%-7G%s\n", section, name,
                                static_cast<double>(value), meaning);
                  text += line;
              });
    return text + "    TONE  HOLDTIME             seconds of the first burst, once for each that is tried\n";
}

double givenNumber(const CoreAnsx& text, double lowest, double highest, const CoreAnsx& name)
{
    std::string digits = text.Trim().str();
    // from_chars expects a point in every locale. "1,5" becomes 1.5, but "1,000" is read as 1, not
    // as a thousand.
    std::ranges::replace(digits, ',', '.');
    double value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    // The number must use up the whole text, so "3 dB" and an empty text are refused. The range
    // check is negated because comparisons with NaN are false: this way, "nan" is refused too.
    if (error != std::errc() || end != digits.data() + digits.size() ||
        !(value >= lowest && value <= highest))
        throw name + text + " is no number from " + CoreAnsx(lowest) + " to " + CoreAnsx(highest);
    return value;
}

const CoreNode& givenElement(CoreXml_& document, const CoreAnsx& path, const char* name)
{
    if (!isFile(path))
        throw path + " can't be read";
    const CoreNode* root;
    try {
        root = document.getff(path);
    } catch (const CoreAnsx& reason) {
        throw path + ": " + reason;
    }
    // A document without a root gets the same text as one that lacks the element.
    const CoreNode* element = root ? root->getcd(name) : nullptr;
    if (!element)
        throw path + " has no " + name;
    return *element;
}
