#pragma once

#include "../Front/EngineRig.h"
#include "CoreDsif.h"
#include "CoreVrlg.h"
#include "Soon.h"

// A host with one instance of the effect, which plays the programs of a data folder.
class HostedInstance {
public:
    explicit HostedInstance(const DataFolder& data, const std::string& keys = "", int rate = 48000,
                            bool on = true)
        : rate(rate)
    {
        opening = this;
        const std::string file = data.folder / "Setup.xml";
        replaceFile(file, "<MASTER><DATAPATH>" + (data.folder / "") +
                              "</DATAPATH><PROGRAMSUBPATH>Programs/</PROGRAMSUBPATH>"
                              "<VECTORSUBPATH>Vectors/</VECTORSUBPATH><SETUPROMNAME>rom.xml</SETUPROMNAME>"
                              "<DSPBUFFER>64</DSPBUFFER><FORCEOFFSET>0.0</FORCEOFFSET><GUIRATE>2000</GUIRATE>"
                              "<LFREQD>10000000</LFREQD><RATECONVERSION>10000000</RATECONVERSION>" +
                              keys + "</MASTER>");
        effect = std::make_unique<Watched>(*this, file);
        effect->getAeffect()->user = this;
        if (on)
            effect->resume();
    }
    ~HostedInstance() { effect.reset(); }    // ends the controller's thread, which calls the host
    CoreDdst& engine() { return *effect->engine(); }

    // Waits until a program plays, and returns whether it does. The program's name isn't enough: the engine
    // has the name before the load has ended, and bypasses the program until then.
    bool plays(const CoreAnsx& program)
    {
        return soon([&] {
            return engine().getbs(Property::programName) == program && !boots() &&
                   !engine().getbb(Property::bypassedNow);
        });
    }
    bool boots()    // returns whether any chain still boots: such a chain has no state to save
    {
        for (short chain = 0; chain < engine().getbh(Property::chainCount); ++chain)
            if (engine().getbb(Property::booting, nullptr, chain))
                return true;
        return false;
    }
    std::string save()
    {
        void* state = nullptr;
        const int size = effect->getChunk(&state, false);
        return {static_cast<const char*>(state), static_cast<size_t>(size)};
    }
    void open(std::string session)
    {
        effect->setChunk(session.data(), static_cast<int>(session.size()), false);
    }
    void setRate(int newRate)
    {
        rate = newRate;
        effect->setSampleRate(static_cast<float>(rate));
    }
    std::vector<double> play(std::vector<double> sound)
    {
        constexpr int block = 256;
        std::vector<double> left = sound, right = sound, silence(block);
        for (size_t at = 0; at + block <= sound.size(); at += block) {
            double* rows[] = {left.data() + at, right.data() + at, silence.data(), silence.data()};
            effect->processDoubleReplacing(rows, rows, block);
        }
        return left;
    }
    // Plays an impulse, and returns the number of samples from the first to the last audible one.
    long lengthOfImpulse(long frames)
    {
        std::vector<double> sound(frames);
        sound[0] = 1;
        sound = play(sound);
        const auto heard = [](double sample) { return std::abs(sample) > 1e-5; };
        const auto first = std::ranges::find_if(sound, heard);
        const auto last = std::find_if(sound.rbegin(), sound.rend(), heard);
        return first == sound.end() ? 0 : last.base() - first;
    }
    void send(std::initializer_list<uint8_t> message, int frame = 0)    // `frame`: place in the next block
    {
        HostEvent event{};
        event.type = HostEvent::midi;
        event.deltaFrames = frame;
        std::ranges::copy(message, event.data);
        HostEvents events{};
        events.count = 1;
        events.events[0] = &event;
        effect->processEvents(&events);
    }

    // The following functions do what the panel does.
    void openPanel() { writeRecord(effect.get(), PanelProperty::clients, uint8_t{1}); }
    PanelSnapshot snapshot()
    {
        PanelSnapshot snapshot;
        readRecord(effect.get(), PanelProperty::snapshot, snapshot);
        return snapshot;
    }
    void post(const CoreDspc::CoreMslc& message)
    {
        writeRecord(effect.get(), PanelProperty::message, message);
    }
    void click(int x, int y)    // clicks on a cell of the display
    {
        post({.kind = CoreDspc::CoreMslc::click, .value = x, .value2 = y});
    }

    // Returns the parameters that the instance has reported to the host since the last call, with their
    // values.
    std::vector<std::pair<int, float>> takeAutomation()
    {
        std::lock_guard hold(hearing);
        return std::exchange(automation, {});
    }

    std::string gestures;                  // edits reported to the host: "(" for each begin, ")" for each end
    std::atomic<int> snapshots = 0;        // number of panel snapshots that were published
    std::atomic<int> rateQuestions = 0;    // how often the effect has asked for the sample rate
    std::atomic<int> level = HostBlock::live;
    TimeInfo time;
    std::atomic<bool> repeats = false;    // whether the host writes each reported value back, as some do
    std::atomic<bool> links = false;      // whether the host also sets the parameter after the reported one
    std::unique_ptr<CoreVrlg> effect;

    // While displaysWait is true, the display waits each time it asks where the mouse is, as if its server
    // were slow. To answer the pending question, a test sets `answered` to `questions`. After 30 seconds
    // without an answer, displaysWait becomes false.
    static inline std::atomic<bool> displaysWait = false;
    static inline std::atomic<int> questions = 0, answered = 0;
    static bool passWaits() { return questions > answered; }

    // A thread that calls the effect can point this to a flag of its own. The flag is set as soon as the
    // effect calls the host on that thread.
    static inline thread_local std::atomic<bool>* hasBegun = nullptr;

private:
    struct Watched : CoreVrlg {
        Watched(HostedInstance& host, const CoreAnsx& setup)
            : CoreVrlg(answer, HostedInstance::rooms(), setup, InstanceFlags{}), host(host)
        {
        }
        ~Watched() override { close(); }    // ends the controller's thread, which calls the functions below
        int stprp(int id, int scope, int element, const void* data, unsigned size) override
        {
            host.snapshots += id == PanelProperty::snapshot;
            return CoreVrlg::stprp(id, scope, element, data, size);
        }
        int gtprp(int id, int scope, int element, void* data, unsigned room, unsigned& copied) override
        {
            // The display asks where the mouse is while it updates a page. A test can delay the answer.
            if (id == PanelProperty::pointer && displaysWait) {
                const int question = ++questions;
                if (!soon([=] { return !displaysWait || answered >= question; }))
                    displaysWait = false;
                answered = question;
            }
            return CoreVrlg::gtprp(id, scope, element, data, room, copied);
        }
        HostedInstance& host;
    };
    static const PluginRooms& rooms()
    {
        static const PluginRooms rooms{
            .display = [](const PanelParts& panel, CoreSptr<HostNotification> notification, bool notifies) {
                return std::make_shared<CoreDsif>(panel, notification, notifies);
            }};
        return rooms;
    }
    static intptr_t answer(AEffect* record, int32_t call, int32_t index, intptr_t, void*, float value)
    {
        HostedInstance& host =
            record && record->user ? *static_cast<HostedInstance*>(record->user) : *opening;
        if (call == HostCall::automate) {
            if (host.repeats)
                host.effect->setParameter(index, value);
            if (host.links)
                host.effect->setParameter(index + 1, value);
            std::lock_guard hold(host.hearing);
            host.automation.emplace_back(index, value);
        }
        if (call == HostCall::beginEdit || call == HostCall::endEdit)
            host.gestures += call == HostCall::beginEdit ? '(' : ')';
        if (hasBegun)
            *hasBegun = true;
        switch (call) {
        case HostCall::version:
            return 2400;
        case HostCall::sampleRate:
            ++host.rateQuestions;
            return host.rate;
        case HostCall::processLevel:
            return host.level;
        case HostCall::timeInfo:
            return reinterpret_cast<intptr_t>(&host.time);
        }
        return 0;
    }
    static inline HostedInstance* opening;    // host of the effect that is being created
    std::atomic<int> rate;
    std::mutex hearing;
    std::vector<std::pair<int, float>> automation;
};
