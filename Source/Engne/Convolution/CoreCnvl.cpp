/*
 * Chooses a convolution algorithm from a fixed table, makes its kernel and handles the kernel's
 * membership of a group. set__ picks a row, or a replacement that suits this machine, and fills
 * `section`; plan_ passes `section` to a new kernel, and `call` holds what later kernel calls
 * need. To join a group, call plan_, then set_c, then planc, because plan_ drops the group sum. A
 * new choice deletes the kernel, so plan_ has to follow it before sound can be convolved again.
 */
#include "CoreCnvl.h"

#include "CoreCubr.h"
#include "CoreKrn7.h"
#include "CoreLog_.h"
#include "CoreOpti.h"
#include "SimdInterface.h"

#include <algorithm>

// A row of the table `algorithms`.
struct ENGINESTRUCT {
    // getbe counts both `block` and `gpu` as convolving in blocks; only `direct` takes calls of
    // any length.
    enum Kind { direct, block, gpu };
    enum Needs { nothing, simd, device, absent };    // absent: no machine has what the algorithm needs

    Kind kind;
    Needs needs;
    int shortestPiece;         // in samples; if 0, set__ uses Choice::block
    int granularity;           // shortest block length for the algorithm, in samples
    int latencyGranularity;    // 1 if the algorithm adds no latency, above 1 if it does
    // Null in the rows marked `absent`, so plan_ tests it before calling it.
    CoreOpti::Made (*make)();
};

namespace {

using Row = ENGINESTRUCT;

// The index of a row is the algorithm number, which can differ from the number in the function's
// name: algorithm 3 is made by cnvs4. Keep the order, because iCdefaultdir and iCdefaultbe_ are
// indices, too. If a row were missing at the end, the array would be filled up with zeros: ldble
// would accept that number, but plan_ would fail for lack of `make`.
constexpr Row algorithms[CoreCnvl::iCengines] = {
    {Row::direct, Row::nothing, 1, 2, 1, CoreOpti::cnvs0},
    {Row::direct, Row::nothing, 1, 2, 1, CoreOpti::cnvs1},
    {Row::direct, Row::simd, 2, 2, 2, CoreOpti::cnvs2},
    {Row::direct, Row::nothing, 1, 2, 1, CoreOpti::cnvs4},
    {Row::direct, Row::nothing, 1, 2, 1, CoreOpti::cnvs5},
    {Row::direct, Row::simd, 2, 2, 2, CoreOpti::cnvs6},
    {Row::block, Row::absent, 0, 128, 128, nullptr},
    {Row::block, Row::absent, 0, 128, 128, nullptr},
    {Row::block, Row::absent, 0, 128, 128, nullptr},
    {Row::block, Row::nothing, 0, 128, 128, CoreOpti::cns10},
    // Algorithm 10 and following
    {Row::block, Row::nothing, 0, 128, 128, CoreOpti::cns11},
    {Row::block, Row::nothing, 0, 128, 128, CoreOpti::cns12},
    {Row::gpu, Row::device, 0, 1024, 1024, CoreOpti::cns14},
    {Row::gpu, Row::device, 0, 1024, 1024, CoreOpti::cns15},
    {Row::gpu, Row::device, 0, 1024, 1024, CoreOpti::cns16},
    {Row::gpu, Row::device, 0, 1024, 1024, CoreOpti::cns17},
    {Row::gpu, Row::absent, 0, 1024, 1024, nullptr},
    {Row::direct, Row::nothing, 1, 2, 1, CoreOpti::cns18},
    {Row::block, Row::nothing, 0, 128, 128, CoreKrn7::ls_ba},
    {Row::block, Row::nothing, 0, 128, 128, CoreKrn7::ls_6t},
    // Algorithm 20 and following
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_zb},
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_z6},
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_zt},
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_z7},
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_zp},
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_zf},
    {Row::block, Row::nothing, 0, 128, 1, CoreKrn7::ls_zl},
};

bool inTable(int algorithm)
{
    return algorithm >= 0 && algorithm < CoreCnvl::iCengines;
}

}

CoreCnvl::CoreCnvl(CoreSptr<CorePool> pool, CoreAnsx name, CoreCubr* bridge, CoreVcsy* syncSlots,
                   CoreKrx7* tailFade)
    : name(std::move(name))
{
    section.pool = std::move(pool);
    section.bridge = bridge;
    section.syncSlots = syncSlots;
    section.tailFade = tailFade;
    // The kernel gets a usable flag even if nobody calls `setup`. The flag lies in this object,
    // which can't be copied, so the pointer keeps its target.
    call.responseChanged = &unchanged;
    findGpu();
}

CoreCnvl::~CoreCnvl()
{
    delpc();
}

void CoreCnvl::findGpu()
{
    // Each of these exits leaves gpuVersion at "N/A", from which ldble concludes that no GPU
    // algorithm can run. The bridge has to be started before its functions are called.
    if (!section.bridge || !section.bridge->start() || (*section.bridge)->devcs() < 1)
        return;
    char text[CoreCubr::iCversionlength] = "";
    char* buffer = text;
    (*section.bridge)->versn(&buffer);
    gpuVersion = text;
}

// Choosing an algorithm

bool CoreCnvl::getbe(int number)
{
    return inTable(number) && algorithms[number].kind != Row::direct;
}

int CoreCnvl::getmp(int number)
{
    return inTable(number) ? algorithms[number].granularity : 0;
}

bool CoreCnvl::ldble(int number, bool zeroLatency) const
{
    // The range is tested first because the number is used as an index. With zeroLatency,
    // algorithm 20 passes with its latency granularity of 1, while 18 is refused with 128.
    if (!inTable(number) || (zeroLatency && algorithms[number].latencyGranularity != 1))
        return false;
    switch (algorithms[number].needs) {
    case Row::nothing:
        return true;
    case Row::simd:
        return asmbridge_issm2();
    case Row::device:
        return gpuVersion != sCdefaultversion;
    case Row::absent:
        return false;
    }
    return false;
}

int CoreCnvl::set__(const Choice& choice)
{
    set__();
    int number = choice.algorithm;
    const bool zeroLatency = choice.zeroLatency || choice.partitionedLatency;
    fellBack = !ldble(number, zeroLatency);
    // The replacement convolves in blocks if the wanted algorithm does: without a GPU, 12 becomes
    // 20 unless setdb has changed the default. An unusable direct algorithm such as 2 on a machine
    // without the SIMD instructions becomes 3, and so does an unknown number such as 27, for which
    // getbe returns false.
    if (fellBack)
        number = getbe(number) ? defaultBlockAlgorithm : iCdefaultdir;
    algorithm = &algorithms[number];
    // The algorithm and the result of `error` are already set at this point, but `section` keeps
    // its earlier values.
    if (choice.block <= 0)
        return -1;

    section.sync = choice.sync;
    section.hostBlock = choice.hostBlock;
    section.zeroLatencyAllowed = zeroLatency;
    partitionedLatency = choice.partitionedLatency;

    // The longest call is also the shortest piece that suits the algorithm: block algorithms should get whole
    // blocks, and direct ones take calls of any length.
    section.longestCall = algorithm->shortestPiece ? algorithm->shortestPiece : choice.block;
    section.firstLength = choice.firstLength;
    const auto setIfGiven = [](long& length, long given) {
        if (given > 0)
            length = given;
    };
    setIfGiven(section.paddedLength, choice.paddedLength);
    setIfGiven(section.secondLength, choice.secondLength);

    call.mono = false;
    return getcb();
}

void CoreCnvl::set__()
{
    // The kernel has to leave its group while it still exists, so delpc comes before delpl.
    delpc();
    delpl();
    setup(&unchanged);    // drops the pointers to flags of a response tree, which may soon be deleted
    algorithm = nullptr;
    fellBack = false;
}

void CoreCnvl::setdb(short number)
{
    if (getbe(number))
        defaultBlockAlgorithm = number;
}

bool CoreCnvl::getbe() const
{
    return algorithm && algorithm->kind != Row::direct;
}

bool CoreCnvl::getpt() const
{
    return algorithm && algorithm->kind == Row::gpu;
}

bool CoreCnvl::perfr() const
{
    // This isn't the opposite of getpt: both return false until an algorithm is chosen.
    return algorithm && algorithm->kind != Row::gpu;
}

int CoreCnvl::getmp() const
{
    return algorithm ? algorithm->granularity : 0;
}

int CoreCnvl::getcb() const
{
    // For a longestCall of 512 and host blocks of 64, this gives 64 with partitionedLatency and
    // 512 without. `section.longestCall` itself stays 512.
    return partitionedLatency && section.hostBlock > 0 ? std::min(section.longestCall, section.hostBlock)
                                                       : section.longestCall;
}

bool CoreCnvl::getci(long& groupKey, int& longestCall) const
{
    // The key comes from the kernel, so plan_ must have succeeded before. Both results are written
    // even if the section can't join a group.
    groupKey = kernel ? kernel->groupKey() : -1;
    longestCall = section.longestCall;
    return groupKey >= 0;
}

// The algorithm's kernel

bool CoreCnvl::plan_()
{
    delpc();
    delpl();
    auto made = algorithm && algorithm->make ? algorithm->make() : nullptr;
    // The new kernel is stored only if init returns a value. After a failure, `kernel` stays null,
    // and `run` delivers silence.
    const auto span = made ? made->init(section) : std::nullopt;
    if (!span)
        return false;
    kernel = std::move(made);
    CoreLog_::debug(CoreAnsx("player ") + name + ": " + CoreAnsx(section.firstLength) + ":" +
                        CoreAnsx(section.paddedLength) + ":" + CoreAnsx(*span),
                    1, 3);
    return true;
}

void CoreCnvl::delpl()
{
    kernel.reset();
}

void CoreCnvl::set_c(CoreSptr<void> newSum, GroupRole newRole, long size)
{
    groupSum = std::move(newSum);
    groupRole = newRole;
    groupSumSize = size;
}

bool CoreCnvl::planc()
{
    // A kernel without a group key works alone, which counts as success.
    if (!kernel || kernel->groupKey() < 0)
        return true;
    // Leaving first lets planc be called again with another sum or role without the kernel being
    // in two groups.
    kernel->leave();
    return kernel->join(groupRole, groupSum, groupSumSize);
}

void CoreCnvl::delpc()
{
    if (kernel)
        kernel->leave();
    // Only the sum is released; the role and the size stay as set_c left them.
    groupSum.reset();
}

void CoreCnvl::clear(bool responsesToo)
{
    if (kernel)
        kernel->clear(responsesToo);
    if (call.responseInUse)
        *call.responseInUse = false;
}

void CoreCnvl::prepare(Stereo response)
{
    call.response = response;
    if (kernel)
        kernel->prepare(call);
}
