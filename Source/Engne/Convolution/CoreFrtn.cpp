#include "CoreFrtn.h"

#include <algorithm>
#include <utility>

namespace {
constexpr int partitionsDueAtOnce = 2;
}

CoreFrtn::CoreFrtn(const CoreSptr<CorePool>& pool, int partitionSize, int first, int end, char kind)
    : CoreFrts(partitionSize, kind), first(first), end(std::max(end, 1)),
      responses(pool, size, this->end - first), incoming{CoreFrto(pool, size)}, complete{CoreFrto(pool,
                                                                                                  size)},
      line(makeBlocks(pool, size, this->end)), output(pool, 2 * size), nextProduct(this->end),
      productsDone(this->end)
{
    transform.init_(2 * size);
}

void CoreFrtn::prcss(const double* input, double* out, int count, long done)
{
    while (count > 0) {
        const int piece = std::min(count, size - filled);
        const bool begins = filled == 0;

        if (begins) {
            incoming.response = responses.setbs();
            incoming.place = place;
            incoming.block.clear();
        }
        incoming.block.settd(filled, input, piece);
        filled += piece;
        if (filled == size)
            completeBlock(begins);
        else
            shareProducts();

        if (begins)
            beginOutput(done / size);
        output.copy_(out, piece);

        filled %= size;
        input += piece;
        out += piece;
        count -= piece;
        done += piece;
    }
}

void CoreFrtn::completeBlock(bool cameWhole)
{
    finishProducts();
    std::swap(incoming, complete);
    complete.block.td2fd(transform);

    const int later = std::clamp(partitionsDueAtOnce, first, std::max(first, end));
    for (int partition = std::max(first, cameWhole ? 0 : 1); partition < later; ++partition)
        multiply(partition, transform);
    productsDone = later;
    nextProduct = later;    // from here on, other threads may help
}

void CoreFrtn::multiply(int partition, const CoreFrtf& transform)
{
    if (complete.block.empty())
        return;
    CoreFrto& response = complete.response->partitions[partition - first];
    response.td2fd(transform);
    line[(complete.place + partition) % end].addfd(complete.block, response);
}

bool CoreFrtn::pfunc(const CoreFrtf& transform)
{
    const int partition = nextProduct++;
    if (partition >= end)
        return false;
    multiply(partition, transform);
    ++productsDone;
    productsDone.notify_one();
    return true;
}

void CoreFrtn::shareProducts()
{
    const int later = end - partitionsDueAtOnce;
    const int dueByNow = partitionsDueAtOnce + static_cast<int>((long{later} * filled + size - 1) / size);
    while (nextProduct < dueByNow && pfunc(transform))
        ;
}

void CoreFrtn::finishProducts()
{
    while (pfunc(transform))
        ;
    // A helper can only be late if it was interrupted within its product, a whole block ago.
    for (int done = productsDone; done < end; done = productsDone)
        productsDone.wait(done);
    if (complete.response)
        responses.ustbs(std::exchange(complete.response, nullptr));
}

void CoreFrtn::beginOutput(long blockOfPiece)
{
    CoreFrto& spectrum = line[place];
    place = (place + 1) % end;

    if (bank) {
        CoreFrto& sum = (*bank)[blockOfPiece];
        if (link == ChainLink::first)
            sum.clear();
        CoreFrto& from = link == ChainLink::last ? sum : spectrum;
        (link == ChainLink::last ? spectrum : sum).addfd(from);
        from.clear();
    }

    spectrum.fd2td(transform);
    if (!spectrum.empty())
        output.prcss(spectrum.getbf(), 2 * size);
    spectrum.clear();
}

void CoreFrtn::clear(bool responseToo)
{
    finishProducts();
    incoming.block.clear();
    for (auto& spectrum : line)
        spectrum.clear();
    output.clear();
    if (responseToo)
        responses.clear();
}

void CoreFrtn::cut(const double* response, int length, CoreFrtb& partitions) const
{
    for (int i = 0; i < static_cast<int>(partitions.size()); ++i) {
        const long start = long{first + i} * size;
        if (response && start < length)
            partitions[i].settd(response + start, static_cast<int>(std::min<long>(size, length - start)));
        else
            partitions[i].clear();
    }
}

void CoreFrtn::setir(const double* response, int length)
{
    responses.setnj();
    cut(response, length, responses.getnj());
}

CoreFrtb CoreFrtn::initp(const CoreSptr<CorePool>& pool) const
{
    return makeBlocks(pool, size, end - first);
}

void CoreFrtn::setip(const double* response, int length, CoreFrtb& partitions,
                     const CoreFrtf& workersTransform) const
{
    cut(response, length, partitions);
    for (auto& partition : partitions)
        partition.td2fd(workersTransform);
}

void CoreFrtn::setir(CoreFrtb& partitions)
{
    responses.setnj();
    partitions.swap(responses.getnj());
}
