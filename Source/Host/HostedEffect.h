#pragma once

#include "PluginBundle.h"

#include <atomic>
#include <initializer_list>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

// An effect and the little that it needs of a host: it opens, switches on, plays, saves and restores as the
// common hosts do. It notes what the effect tells.
class HostedEffect {
public:
    // Throws a std::runtime_error when the plug-in makes no effect. A rate of 0: the host has none yet.
    HostedEffect(const PluginBundle& bundle, int rate, int blockSize, std::string name = "Small host");
    ~HostedEffect();
    HostedEffect(const HostedEffect&) = delete;
    HostedEffect& operator=(const HostedEffect&) = delete;

    AEffect& effect() { return *plugin; }
    int delay() { return std::atomic_ref(plugin->initialDelay); }    // in samples; it may change at any time
    intptr_t call(int what, int index = 0, intptr_t value = 0, void* pointer = nullptr, float number = 0);
    std::string text(int what, int index = 0);
    int programCalled(const std::string& name);    // the first whose name has that in it, or -1
    void switchOn(bool on) { call(EffectCall::switchOn, 0, on); }
    void setRate(int rate);
    void setBlockSize(int frames);

    void send(std::initializer_list<uint8_t> midiMessage, int frame = 0);    // of the next block

    // In place, a row of equal length for each channel.
    void play(std::vector<std::vector<float>>& sound);
    void play(std::vector<std::vector<double>>& sound);

    std::string state();
    void restore(std::string state);

    // What the effect has told of its parameters since the last question: their moves (HostCall::automate),
    // and when the hand takes one or lets go.
    struct Told {
        int call, parameter;
        float value;
        bool operator==(const Told&) const = default;
    };
    std::vector<Told> takeTold();

    double tempo = 120;
    double position = 0;     // in the session, in samples: it stays there
    int processLevel = 2;    // live. 4: it renders, and isn't heard meanwhile

private:
    static intptr_t answer(AEffect*, int32_t call, int32_t index, intptr_t value, void* pointer,
                           float number);
    template <class Sample>
    void playBlocks(std::vector<std::vector<Sample>>& sound);

    static thread_local HostedEffect* opening;    // until the effect has a record that names its host

    const std::string name;
    std::atomic<int> rate, blockSize;    // the effect asks on any thread
    AEffect* plugin = nullptr;
    TimeInfo time;
    std::mutex telling;    // on any thread
    std::vector<Told> told;
};
