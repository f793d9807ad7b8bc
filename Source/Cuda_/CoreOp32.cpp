/*
 * Gives the base class its transforms through three cuFFT plans: forward for one row, forward for
 * a row plus iPartitions more, and inverse for one row.
 */
#include "CoreOp32.h"

namespace {

class RealRows : public RowTransform {
public:
    explicit RealRows(const BRIDGEEXTENSION& sizes)
        : RowTransform(1), input(sizes.iFftsize, -1, 1), all(sizes.iFftsize, -1, sizes.iPartitions + 1),
          output(sizes.iFftsize, 1, 1)
    {
    }

    bool isvld() const override { return input.isvld() && all.isvld() && output.isvld(); }
    bool forward(float2* rows, bool withResponse) override
    {
        // The batch of several rows has to be transformed in place, so `rows` is both source and
        // target.
        return (withResponse ? all : input).run(rows, rows);
    }
    bool inverse(float2* spectrum, float2* row) override { return output.run(spectrum, row); }

private:
    const RealPlan input, all, output;
};

}

CoreOp32::CoreOp32(const BRIDGEEXTENSION& sizes)
    : PartitionedConvolver(sizes, std::make_unique<RealRows>(sizes))
{
}

void CoreOp32::excto(const ChannelBlock& block)
{
    constexpr int patientPoll = 10000, leftToRuntime = 0;
    // An iMirror of 4095 still gives 0, and 4096 gives 10000.
    run(block, alone, sizes.iMirror > 4095 ? patientPoll : leftToRuntime);
}
