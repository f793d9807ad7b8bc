#pragma once

#include "CoreFrtn.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

#include <atomic>

// Brings new responses to the streams of one front. With sync slots it first convolves them with the
// responses there, so that a chain of devices acts as one; that takes long, and can be left to a thread. The
// audio thread copies the response for it, a part with each call. The two never wait for each other:
// `progress` says whose the response is.
class CoreFrti final : private CoreTthh {
public:
    enum iCkern6synctype {
        inTheCall,              // who brings a response does all the work
        onThread,               // the thread synchronises it
        transformedOnThread,    // and transforms it for the streams as well
    };

    CoreFrti(const CoreFflc& section, iCkern6synctype type);
    ~CoreFrti() override;

    void addpt(CoreFrts& stream);                       // each of them, before the first response
    void setgt(CoreFrtn& stream) { gate = &stream; }    // responses come no faster than it begins blocks

    // False when it can't be taken yet: bring the latest with the next call. The first response is always
    // prepared within the call, and so is an `immediate` one. The streams may go on reading it for a while.
    bool reads() const;
    bool rests() const { return progress == none && !reads(); }
    bool setir(const double* response, short syncChannel, bool immediate);
    void endir(int frames);    // goes on by so much, and hands over what the thread has prepared
    void finish();             // waits for the thread: only offline
    void clear();              // waits for the thread: the next response is a first one again

private:
    enum Progress { none, copying, waiting, prepared };    // the thread has it while it is `waiting`
    struct CorePalc {
        CoreFrts* stream;
        CoreFrtb partitions;    // none for a stream that takes samples
        CoreFrtf transform;
    };
    static constexpr int iCwaitprecision = 100;    // milliseconds

    void Execute() override;
    void copy(long samples);    // more of the response, for the thread
    void synchronise();
    double* result() const { return synchronised.data() + syncOffset; }

    const CoreSptr<CorePool> pool;
    const int length;    // samples of a response
    const SyncRange sync;
    CoreVcsy* const slots;
    CoreKrx7* const tailFade;
    const iCkern6synctype type;

    std::vector<CorePalc> targets;
    CoreFrtn* gate = nullptr;

    CoreFrtf transform;
    CoreArpl<double> synchronised, slotsResponse;
    long syncOffset = 0;    // where the synchronised response begins
    short channel = 0;      // of the sync slots
    const double* source = nullptr;
    long copied = 0;    // samples of it

    std::atomic<Progress> progress = none;
    CoreTevn responseWaits;
    bool first = true;    // no response has been prepared since the last clear
};
