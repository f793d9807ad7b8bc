#include "CoreAf32.h"

#include "CoreAfft.h"

namespace {

class ComplexRows : public RowTransform {
public:
    explicit ComplexRows(const BRIDGEEXTENSION& sizes)
        : RowTransform(2), one(planned(sizes.iFftsize, 1)),
          all(planned(sizes.iFftsize, sizes.iPartitions + 1))
    {
    }

    bool isvld() const override { return one && all; }
    bool forward(float2* rows, bool withResponse) override
    {
        return aexec(withResponse ? *all : *one, rows, rows, -1, {});
    }
    bool inverse(float2* spectrum, float2* row) override { return aexec(*one, spectrum, row, 1, {}); }

private:
    using Plan = std::unique_ptr<AfftPlan, ReleasedBy<acudp>>;

    static Plan planned(int size, int batch)
    {
        AfftPlan* plan;
        acpln(&plan, size, batch);
        return Plan(plan);
    }

    const Plan one, all;
};

}

CoreAf32::CoreAf32(const BRIDGEEXTENSION& sizes)
    : PartitionedConvolver(sizes, std::make_unique<ComplexRows>(sizes))
{
}
