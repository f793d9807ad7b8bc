#pragma once

#include "Cudabridge.h"
#include "Device.h"

// Transforms rows of samples into spectra on the device, and back.
class RowTransform {
public:
    explicit RowTransform(int floatsPerSample) : floatsPerSample(floatsPerSample) {}
    virtual ~RowTransform() = default;

    virtual bool isvld() const = 0;    // returns whether the transforms could be planned
    // Transforms the first row in place, or with `withResponse` all rows.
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
    short link;
};

// Convolves two channels with an impulse response that is cut into partitions. The spectrum of each block is
// multiplied with the spectra of all partitions. The products are added up in a ring of accumulators, one for
// each of the next blocks. The accumulator that is due becomes sound.
//
// If the device fails, the block is silent, and the next one starts without earlier sound.
class PartitionedConvolver {
public:
    PartitionedConvolver(const BRIDGEEXTENSION& sizes, std::unique_ptr<RowTransform> transform);
    ~PartitionedConvolver();

    bool isvld() const { return valid; }
    void clean() { ipurg(); }    // forgets the sound and the response

    // Several objects can add up their spectra in a bank. Only the last of them puts out sound.
    enum Role : short { opensSum, addsToSum, endsSum, alone };
    bool planc(void** data, short mode, long count);    // joins a bank: see cudabridge_opchp
    void delpc();                                       // leaves the bank

    // Convolves one block.
    void exctc(const ChannelBlock& block) { run(block, role, briefPoll); }

protected:
    // Microseconds between two polls of the device. A `poll` of 0 leaves the waiting to the runtime.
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
    float2* placeInBank(const ChannelBlock& block) const;

    const cudaStream_t stream{};
    const std::unique_ptr<RowTransform> transform;
    // Buffer for the input and the partitions on their way to the device, and for the output on its way back.
    const HostFloats hostRows;
    StreamMark hostRowsCopied;    // mark behind the last copy from or to `hostRows`

    struct Response {
        DeviceSpectra rows;    // spectrum of the input, then the spectra of the partitions
        bool lost = false;     // the device has failed, so the response has to be loaded again
    } responses[2];
    DeviceSpectra accumulators[2];
    int cursor = 0;    // index of the accumulator that is due

    Role role = alone;
    float2* bank = nullptr;
    long bankSize = 0;
    DeviceSpectra ownBank;

    bool valid;      // the construction succeeded
    bool healthy;    // the last block succeeded
};
