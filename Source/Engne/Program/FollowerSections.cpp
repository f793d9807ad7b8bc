/*
 * Loads the followers from their EVF sections and saves them again. Both directions pass through
 * followerKeys, which lists the keys once and works on a Settings object: readFollowers fills a
 * new one and gives it to the unit, while chgef takes a copy from the unit and writes it to a new
 * section. The load uses `program.rate`, `sideDelays`, `setup` and `settings.moreFollowers`, so
 * these must be set before.
 */
#include "FollowerTypes.h"
#include "ProgramSections.h"

namespace {

constexpr auto ifNotAbsent = SectionKeys::ifNotAbsent;

void followerKeys(SectionKeys& keys, CoreEnvf::Settings& follower, bool usuallySideChain)
{
    const auto unused = DataSrce::sCoff;

    short type = static_cast<short>(follower.exponent);
    keys.truncated("EXP", type);
    follower.exponent = type;
    // Compares addresses: a type is unknown if `of` gives it the same object as `off`, although
    // its number is another one. The maker of the program is then told that it counts as off.
    if (&FollowerType::of(type) == &FollowerType::of(FollowerType::off) && type != FollowerType::off)
        keys.countsAs("EXP", FollowerType::off);
    keys.number("OUTPUTBALANCE", follower.balance);
    keys.number("STEREOBALANCE", follower.stereobalance, 0.5, ifNotAbsent);
    keys.source("BUSBALANCESOURCE", follower.busbalancename, unused, ifNotAbsent);
    KeysLookedFor::addMoved(follower.busbalancename);

    keys.source("FILTERSOURCE", follower.filtername, unused, ifNotAbsent);
    // Without a filter source, these three keys are neither read nor written, so they are declared
    // here first.
    keys.mayHave({"FILTERFREQUENCY", "FILTERORDER", "FILTERTYPE"});
    if (follower.filtername != unused) {
        keys.number("FILTERFREQUENCY", follower.filterfrequency);
        keys.digits("FILTERORDER", follower.filterorder, 1);
        keys.digits("FILTERTYPE", follower.filtertype);
    }

    keys.source("SOURCE", follower.sourcename, unused, ifNotAbsent);
    // A load always looks for both keys. A save handles them only if `dsources()` holds, which
    // keeps needless keys out of the file.
    if (keys.reads() || follower.dsources()) {
        keys.source("DATTACKSOURCE", follower.dattackname, unused);
        keys.source("DRELEASESOURCE", follower.dreleasename, unused);
    }
    keys.not0("ENABLEEATERT", follower.enableeatert);
    keys.not0("ENABLEEATERTKS", follower.enableeatertks);

    keys.number("SMOOTH", follower.smooth, 0, ifNotAbsent);
    keys.number("ADJUST", follower.adjust, 0, ifNotAbsent);
    keys.number("INPUTADJUST", follower.inputadjust, 0, ifNotAbsent);
    keys.number("CONDITIONALINPUTADJUST", follower.conditionalinputadjust, 0, ifNotAbsent);
    keys.number("OVERSHOOT", follower.overshoot, 0, ifNotAbsent);
    keys.digits("ORDER", follower.order, 1);
    // A save leaves the key out only if the follower is off the side chain and would be so by
    // default. At index 5, a false value must be written, as a missing key would load as true; at
    // index 2 it can be omitted.
    if (keys.reads() || follower.sidechain || usuallySideChain)
        keys.not0("SIDECHAIN", follower.sidechain, usuallySideChain);

    if (keys.reads() || follower.osources()) {
        keys.source("OATTACKSOURCE", follower.oattackname, unused);
        keys.source("ORELEASESOURCE", follower.oreleasename, unused);
    }

    keys.time("MINATTACK", follower.tminattack);
    keys.time("MAXATTACK", follower.tmaxattack);
    keys.source("ATTACKSOURCE", follower.attackname);
    keys.time("MINCHARGEATTACK", follower.tminchargeattack, ifNotAbsent);
    keys.time("MINCHARGERELEASE", follower.tminchargerelease, ifNotAbsent);

    keys.mayHave({"ROUTINGDIRECTREVERSED"});
    // The keys are digits, but the settings are flags: 0 is false, and another digit such as 2 is
    // true. If ROUTINGDIRECT is 0, the reversed flag keeps its value.
    int direct = follower.routingdirect, reversed = follower.routingdirectreversed;
    keys.digits("ROUTINGDIRECT", direct, 0, ifNotAbsent);
    if (direct)
        keys.digits("ROUTINGDIRECTREVERSED", reversed, 0, ifNotAbsent);
    follower.routingdirect = direct != 0;
    follower.routingdirectreversed = reversed != 0;

    keys.time("MINRELEASE", follower.tminrelease);
    keys.time("MAXRELEASE", follower.tmaxrelease);
    keys.source("RELEASESOURCE", follower.releasename);
}

// Returns whether a follower listens to the side chain by default.
bool usuallySideChain(const CoreProg& program, int index)
{
    // The index counts from 0, so EVF5 is the first such follower.
    return index >= 4 && !program.setup.disableSideChain;
}

CoreEnvf::Settings readFollower(const CoreProg& program, SectionKeys& keys, bool usuallySideChain)
{
    CoreEnvf::Settings settings;
    followerKeys(keys, settings, usuallySideChain);

    // With INPUTADJUST 3 and CONDITIONALINPUTADJUST -2, the follower gets -2 if the setup asks for
    // it. A conditional value of 0 leaves the 3 in force.
    if (program.setup.conditionalInputAdjust && settings.conditionalinputadjust != 0)
        settings.inputadjust = settings.conditionalinputadjust;
    settings.rate = program.rate;
    settings.directdelay = program.sideDelays[0];
    settings.reverseddelay = program.sideDelays[1];
    return settings;
}

}

void readFollowers(CoreProg& program, const CoreNode& element)
{
    int& lastActive = program.lastActive.followers;
    auto firstKeys = SectionKeys::from(sectionOf(element, "EVF1"), program.rate);
    // Index of the last follower that runs. If `moreFollowers` is 0, this is 5, which is EVF6.
    // EVF7 has index 6, and its message then names 6 - 5 = 1 as the extension it needs.
    const long lastRunning = program.settings.moreFollowers + 5L;
    readFamily(program, element, "EVF", program.units.followers, lastActive,
               [&, index = 0](CoreEnvf& follower, SectionKeys& keys) mutable {
                   if (index > lastRunning)
                       keys.hasMistake(CoreAnsx("does nothing while EVFSEXTENSION is below ") + (index - 5));
                   const bool sideChain = usuallySideChain(program, index++);
                   if (keys.exists()) {
                       follower.setvl(readFollower(program, keys, sideChain));
                       // readFamily has raised `lastActive` just before this call, so it must be
                       // reset here for each section that exists.
                       if (program.setup.disableFollowers)
                           lastActive = 0;
                   } else if (sideChain && firstKeys.exists()) {
                       // The follower takes EVF1's keys, but stays off until the user switches it on.
                       CoreEnvf::Settings settings = readFollower(program, firstKeys, true);
                       settings.exponent = FollowerType::off;
                       follower.setvl(settings);
                   } else {
                       follower.setvl();
                       follower.settings().rate = program.rate;    // needed once the follower is switched on
                   }
               });
    // Followers beyond the limit are configured all the same, but don't count as active: 7 becomes
    // 5 if `moreFollowers` is 0.
    lastActive = static_cast<int>(std::min<long>(lastActive, lastRunning));
}

void CoreProg::chgef(CoreNode& document)
{
    writeFamily(document, "EVF", units.followers, rate,
                [&, index = 0](CoreEnvf& follower, SectionKeys& keys) mutable {
                    // Works on a copy, as followerKeys also assigns to the settings. The index
                    // advances with the units, so each follower has the same side chain default as
                    // in a load.
                    CoreEnvf::Settings settings = follower.settings();
                    followerKeys(keys, settings, usuallySideChain(*this, index++));
                });
}
