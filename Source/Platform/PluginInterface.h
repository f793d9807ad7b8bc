#pragma once

#include <cstdint>

// The interface between an effect and its host: one record of entry points, numbered calls in both
// directions, and the records that some of these calls carry. The layout is fixed, as effects and hosts are
// built separately.
struct AEffect;

// A call, in either direction. `call`, a HostCall or EffectCall, decides what the other arguments mean.
using HostCallback = intptr_t (*)(AEffect* effect, int32_t call, int32_t index, intptr_t value, void* pointer,
                                  float number);
using EffectDispatcher = HostCallback;

struct AEffect {
    static constexpr int32_t magicNumber = 'V' << 24 | 's' << 16 | 't' << 8 | 'P';

    enum Flag : int32_t {
        hasEditor = 1,
        canMono = 8,
        canReplace = 16,
        chunks = 32,    // the state is one block of bytes, not a list of parameters
        silentTail = 512,
        canReplaceDoubles = 4096,
    };

    int32_t magic = magicNumber;
    EffectDispatcher dispatcher = nullptr;
    void (*process)(AEffect*, float** inputs, float** outputs,
                    int32_t frames) = nullptr;    // adds the effect's sound to the outputs
    void (*setParameter)(AEffect*, int32_t index, float value) = nullptr;
    float (*getParameter)(AEffect*, int32_t index) = nullptr;
    int32_t programs = 0;
    int32_t parameters = 0;
    int32_t inputs = 0;
    int32_t outputs = 0;
    int32_t flags = 0;
    intptr_t ofHost[2] = {};
    int32_t initialDelay = 0;    // latency in samples
    int32_t unused[2] = {};
    float unusedRatio = 1;
    void* object = nullptr;
    void* user = nullptr;
    int32_t uniqueId = 0;
    int32_t version = 1;
    void (*processReplacing)(AEffect*, float** inputs, float** outputs, int32_t frames) = nullptr;
    void (*processDoubleReplacing)(AEffect*, double** inputs, double** outputs, int32_t frames) = nullptr;
    char spare[56] = {};
};
static_assert(sizeof(AEffect) == 192);

// Calls from an effect to its host. Comments name the arguments of HostCallback that a call uses.
struct HostCall {
    enum : int32_t {
        automate = 0,    // index: parameter that the effect has changed; number: its value
        version = 1,
        wantEvents = 6,
        timeInfo = 7,    // value: requested data (timeInfoTempo); returns a TimeInfo or null
        ioChanged = 13,
        sampleRate = 16,
        blockSize = 17,
        processLevel = 23,    // returns 2 for live sound, 4 for an offline render
        productName = 33,     // pointer: buffer of TextRoom::product bytes
        canDo = 37,           // pointer: name of a feature
        beginEdit = 43,       // index: parameter that the user has grabbed
        endEdit = 44,         // index: parameter that the user has released
    };
    static constexpr intptr_t timeInfoTempo = 1024;
};

// Calls from a host to an effect. Comments explain the less obvious arguments of EffectDispatcher.
struct EffectCall {
    enum : int32_t {
        open = 0,
        close = 1,    // deletes the effect
        setProgram = 2,
        getProgram = 3,
        setProgramName = 4,
        getProgramName = 5,
        parameterLabel = 6,
        parameterDisplay = 7,
        parameterName = 8,
        setSampleRate = 10,    // number: sample rate in Hz
        setBlockSize = 11,     // value: block size in samples
        switchOn = 12,         // value: 1 on, 0 off
        editorRectangle = 13,
        editorOpen = 14,    // pointer: the parent window
        editorClose = 15,
        editorIdle = 19,
        getChunk = 23,    // pointer: receives the address; index: 1 for a single program; returns the size
        setChunk = 24,    // pointer: address of the state; value: its size; index: as in getChunk
        events = 25,
        canBeAutomated = 26,
        programNameIndexed = 29,    // index: program; value: category
        inputProperties = 33,
        outputProperties = 34,
        category = 35,
        setSpeakers = 42,    // value: input arrangement, pointer: output arrangement
        effectName = 45,
        vendorName = 47,
        productName = 48,
        vendorVersion = 49,
        vendorSpecific = 50,
        canDo = 51,
        tailSize = 52,
        interfaceVersion = 58,
        keyDown = 59,
        keyUp = 60,
        knobMode = 61,
        getSpeakers = 69,    // value, pointer: receive the addresses of the input and output arrangements
        midiInputs = 78,
        midiOutputs = 79,
    };
};

// Sizes of the buffers that hosts pass for texts, with the closing zero. The interface promises only eight
// bytes for texts of parameters, but hosts pass more.
struct TextRoom {
    static constexpr int parameter = 24;
    static constexpr int programName = 24;
    static constexpr int effectName = 32;
    static constexpr int vendor = 64;
    static constexpr int product = 64;
};

struct HostEvent {
    static constexpr int32_t midi = 1;

    int32_t type = midi;
    int32_t byteSize = 32;
    int32_t deltaFrames = 0;    // position in the next block, in samples
    int32_t flags = 0;
    int32_t noteLength = 0;
    int32_t noteOffset = 0;
    unsigned char data[4] = {};    // a MIDI message, status first
    unsigned char more[4] = {};
};
static_assert(sizeof(HostEvent) == 32);

struct HostEvents {
    int32_t count = 0;
    intptr_t reserved = 0;
    HostEvent* events[2] = {};    // `count` pointers, which may be more than 2
};

struct TimeInfo {
    double samplePosition = 0;
    double sampleRate = 0;
    double nanoSeconds = 0;
    double quarterNotes = 0;
    double tempo = 0;    // beats per minute
    double barPosition = 0;
    double cycle[2] = {};
    int32_t meter[2] = {};
    int32_t frameOffset = 0, frameRate = 0;
    int32_t samplesToClock = 0;

    static constexpr int32_t playing = 2;
    int32_t flags = 0;
};
static_assert(sizeof(TimeInfo) == 88);

struct SpeakerArrangement {
    static constexpr int32_t userDefined = -2;
    static constexpr int32_t mono = 0;
    static constexpr int32_t stereo = 1;

    int32_t type = stereo;
    int32_t channels = 2;
    // In memory, a description of each speaker follows.
};
