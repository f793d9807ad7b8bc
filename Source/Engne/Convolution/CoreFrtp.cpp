#include "CoreFrtp.h"

#include "CoreFrtt.h"
#include "CoreFrtz.h"
#include "CoreLog_.h"

#include <algorithm>
#include <atomic>
#include <cmath>

namespace {
constexpr long largestPartition = 8192;

// Returns the `turn` (see CoreFrtn) of a new CoreFrtp: a number from 0 to 1, evenly spread over all objects.
// With equal numbers, all convolutions that a host plays could do their heavy work in the same call.
double nextTurn()
{
    static std::atomic<int> fronts = 0;
    const double turns = fronts++ * 0.6180339887498949;
    return turns - std::floor(turns);
}
}

CoreFrtp::CoreFrtp(const CoreFflc& section, const Setup& setup) : worker(section, setup.workers)
{
    cnfig(section, setup);
    for (auto& stream : streams)
        worker.addpt(*stream);
}

void CoreFrtp::cnfig(const CoreFflc& section, const Setup& setup)
{
    const double turn = nextTurn();
    const long longestCall = std::min(CoreButl::getp2(section.longestCall), largestPartition);
    const bool zeroLatency = setup.zeroLatency && section.zeroLatencyAllowed;
    const long block =
        zeroLatency && section.hostBlock < section.longestCall ? CoreButl::getp2(section.hostBlock) : 0;
    CoreLog_::debug(CoreAnsx("Configure Kern7: zerolatency ") + CoreAnsx(int{zeroLatency}) +
                        CoreAnsx(", blockbuffer ") + CoreAnsx(block) + CoreAnsx(", dspbuffer ") +
                        CoreAnsx(longestCall),
                    0, 3);

    // Partition sizes that grow by a factor of 4 are about the fastest. If a factor of 2 would be left before
    // the largest size, a factor of 8 can replace it and one of the 4s, which saves one size. Short responses
    // don't use large sizes, whose blocks would take more memory than the response.
    constexpr long fewest = 8;    // larger partitions must fit into the response this many times
    const long smallest = block < CoreFrtz::iCminfftsize ? longestCall : std::min(block, longestCall);
    std::vector<long> partitionSizes = {smallest};
    for (long size = smallest; size < largestPartition; partitionSizes.push_back(size)) {
        const bool misses = CoreButl::geto2(largestPartition / size) % 2 != 0;
        const long growth = misses && section.secondLength >= fewest * 8 * size ? 8 : 4;
        size = std::min(growth * size, largestPartition);
        if (section.secondLength < fewest * size)
            break;
    }

    // Each larger size starts with its partition 2, as the next smaller size covers the response up to there.
    long readAtOnce = 0, readEachFrame = 0;
    for (size_t i = 0; i < partitionSizes.size(); ++i) {
        const int size = static_cast<int>(partitionSizes[i]);
        const bool last = i + 1 == partitionSizes.size();
        const long covered = last ? section.secondLength + size - 1 : 2 * partitionSizes[i + 1];
        const int first = i == 0 ? 0 : 2, end = static_cast<int>(covered / size);
        if (first == 0)
            readAtOnce = covered;
        else
            readEachFrame = std::max(readEachFrame, end + 1L);    // upper limit of what CoreFrtn::work reads

        // Leave room for three blocks: a result begins at most one block ahead, and is two blocks long.
        CoreFrty& output = outputs.emplace_back();
        output.init_(section.pool, 3 * size + std::min(longestCall, partitionSizes.back()));

        std::unique_ptr<CoreFrtn> stream;
        if (last && setup.lastStream != noThread)
            stream = std::make_unique<CoreFrtt>(output, section, size, first, end, turn,
                                                setup.lastStream == thread);
        else
            stream = std::make_unique<CoreFrtn>(output, section, size, first, end, turn);
        if (size <= longestCall || section.changesBetweenBlocks)
            worker.setgt(*stream);
        longest = stream.get();
        streams.push_back(std::move(stream));
        sizes |= size;
    }
    if (!section.syncSlots || section.sync.empty())
        pace = {readAtOnce + readEachFrame * longestCall, readEachFrame};
    streams.insert(streams.begin() + 1, std::make_unique<CoreFrtz>(outputs.front(), section.pool, smallest));
}

void CoreFrtp::ahead(int count)
{
    for (auto& stream : streams)
        stream->ahead(count);
}

void CoreFrtp::prcss(const double* input, double* out, int count, long done)
{
    worker.endir(count);
    for (int at = 0; at < count; at += longest->size) {
        const int portion = std::min(count - at, longest->size);
        for (auto& stream : streams)
            stream->prcss(input + at, portion, done + at);
        std::fill_n(out + at, portion, 0.0);
        for (auto& output : outputs)
            output.play(out + at, portion);
    }
}

void CoreFrtp::clear(bool responseToo)
{
    worker.clear();
    for (auto& stream : streams)
        stream->clear(responseToo);
    for (auto& output : outputs)
        output.clear();
}

bool CoreFrtp::isSilent() const
{
    return worker.rests() && std::ranges::all_of(outputs, &CoreFrty::isSilent) &&
           std::ranges::all_of(streams, &CoreFrts::isSilent);
}

CoreFrtp::GroupSum CoreFrtp::makeGroupSum(const CoreSptr<CorePool>& pool, long longestPiece) const
{
    GroupSum sum;
    for (auto& stream : streams)
        if (sum[stream->size].empty())
            sum[stream->size] = makeBlocks(
                pool, stream->size, static_cast<int>((longestPiece + stream->size - 1) / stream->size + 1));
    return sum;
}

void CoreFrtp::ycnfg(GroupRole role, GroupSum* sum)
{
    for (auto& stream : streams)
        stream->sety_(role, sum ? &(*sum)[stream->size] : nullptr);
}

std::vector<CoreAnsx> CoreFrtp::getnm() const
{
    std::vector<CoreAnsx> names;
    for (auto& stream : streams)
        names.push_back(stream->getnm());
    return names;
}
