#pragma once

#include "PluginBundle.h"

#include <atomic>
#include <initializer_list>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// A small host for one effect: opens it, switches it on, plays sound, saves and restores the state as the
// common hosts do, and records the effect's messages about its parameters.
class HostedEffect {
public:
    // Throws a std::runtime_error if the plug-in creates no effect. With a rate of 0, the effect gets no
    // sample rate until setRate is called.
    HostedEffect(const PluginBundle& bundle, int rate, int blockSize, std::string name = "Small host");
    ~HostedEffect();
    HostedEffect(const HostedEffect&) = delete;
    HostedEffect& operator=(const HostedEffect&) = delete;

    AEffect& effect() { return *plugin; }
    // Returns the latency in samples, which may change at any time.
    int delay() { return std::atomic_ref(plugin->initialDelay); }
    // `call` and `text` make a call to the effect (see EffectCall). `text` returns the text that the effect
    // writes.
    intptr_t call(int what, int index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);
    std::string text(int what, int index = 0);
    // Returns the index of the first program whose name contains `name`, or -1.
    int programCalled(const std::string& name);
    void switchOn(bool on) { call(EffectCall::switchOn, 0, on); }
    void setRate(int rate);
    void setBlockSize(int frames);

    // Sends a MIDI message. `frame` is its position in the next block.
    void send(std::initializer_list<uint8_t> midiMessage, int frame = 0);

    // Play sound through the effect, in place: one row for each channel, all of the same length.
    void play(std::vector<std::vector<float>>& sound);
    void play(std::vector<std::vector<double>>& sound);

    std::string state();
    void restore(std::string state);

    // A message from the effect about a parameter: `call` is HostCall::automate, beginEdit or endEdit.
    // takeTold returns all messages since its last call.
    struct Told {
        int call, parameter;
        float value;
        bool operator==(const Told&) const = default;
    };
    std::vector<Told> takeTold();

    double tempo = 120;
    double position = 0;                   // samples from the session's start; `play` doesn't advance it
    int processLevel = 2;                  // 2: live; 4: offline render
    std::atomic<int> rateQuestions = 0;    // how often the effect has asked for the sample rate

private:
    static intptr_t answer(AEffect*, int32_t call, int32_t index, intptr_t value, void* pointer,
                           float number);
    template <class Sample>
    void playBlocks(std::vector<std::vector<Sample>>& sound);

    // Host of the effect that is being created: `answer` uses it until the effect's AEffect::user is set.
    static thread_local HostedEffect* opening;

    const std::string name;
    std::atomic<int> rate, blockSize;    // the effect can read them from any thread
    AEffect* plugin = nullptr;
    TimeInfo time;
    std::mutex telling;    // guards `told`, as the effect sends messages from any thread
    std::vector<Told> told;
};
