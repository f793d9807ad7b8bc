#include "CoreFrtn.h"

#include <algorithm>
#include <utility>

namespace {
// The block's spectrum, its first product, and the output that this completes.
constexpr int preparations = 3;
}

CoreFrtn::CoreFrtn(const CoreSptr<CorePool>& pool, int partitionSize, int first, int end, int phase,
                   char kind)
    : CoreFrts(partitionSize, kind), first(first), end(std::max(end, first + 1)), phase(phase),
      later(first == 0 ? 2 : first + 1), responses(pool, size, partitions()), reading{.next = partitions()},
      incoming{CoreFrto(pool, size)}, complete{CoreFrto(pool, size)}, line(makeBlocks(pool, size, this->end)),
      output(pool, 2 * size), prepared(preparations), nextProduct(this->end), productsDone(this->end)
{
    transform.init_(2 * size);
}

void CoreFrtn::prcss(const double* input, double* out, int count, long done)
{
    while (count > 0) {
        const int piece = std::min(count, size - filled);
        const bool begins = !incoming.response;

        if (begins) {
            incoming.response = responses.setbs();
            incoming.place = place;
            incoming.block.clear();
        }
        incoming.block.settd(filled, input, piece);
        filled += piece;
        if (reading.age == 0)
            reading.first = piece;
        reading.age = std::min(reading.age + piece, size);
        work(0);
        if (filled == size)
            completeBlock(begins);

        if (begins)
            beginOutput((done + size - 1) / size);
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
    finishBlock();
    std::swap(incoming, complete);
    if (first > 0) {
        prepared = 0;
        return;
    }
    complete.block.td2fd(transform);
    for (int partition = cameWhole ? 0 : 1; partition < std::min(later, end); ++partition)
        multiply(partition, transform);
    openProducts();
}

void CoreFrtn::work(int ahead)
{
    const auto share = [&](int steps, int position, int begin, int turn) {
        position = std::min(position + ahead, size);
        const long length = size - begin, rounding = length * (turn % 4) / 4;
        return position == size ? steps
                                : static_cast<int>((long{steps} * (position - begin) + rounding) / length);
    };
    for (const int due = share(partitions(), reading.age, reading.first, phase + 1); reading.next < due;
         ++reading.next) {
        CoreFrto& partition = responses.getnj()[reading.next];
        cut(reading.samples, reading.length, reading.next, partition);
        partition.td2fd(transform);
    }

    const int before = first > 0 ? preparations : 0;
    const int due = share(before + end - later, filled, 0, phase);
    for (; prepared < std::min(due, preparations); ++prepared)
        prepare(prepared);
    while (nextProduct < later + due - before && pfunc(transform))
        ;
}

void CoreFrtn::prepare(int step)
{
    switch (step) {
    case 0:
        complete.block.td2fd(transform);
        openProducts();
        break;
    case 1:
        multiply(first, transform);
        break;
    case 2:
        if (!bank)
            line[(complete.place + first) % end].fd2td(transform);
        break;
    }
}

void CoreFrtn::multiply(int partition, const CoreFrtf& transform)
{
    if (complete.block.empty())
        return;
    CoreFrto& response = complete.response->partitions[partition - first];
    response.td2fd(transform);
    line[(complete.place + partition) % end].addfd(complete.block, response);
}

void CoreFrtn::openProducts()
{
    productsDone = std::min(later, end);
    nextProduct = std::min(later, end);    // from here on, other threads may help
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

void CoreFrtn::finishBlock()
{
    for (; prepared < preparations; ++prepared)
        prepare(prepared);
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
    finishBlock();
    if (incoming.response)
        responses.ustbs(std::exchange(incoming.response, nullptr));
    responses.ustbs(responses.setbs());    // what waits for a block needn't do so any more
    reading.age = size;
    work(0);
    filled = start;
    for (auto& spectrum : line)
        spectrum.clear();
    output.clear();
    if (!responseToo)
        return;
    responses.clear();
    reading.next = partitions();
}

void CoreFrtn::cut(const double* response, int length, int number, CoreFrto& partition) const
{
    const long start = long{first + number} * size;
    if (response && start < length)
        partition.settd(response + start, static_cast<int>(std::min<long>(size, length - start)));
    else
        partition.clear();
}

void CoreFrtn::setir(const double* response, int length)
{
    responses.setnj();
    reading = {.samples = response, .length = length, .next = 0};
    if (!incoming.response)    // the first block can be short, and needs it at its end
        reading.age = reading.first = filled;
    if (first > 0)
        return;
    for (; reads(); ++reading.next)
        cut(response, length, reading.next, responses.getnj()[reading.next]);
}

CoreFrtb CoreFrtn::initp(const CoreSptr<CorePool>& pool) const
{
    return makeBlocks(pool, size, partitions());
}

void CoreFrtn::setip(const double* response, int length, CoreFrtb& partitions,
                     const CoreFrtf& workersTransform) const
{
    for (int number = 0; CoreFrto & partition : partitions) {
        cut(response, length, number++, partition);
        partition.td2fd(workersTransform);
    }
}

void CoreFrtn::setir(CoreFrtb& partitions)
{
    responses.setnj();
    partitions.swap(responses.getnj());
}
