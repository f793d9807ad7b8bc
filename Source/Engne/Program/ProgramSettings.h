#pragma once

#include "CoreButl.h"

#include <cstdint>

// Values that a program file has outside its sections. Levels are factors. Times are in microseconds.

struct ProgramHeader {
    void setnm(const CoreAnsx& newName)
    {
        name = newName;
        nameChanged = true;
    }
    void setvf(const CoreAnsx& file)
    {
        vectorFile = file;
        nameChanged = false;
    }

    CoreAnsx name;
    bool nameChanged = false;    // whether the name was set after the last load or call of setvf
    CoreAnsx categories[3];
    CoreAnsx vendor, description;
    CoreAnsx vectorFile = "0";    // name of the archive with the responses; "0" if the file names none
    // Versions of the engine that can run the program.
    CoreAnsx versionFrom = "0.0.000", versionTo = "9.9.999";
    CoreAnsx routing = CoreButl::sCnull;    // name of the routing document that the program asks for

    // The next members are only used by the processor.

    int elementNumber = -2;    // value of the key TESSILELEMENT; −1 if missing, −2 before the first load
    CoreAnsx elementName, elementGroup;
};

// The settings of a program. Each load starts from these defaults.
struct ProgramSettings {
    double gainPadIn = 1, gainPadOut = 1;
    double responseGain = 1;
    // Largest factor by which a trim can make the sound louder from call to call of getti, getto, getsi or
    // getso; 1 or less: no limit. Doesn't apply to Trim::second.
    double trimRaiseStep = 0;

    struct Feedback {
        double factor = 0;
        CoreAnsx source;
        bool pingPong = false, bipolar = false;
    } feedback;
    struct Dry {
        double factor = 0;
        short type = 0;
        CoreAnsx source;
        bool compensation = false;    // whether the wet sound gets softer when the dry sound gets louder
    } dry;
    struct LookAhead {
        long time = 0, displacement = 0;
        CoreAnsx source = "ON";
    } lookAhead;
    bool auxiliaries = false;    // whether the program has an AUX section

    long programRate = -1;          // update period of the program; below 1: the setup's period
    long kernelProgramRate = -1;    // period at which kernels receive new responses; below 1: at each update

    // How responses are aligned in time.
    struct Alignment {
        int version = 0;
        long offset = 0, offsetSamples = 0;
        double balance = 0;    // weight of the right channel in the search for sync points, 0 to 1
        double firstPeakThreshold = 0;
        bool train = false, jitter = false, firstPeak = false, hrtf = false, raw = false;
        bool operator==(const Alignment&) const = default;
    } alignment;

    short sectionLimit = 0;    // largest number of H sections that run; below 1: no limit
    short smooth = -1;         // shape of the fade from an old to a new response; below 0: no fade
    bool forceBlockStage = false;
    bool forceHybrid = false;    // whether the first section is hybrid: see CoreProg::setfh
    bool forceMono = false;
    bool keepFileRate = false;

    int moreFunctions = 0, moreFollowers = 0;    // functions beyond 12 and followers beyond 6 that can run
    enum BlenderPlacement { beforeMeters, beforeClipper, last } blenders = last;
    bool sideChainFilter = false;

    // The next members are for the processor.

    uint8_t group = 0;
    bool disabled = false;
    bool softwareBypass = false;
    bool quadroRunning = false;
    bool invisibleThread = false;
    bool refreshPanel = false;
    // With `forceMemory`, a load of this program ignores Loading::keepMixControls, and the program loaded
    // after it keeps the positions of the mix controls that it uses. Despite its name, `forceNoMemory` lets
    // the library keep the user's edits, even if the setup has `noMemory`.
    bool forceMemory = false, forceNoMemory = false;
};
