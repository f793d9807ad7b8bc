#pragma once

#include "Cudabridge.h"
#include "Device.h"

// How a row of samples becomes a spectrum on the device, and back.
class RowTransform {
public:
    explicit RowTransform(int floatsPerSample) : floatsPerSample(floatsPerSample) {}
    virtual ~RowTransform() = default;

    virtual bool isvld() const = 0;
    virtual bool forward(float2* rows, bool withResponse) = 0;    // in place: the first row, or all of them
    virtual bool inverse(float2* spectrum, float2* row) = 0;

    const int floatsPerSample;
};

// One block of one channel. Each channel has an accumulator set of its own; with one response for both, both
// use response set 1, which is loaded with the left channel.
struct ChannelBlock {
    const double* in;
    double* out;
    const double* response;
    double* ring;
    long position;
    short responseSet, accumulatorSet;
    bool* load;
    short link;
};

// Convolves two channels with an impulse response that is cut into partitions. The spectrum of each block is
// multiplied with those of all partitions, into a ring of accumulators where every product waits for its
// turn; the accumulator that is due becomes sound.
//
// When the device fails, the block is silent and the next one starts afresh.
class PartitionedConvolver {
public:
    PartitionedConvolver(const BRIDGEEXTENSION& sizes, std::unique_ptr<RowTransform> transform);
    ~PartitionedConvolver();

    bool isvld() const { return valid; }
    void clean() { ipurg(); }    // forgets the sound and the response

    // Several objects can add up their spectra in a bank, and only the last of them puts out sound.
    enum Role : short { opensSum, addsToSum, endsSum, alone };
    bool planc(void** data, short mode, long count);
    void delpc();

    void exctc(const ChannelBlock& block) { run(block, role, briefPoll); }

protected:
    static constexpr int briefPoll = 1000;    // microseconds; 0 leaves the waiting to the runtime
    void run(const ChannelBlock& block, Role as, int poll);

    const BRIDGEEXTENSION sizes;

private:
    bool ipurg();
    bool startAfresh();
    bool convolve(const ChannelBlock& block, Role as, int poll);
    bool transformInput(const ChannelBlock& block);
    bool fetch(float2* spectrum, float2* row, int poll);
    void putOut(const ChannelBlock& block) const;
    float2* placeInBank(const ChannelBlock& block) const;

    const cudaStream_t stream{};
    const std::unique_ptr<RowTransform> transform;
    const HostFloats hostRows;    // to the device: the input and the partitions; back: the output
    StreamMark hostRowsCopied;    // behind the last copy of them, whichever way

    struct Response {
        DeviceSpectra rows;    // the input's spectrum, then those of the partitions
        bool lost = false;
    } responses[2];
    DeviceSpectra accumulators[2];
    int cursor = 0;    // the accumulator that is due

    Role role = alone;
    float2* bank = nullptr;
    long bankSize = 0;
    DeviceSpectra ownBank;

    bool valid;      // the device had room for all of it
    bool healthy;    // the last block went through
};
