#include "CoreFrtn.h"

#include <algorithm>
#include <utility>

namespace {
// Number of steps in `prepare`: transform a block, multiply it by the first partition, and put out the sum
// that this product completes. The other products of the block come after these steps.
constexpr int preparations = 3;

// Returns how many versions of the response a stream needs. Usually these are three: for the incoming block,
// for the previous block, and for the next response. One version is enough if the response only changes
// between blocks, and if the stream can finish the products with a partition before it replaces this
// partition. A stream that begins with partition 0 can't do this, as it replaces all partitions at once. Nor
// can a stream with a helper, which may still be computing products.
int versionsNeeded(const CoreFflc& section, int first, bool hasHelper)
{
    return section.changesBetweenBlocks && first > 0 && !hasHelper ? 1 : 3;
}
}

CoreFrtn::CoreFrtn(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end,
                   double turn, bool hasHelper)
    : CoreFrts(output, partitionSize, hasHelper ? 'T' : 'N'), first(first), end(std::max(end, first + 1)),
      turn(turn), later(first == 0 ? 2 : first + 1),
      responses(section, size, partitions(), versionsNeeded(section, first, hasHelper)),
      incoming{CoreFrto(section.pool, size)}, complete{CoreFrto(section.pool, size)},
      line(makeBlocks(section.pool, size, first == 0 ? this->end : this->end - 1)), prepared(preparations),
      products(this->end, hasHelper)
{
    transform.init_(2 * size);
    reading = {.next = partitions(), .age = size};
}

void CoreFrtn::prcss(const double* input, int count, long done)
{
    while (count > 0) {
        const int portion = std::min(count, size - filled);
        const bool begins = !incoming.response;

        if (begins) {
            incoming.response = responses.setbs();
            incoming.place = place = (place + 1) % static_cast<int>(line.size());
            incoming.block.clear();
        }
        incoming.block.settd(filled, input, portion);
        filled += portion;
        time += portion;
        if (reading.age == 0)
            reading.first = portion;
        reading.age = std::min(reading.age + portion, size);
        work(0);
        if (filled == size)
            completeBlock(begins);

        if (begins)
            beginOutput((done + size - 1) / size);

        filled %= size;
        input += portion;
        count -= portion;
        done += portion;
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
    products.open(std::min(later, end));
}

void CoreFrtn::work(int ahead)
{
    const auto share = [&](int steps, int position, int begin) {
        position = std::min(position + ahead, size);
        if (position == size)
            return steps;
        const double part = static_cast<double>(position - begin) / (size - begin);
        return static_cast<int>(steps * part + turn);
    };
    // The previous block may still need a partition that the new response replaces. So finishWith first
    // computes all products with that partition.
    const int read = share(partitions() + preparations, reading.age, reading.first) - preparations;
    for (; reading.next < read; ++reading.next) {
        finishWith(first + reading.next);
        CoreFrto& partition = responses.getnj()[reading.next];
        cut(reading.samples, reading.length, reading.next, partition);
        partition.td2fd(transform);
    }

    const int before = first > 0 ? preparations : 0;
    const int due = share(before + end - later, filled, 0);
    for (; prepared < std::min(due, preparations); ++prepared)
        prepare(prepared);
    while (products.coming() < later + due - before && pfunc(transform))
        ;
}

void CoreFrtn::prepare(int step)
{
    switch (step) {
    case 0:
        complete.block.td2fd(transform);
        products.open(std::min(later, end));
        break;
    case 1:
        multiply(first, transform);
        break;
    case 2:
        if (!groupSum)
            putOut(lineAt(complete.place + first), time - filled + size);
        break;
    }
}

void CoreFrtn::multiply(int partition, const CoreFrtf& transform)
{
    if (complete.block.empty())
        return;
    CoreFrto& response = complete.response->partitions[partition - first];
    response.td2fd(transform);
    lineAt(complete.place + partition).addfd(complete.block, response);
}

void CoreFrtn::finishWith(int partition)
{
    if (!complete.response || !responses.isLatest(complete.response))
        return;
    for (; prepared < preparations; ++prepared)
        prepare(prepared);
    while (products.coming() <= partition && pfunc(transform))
        ;
}

bool CoreFrtn::pfunc(const CoreFrtf& transform)
{
    const int partition = products.take();
    if (partition >= end)
        return false;
    multiply(partition, transform);
    products.finish();
    return true;
}

void CoreFrtn::finishBlock()
{
    for (; prepared < preparations; ++prepared)
        prepare(prepared);
    while (pfunc(transform))
        ;
    products.wait();    // a helper may still be computing a product
    if (complete.response)
        responses.ustbs(std::exchange(complete.response, nullptr));
}

void CoreFrtn::beginOutput(long blockOfPiece)
{
    CoreFrto& spectrum = line[place];
    if (groupSum) {
        CoreFrto& sum = (*groupSum)[blockOfPiece];
        if (role == GroupRole::first)
            sum.clear();
        CoreFrto& from = role == GroupRole::last ? sum : spectrum;
        (role == GroupRole::last ? spectrum : sum).addfd(from);
        from.clear();
    }

    putOut(spectrum, time - filled);
}

void CoreFrtn::putOut(CoreFrto& spectrum, long time)
{
    spectrum.fd2td(transform);
    if (!spectrum.empty())
        output.prcss(time, spectrum.getbf(), 2 * size);
    spectrum.clear();
}

// Reads `line` without a lock, but only if `complete` is silent: then no helper changes `line`.
bool CoreFrtn::isSilent() const
{
    return incoming.block.empty() && complete.block.empty() && std::ranges::all_of(line, &CoreFrto::empty);
}

void CoreFrtn::clear(bool responseToo)
{
    finishBlock();
    if (incoming.response)
        responses.ustbs(std::exchange(incoming.response, nullptr));
    // A new response can only be set after a block has begun with the previous one. So begin a block, and end
    // it at once.
    responses.ustbs(responses.setbs());
    reading = {.next = partitions(), .age = size};    // nothing is left to read
    filled = 0;
    incoming.block.clear();
    complete.block.clear();
    for (auto& spectrum : line)
        spectrum.clear();
    if (responseToo)
        responses.clear();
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
    reading = {.samples = response, .length = length};
    if (first > 0)
        return;
    for (; reading.next < partitions(); ++reading.next)
        cut(response, length, reading.next, responses.getnj()[reading.next]);
    reading.age = size;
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
