#pragma once

#include "Cudabridge.h"
#include "Device.h"

// Transforms rows of samples into spectra on the device, and back.
class RowTransform {
public:
    explicit RowTransform(int floatsPerSample) : floatsPerSample(floatsPerSample) {}
    virtual ~RowTransform() = default;

    virtual bool isvld() const = 0;    // returns whether the transforms could be planned
    // Transforms the first row, the input, in place. If `withResponse` is true, transforms all rows.
    virtual bool forward(float2* rows, bool withResponse) = 0;
    virtual bool inverse(float2* spectrum, float2* row) = 0;

    const int floatsPerSample;
};

// One block of one channel: see cudabridge_cnm16.
struct ChannelBlock {
    const double* in;
    double* out;
    const double* response;
    double* ring;
    long position;
    short responseSet, accumulatorSet;
    bool* load;
    short pair;
};

// Convolves two channels with an impulse response that is cut into partitions. The spectrum of each block is
// multiplied by the spectra of all partitions. The products are added to a ring of accumulators, which hold
// the output spectra of the current block and of later blocks.
//
// If the device fails, the current block is silent, and the tail of earlier blocks is lost.
class PartitionedConvolver {
public:
    PartitionedConvolver(const BRIDGEEXTENSION& sizes, std::unique_ptr<RowTransform> transform);
    ~PartitionedConvolver();

    bool isvld() const { return valid; }
    void clean() { ipurg(); }    // clears the accumulators and the responses

    // Several objects can form a group: they add up their spectra in a shared buffer, the group sum. Only the
    // object with the role `endsSum` outputs the sum. The output buffer of `addsToSum` stays unchanged.
    enum Role : short { opensSum, addsToSum, endsSum, alone };
    bool planc(void** data, short mode, long count);    // joins a group: see cudabridge_opchp
    void delpc();                                       // leaves the group

    // Convolves one block.
    void exctc(const ChannelBlock& block) { run(block, role, briefPoll); }

protected:
    // `run` polls for the output every `poll` microseconds. If `poll` is 0, the CUDA runtime waits instead.
    static constexpr int briefPoll = 1000;
    void run(const ChannelBlock& block, Role as, int poll);

    const BRIDGEEXTENSION sizes;

private:
    bool ipurg();    // sets all responses and accumulators to zero
    bool startAfresh();
    bool convolve(const ChannelBlock& block, Role as, int poll);
    bool transformInput(const ChannelBlock& block);
    bool fetch(float2* spectrum, float2* row, int poll);
    void putOut(const ChannelBlock& block) const;
    float2* placeInSum(const ChannelBlock& block) const;

    const cudaStream_t stream{};
    const std::unique_ptr<RowTransform> transform;
    // Host buffer for copies to the device (input and partitions) and from the device (output).
    const HostFloats hostRows;
    StreamMark hostRowsCopied;    // point in the stream after the last copy from or to `hostRows`

    struct Response {
        DeviceSpectra rows;    // spectrum of the input, then the spectra of the partitions
        bool lost = false;     // whether the response must be loaded again after a device failure
    } responses[2];
    DeviceSpectra accumulators[2];
    int cursor = 0;    // index of the current block's spectrum in each ring of `accumulators`

    Role role = alone;
    float2* groupSum = nullptr;
    long groupSumSize = 0;
    DeviceSpectra ownSum;

    bool valid;      // whether the construction succeeded
    bool healthy;    // whether the last block succeeded
};
