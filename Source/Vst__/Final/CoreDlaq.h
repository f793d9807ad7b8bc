#pragma once

#include "CoreSkin.h"
#include "CoreTevn.h"
#include "CoreTthh.h"
#include "CoreVdsp.h"

// Records what a neural model learns from: stretches of the instance's input, a numbered archive each, and a
// document with its controls. One run has a folder of its own, whose name the engine's state remembers.
//
// The audio thread fills one buffer. When that is full and a new period begins, it goes to this object's
// thread, which writes it while the other one fills. What comes in between is not recorded.
class CoreDlaq : public CoreTthh {
public:
    // Times in seconds. Nothing is recorded when one is below 1.
    CoreDlaq(CoreSptr<CoreVdsp> view, CoreSptr<CoreIfmp> hostOrder, const CoreAnsx& folder, int period,
             int length, int rate, int parameters);
    ~CoreDlaq() override;

    void prcss(const HostBlock& block);    // the audio thread
    void setrt(int rate);                  // begins the stretch anew
    void getck();                          // writes the document
    void close();                          // when what is full has been written

private:
    struct Stretch {
        std::array<std::vector<double>, 2> channels;
        int rate = 0;
        long filled = 0;

        void size(int newRate, int seconds);
        long frames() const { return static_cast<long>(channels[0].size()); }
    };

    void Execute() override;
    bool periodBegins();
    bool write(const Stretch& stretch);

    const CoreSptr<CoreVdsp> view;
    const CoreSptr<CoreIfmp> hostOrder;
    const double period;
    const int length;
    const int parameters;
    const CoreAnsx ownName;    // of the run
    const CoreAnsx folder;
    double periodStart;

    CoreSmph recording;    // guards the first stretch; the audio thread only tries it
    Stretch filling, full;
    std::atomic<bool> writing = false;    // `full` belongs to the thread
    CoreTevn wake;
    int archives = 0;

    CoreSmph documenting;    // guards what follows
    CoreAnsx runName;
    CoreAnsx syncVersion = "1";
    bool adopted = false;    // the version was taken over from the engine
};
