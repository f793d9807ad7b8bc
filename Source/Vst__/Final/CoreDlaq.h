#pragma once

#include "CoreSkin.h"
#include "CoreTevn.h"
#include "CoreTthh.h"
#include "CoreVdsp.h"

// Records training data for neural models: stretches of the instance's input, each in a numbered archive, and
// a document with the host's parameters. Each object makes a new folder. Its name goes into the engine's
// state, unless the state already has the name of an earlier folder.
//
// The audio thread fills one of two buffers. When that buffer is full and a new period begins, the buffers
// are swapped, and this object's thread writes the full one. Input between a full buffer and the next period
// is not recorded.
class CoreDlaq : public CoreTthh {
public:
    // Records a stretch of `length` seconds in every `period` seconds, or nothing if either is below 1.
    // `parameters` is the number of the host's parameters.
    CoreDlaq(CoreSptr<CoreVdsp> view, CoreSptr<CoreIfmp> hostOrder, const CoreAnsx& folder, int period,
             int length, int rate, int parameters);
    ~CoreDlaq() override;

    void prcss(const HostBlock& block);    // records a block; for the audio thread
    void setrt(int rate);                  // sets the sample rate, and restarts the recording
    void getck();                          // writes the parameters; called for each saved stretch or state
    void close();                          // lets the thread finish its file, then ends the thread

private:
    struct Stretch {
        std::array<std::vector<double>, 2> channels;
        int rate = 0;       // Hz
        long filled = 0;    // frames that have been recorded

        void size(int newRate, int seconds);    // clears the stretch, and allocates its memory
        long frames() const { return static_cast<long>(channels[0].size()); }
    };

    void Execute() override;
    bool periodBegins();    // returns true at most once in each period
    bool write(const Stretch& stretch);

    const CoreSptr<CoreVdsp> view;
    const CoreSptr<CoreIfmp> hostOrder;
    const double period;
    const int length;
    const int parameters;
    const CoreAnsx ownName;    // name of this object's folder
    const CoreAnsx folder;
    double periodStart;    // in seconds of the steady clock

    CoreSmph recording;    // guards `filling`; the audio thread only tries to lock it
    Stretch filling, full;
    std::atomic<bool> writing = false;    // whether this object's thread is writing `full` to a file
    CoreTevn wake;
    int archives = 0;

    CoreSmph documenting;          // guards the members below
    CoreAnsx runName;              // name in the document: `ownName`, or another one from the engine's state
    CoreAnsx syncVersion = "1";    // version number in the document
    bool adopted = false;          // whether `syncVersion` was read from the engine's state, and raised by 1
};
