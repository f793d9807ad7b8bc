#pragma once

#include "CoreFrtn.h"
#include "CoreTevn.h"
#include "CoreTthh.h"

#include <atomic>

// Passes new impulse responses to the streams (CoreFrts) of a partitioned convolution (CoreFrtp). If the
// section reads sync slots (CoreVcsy), each response is first convolved with the responses in these slots. As
// this takes long, a thread can do it: endir copies the response for the thread, a part with each call.
// `progress` says whether the audio thread or this thread may use the copy.
class CoreFrti final : private CoreTthh {
public:
    enum iCkern6synctype {
        inTheCall,              // setir does all the work
        onThread,               // a thread convolves the response with those in the sync slots
        transformedOnThread,    // the thread also transforms the result for the streams
    };

    CoreFrti(const CoreFflc& section, iCkern6synctype type);
    ~CoreFrti() override;

    void addpt(CoreFrts& stream);    // adds a stream; only allowed before the first response
    // Limits how often the response changes: a new response has to wait at least until a block of `stream`
    // has begun with the previous one.
    void setgt(CoreFrtn& stream) { gate = &stream; }

    bool reads() const;    // returns whether the last response is still being read
    // Returns whether no response is being prepared or read.
    bool rests() const { return progress == none && !reads(); }
    // Sets a new response. Returns false if this isn't possible yet: the caller must then call setir again
    // later, with the latest response. The first response and `immediate` ones are prepared during the call,
    // even if there is a thread.
    bool setir(const double* response, short syncChannel, bool immediate);
    // Call this before each piece of sound. Copies a part of a new response for the thread, or gives the
    // streams the response that the thread has prepared.
    void endir(int frames);
    void finish();    // waits until the thread has prepared the response; only for offline renders
    // Waits for the thread, and discards the response that it was preparing. The next response is treated as
    // the first one (see setir).
    void clear();

private:
    // The thread may use its copy of the response only while `progress` is `waiting`.
    enum Progress { none, copying, waiting, prepared };
    struct CorePalc {
        CoreFrts* stream;
        CoreFrtb partitions;    // transformed response for the stream; empty if it gets samples instead
        CoreFrtf transform;
    };
    static constexpr int iCwaitprecision = 100;    // timeout of each wait, in milliseconds

    void Execute() override;
    void copy(long samples);    // copies the next samples of the response for the thread
    void synchronise();
    double* result() const { return synchronised.data() + syncOffset; }

    const CoreSptr<CorePool> pool;
    const int length;    // length of every response, in samples
    const SyncRange sync;
    CoreVcsy* const slots;
    CoreKrx7* const tailFade;
    const iCkern6synctype type;

    std::vector<CorePalc> targets;
    CoreFrtn* gate = nullptr;

    CoreFrtf transform;
    CoreArpl<double> synchronised, slotsResponse;
    long syncOffset = 0;    // index in `synchronised` where the result begins
    short channel = 0;      // channel that is read from the sync slots, 0 or 1
    const double* source = nullptr;
    long copied = 0;    // number of samples of `source` that are copied so far

    std::atomic<Progress> progress = none;
    CoreTevn responseWaits;
    bool first = true;    // true until a response has been prepared, and again after `clear`
};
