#pragma once

#include "CoreFrtp.h"

#include <array>
#include <memory>

// The kernel of the algorithms 18 to 26, which have partitions of several sizes. The output of a call
// contains the sound of its input, however short the call is. A new response causes no gap in the sound. The
// algorithms differ in their smallest partition, and in the work that threads do.
class CoreKrn7 final : public Kernel {
public:
    using Made = std::unique_ptr<Kernel>;

    // Algorithm 18: the smallest partition is as long as the longest call, but at most 8192 samples. No
    // thread.
    static Made ls_ba();
    // Algorithm 19: like 18, but a thread convolves responses with the responses in the sync slots.
    static Made ls_6t();
    // Algorithm 20, the default: like 19, but the smallest partition can be as short as the host's blocks.
    static Made ls_zb();
    static Made ls_z6();    // algorithm 21: the same as 20
    static Made ls_zt();    // algorithm 22: like 20; a second thread is prepared, but never started
    static Made ls_z7();    // algorithm 23: like 20, with a second thread for the largest partitions
    static Made ls_zp();    // algorithm 24: the same as 23
    static Made ls_zf();    // algorithm 25: like 20, but the thread also transforms the responses
    static Made ls_zl();    // algorithm 26: the same as 25

    explicit CoreKrn7(const CoreFrtp::Setup& setup) : setup(setup) {}

    std::optional<long> init(const CoreFflc& section) override;
    void process(const CoreFfxt& call) override;
    void prepare(const CoreFfxt& call) override;
    void ahead(int frames) override;
    long longestBlock() const override { return fronts[0]->largest().size; }
    long untilBlock() const override { return fronts[0]->largest().untilBlock(); }
    ResponseReading reading() const override { return fronts[0]->reading(); }
    bool isSilent() const override { return fronts[0]->isSilent() && fronts[1]->isSilent(); }
    void clear(bool responsesToo) override;

    long groupKey() const override { return fronts[0]->layot(); }
    bool join(GroupRole role, CoreSptr<void>& shared, long size) override;
    void leave() override;

private:
    void takeResponses(const CoreFfxt& call);
    void tellReading(const CoreFfxt& call) const;

    using GroupSum = std::array<CoreFrtp::GroupSum, 2>;

    const CoreFrtp::Setup setup;
    CoreSptr<CorePool> pool;
    long longestCall = 0;
    CoreSptr<GroupSum> groupSum;
    std::unique_ptr<CoreFrtp> fronts[2];
    bool responseWaits[2] = {true, true};    // whether each channel still has to load its response
    bool isSecond = false;                   // whether this is the second of two alternating kernels
    bool mono = false;
    CoreSmph lock;    // `prepare` and `clear` wait for this lock; `process` and `ahead` never do
};
