#pragma once

#include "CoreButl.h"

#include <cstdint>

// What a program file says outside its sections. Levels are factors. Times are in microseconds, as in the
// file.

struct ProgramHeader {
    void setnm(const CoreAnsx& newName)
    {
        name = newName;
        nameChanged = true;
    }
    void setvf(const CoreAnsx& file)    // sets the vector file that belongs to the present name
    {
        vectorFile = file;
        nameChanged = false;
    }

    CoreAnsx name;
    bool nameChanged = false;    // the name has changed since the program was loaded, or since setvf
    CoreAnsx categories[3];
    CoreAnsx vendor, description;
    CoreAnsx vectorFile = "0";    // name of the archive with the responses; "0" if the file names none
    // Versions of the engine that can run the program.
    CoreAnsx versionFrom = "0.0.000", versionTo = "9.9.999";
    CoreAnsx routing = CoreButl::sCnull;    // routing that the program asks for

    // The next members are only used by the processor.

    int elementNumber = -2;    // number of the `TESSILELEMENT`; −1 without one, −2 before the first load
    CoreAnsx elementName, elementGroup;
};

// The settings of a program. Each load starts from these defaults.
struct ProgramSettings {
    double gainPadIn = 1, gainPadOut = 1;
    double responseGain = 1;
    double trimRaiseStep = 0;    // largest factor by which a trim rises per call of getti; up to 1: no limit

    struct Feedback {
        double factor = 0;
        CoreAnsx source;
        bool pingPong = false, bipolar = false;
    } feedback;
    struct Dry {
        double factor = 0;
        short type = 0;
        CoreAnsx source;
        bool compensation = false;    // the wet sound gets softer when the dry sound gets louder
    } dry;
    struct LookAhead {
        long time = 0, displacement = 0;
        CoreAnsx source = "ON";
    } lookAhead;
    bool auxiliaries = false;    // whether the program has an AUX section

    long programRate = -1;          // update period of the program; below 1: the setup's period
    long kernelProgramRate = -1;    // period at which engines take up new responses; below 1: at each update

    // How responses are aligned in time.
    struct Alignment {
        int version = 0;
        long offset = 0, offsetSamples = 0;
        double balance = 0;    // weight of the right channel, 0 to 1
        double firstPeakThreshold = 0;
        bool train = false, jitter = false, firstPeak = false, hrtf = false, raw = false;
        bool operator==(const Alignment&) const = default;
    } alignment;

    short sectionLimit = 0;    // largest number of H sections that run; below 1: no limit
    short smooth = -1;         // curve of the fade between two kernels; −1: kernels change at once
    bool forceBlockStage = false;
    bool forceHybrid = false;    // splits the first section's responses between a direct and a block engine
    bool forceMono = false;
    bool keepFileRate = false;

    int moreFunctions = 0, moreFollowers = 0;    // how many more than 12 functions and 6 followers can run
    enum BlenderPlacement { beforeMeters, beforeClipper, last } blenders = last;
    bool sideChainFilter = false;

    // The next members are for the processor.

    uint8_t group = 0;
    bool disabled = false;
    bool softwareBypass = false;
    bool quadroRunning = false;
    bool invisibleThread = false;
    bool refreshPanel = false;
    // `forceMemory`: this program sets the mix controls even if a load is to keep them, and the next load
    // keeps them. `forceNoMemory`: the library gets the user's edits even if the setup has `noMemory`.
    bool forceMemory = false, forceNoMemory = false;
};
