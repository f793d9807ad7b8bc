#include "CoreFrtp.h"

#include "CoreFrtt.h"
#include "CoreFrtz.h"
#include "CoreLog_.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr long largestPartition = 8192;

// Instances that a host starts together would all have their large blocks end in the same call. However many
// there are, each has its own place between the others.
long firstBlockOf(int instance, long smallest)
{
    const double places = instance * 0.6180339887498949;
    return static_cast<long>((places - std::floor(places)) * largestPartition) / smallest * smallest;
}
}

CoreFrtp::CoreFrtp(const CoreFflc& section, const Setup& setup, int phase) : worker(section, setup.workers)
{
    cnfig(section, setup, phase);
    for (auto& stream : streams)
        worker.addpt(*stream);
}

void CoreFrtp::cnfig(const CoreFflc& section, const Setup& setup, int phase)
{
    const long step = std::min(CoreButl::getp2(section.step), largestPartition);
    const bool zeroLatency = setup.zeroLatency && section.zeroLatencyAllowed;
    const long block =
        zeroLatency && section.hostBlock < section.step ? CoreButl::getp2(section.hostBlock) : 0;
    CoreLog_::debug(CoreAnsx("Configure Kern7: zerolatency ") + CoreAnsx(int{zeroLatency}) +
                        CoreAnsx(", blockbuffer ") + CoreAnsx(block) + CoreAnsx(", dspbuffer ") +
                        CoreAnsx(step),
                    0, 3);

    // A size costs transforms, each partition a product: four times as large is about the best. Where such
    // steps miss the largest size, one of eight spares the last one, of two. Short responses do without the
    // large ones, whose blocks take more memory than the response.
    constexpr long fewest = 8;    // partitions that a size is for
    const long smallest = block < CoreFrtz::iCminfftsize ? step : std::min(block, step);
    std::vector<long> partitionSizes = {smallest};
    for (long size = smallest; size < largestPartition; partitionSizes.push_back(size)) {
        const bool misses = CoreButl::geto2(largestPartition / size) % 2 != 0;
        const long growth = misses && section.secondLength >= fewest * 8 * size ? 8 : 4;
        size = std::min(growth * size, largestPartition);
        if (section.secondLength < fewest * size)
            break;
    }

    // A block's output begins at most a block later, and is twice as long. A call can be as long as a block.
    output.init_(section.pool, 4 * partitionSizes.back());

    // Each size takes over at its own partition 2.
    for (size_t i = 0; i < partitionSizes.size(); ++i) {
        const int size = static_cast<int>(partitionSizes[i]);
        const bool last = i + 1 == partitionSizes.size();
        const long covered = last ? section.secondLength + size - 1 : 2 * partitionSizes[i + 1];
        const int first = i == 0 ? 0 : 2, end = static_cast<int>(covered / size);

        std::unique_ptr<CoreFrtn> stream;
        if (last && setup.lastStream != noThread)
            stream = std::make_unique<CoreFrtt>(output, section, size, first, end, phase,
                                                setup.lastStream == thread);
        else
            stream = std::make_unique<CoreFrtn>(output, section, size, first, end, phase);
        if (first > 0)
            stream->startAt(static_cast<int>(firstBlockOf(section.instance, smallest) % size));
        if (size <= step || section.changesBetweenBlocks)
            worker.setgt(*stream);
        longest = stream.get();
        streams.push_back(std::move(stream));
        sizes |= size;
    }
    streams.insert(streams.begin() + 1, std::make_unique<CoreFrtz>(output, section.pool, smallest));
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
        const int piece = std::min(count - at, longest->size);
        for (auto& stream : streams)
            stream->prcss(input + at, piece, done + at);
        output.copy_(out + at, piece);
    }
}

void CoreFrtp::clear(bool responseToo)
{
    worker.clear();
    for (auto& stream : streams)
        stream->clear(responseToo);
    output.clear();
}

bool CoreFrtp::isSilent() const
{
    return output.isSilent() && worker.rests() && std::ranges::all_of(streams, &CoreFrts::isSilent);
}

CoreFrtp::Bank CoreFrtp::makeBank(const CoreSptr<CorePool>& pool, long longestPiece) const
{
    Bank bank;
    for (auto& stream : streams)
        if (bank[stream->size].empty())
            bank[stream->size] = makeBlocks(
                pool, stream->size, static_cast<int>((longestPiece + stream->size - 1) / stream->size + 1));
    return bank;
}

void CoreFrtp::ycnfg(ChainLink link, Bank* bank)
{
    for (auto& stream : streams)
        stream->sety_(link, bank ? &(*bank)[stream->size] : nullptr);
}

std::vector<CoreAnsx> CoreFrtp::getnm() const
{
    std::vector<CoreAnsx> names;
    for (auto& stream : streams)
        names.push_back(stream->getnm());
    return names;
}
