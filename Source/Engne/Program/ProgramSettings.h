#pragma once

#include "CoreButl.h"

#include <cstdint>

// What a program file says outside its numbered sections. Levels are factors. Times are in microseconds, as
// in the file.

struct ProgramHeader {
    void setnm(const CoreAnsx& newName)
    {
        name = newName;
        nameChanged = true;
    }
    void setvf(const CoreAnsx& file)    // that belongs to the name as it is now
    {
        vectorFile = file;
        nameChanged = false;
    }

    CoreAnsx name;
    bool nameChanged = false;    // since the program was loaded, or got another vector file
    CoreAnsx categories[3];
    CoreAnsx vendor, description;
    CoreAnsx vectorFile = "0";                                  // none
    CoreAnsx versionFrom = "0.0.000", versionTo = "9.9.999";    // of the engine
    CoreAnsx routing = CoreButl::sCnull;

    // Carried for the processor
    int elementNumber = -2;    // −1: the program has none; −2: there was no program yet
    CoreAnsx elementName, elementGroup;
};

// Each load starts from these defaults.
struct ProgramSettings {
    double gainPadIn = 1, gainPadOut = 1;
    double responseGain = 1;
    double trimRaiseStep = 0;    // how fast trims may rise from call to call; 0: at once

    struct Feedback {
        double factor = 0;
        CoreAnsx source;
        bool pingPong = false, bipolar = false;
    } feedback;
    struct Dry {
        double factor = 0;
        short type = 0;
        CoreAnsx source;
        bool compensation = false;    // the wet sound gives way to it
    } dry;
    struct LookAhead {
        long time = 0, displacement = 0;
        CoreAnsx source = "ON";
    } lookAhead;
    bool auxiliaries = false;    // the program has some

    long programRate = -1;    // its own periods; none below 1
    long kernelProgramRate = -1;

    // How the responses are aligned
    struct Alignment {
        int version = 0;
        long offset = 0, offsetSamples = 0;
        double balance = 0;
        double firstPeakThreshold = 0;
        bool train = false, jitter = false, firstPeak = false, hrtf = false, raw = false;
        bool operator==(const Alignment&) const = default;
    } alignment;

    short sectionLimit = 0;    // of the H sections that run; none below 1
    short smooth = -1;         // the curve between two kernels; −1: they change at once
    bool forceBlockStage = false;
    bool forceHybrid = false;    // the first section runs both stages, one after the other
    bool forceMono = false;
    bool keepFileRate = false;

    int moreFunctions = 0, moreFollowers = 0;    // that may run, beyond 12 and 6
    enum BlenderPlacement { beforeMeters, beforeClipper, last } blenders = last;
    bool sideChainFilter = false;

    // For the processor
    uint8_t group = 0;
    bool disabled = false;
    bool softwareBypass = false;
    bool quadroRunning = false;
    bool invisibleThread = false;
    bool refreshPanel = false;
    bool forceMemory = false, forceNoMemory = false;    // of the mix controls
};
