#include "CoreRtng.h"

#include <algorithm>
#include <cstring>

namespace {

long bytesOf(long frames, bool doubles)
{
    return frames * static_cast<long>(doubles ? sizeof(double) : sizeof(float));
}

void* outputRow(const HostBlock& host, int channel)
{
    return static_cast<char*>(host.outputs.rows[channel]) + bytesOf(host.outputs.first, host.outputs.doubles);
}

void* inputRow(const HostBlock& host, int channel)    // not const, as chains may write to the input
{
    const char* row = static_cast<const char*>(host.inputs.rows[channel]);
    return const_cast<char*>(row + bytesOf(host.inputs.first, host.inputs.doubles));
}

int rightOf(const HostBlock& host)    // returns the channel on the right; for a mono input, the first
{
    return host.inputs.channels > 1 ? 1 : 0;
}

void copyRow(void* to, const void* from, const HostBlock& host)
{
    std::memmove(to, from, bytesOf(host.frames, host.inputs.doubles));
}

void clear(CoreWave& samples, int firstChannel, long frames)
{
    frames = std::min(frames, samples.getdm());    // buffers can be too short until getrb reallocates them
    for (int channel = firstChannel; channel < samples.getch(); ++channel)
        std::fill_n(samples.getwv(static_cast<short>(channel)), frames, 0);
}

template <class Sample>
void hear(const HostBlock& host, CoreDlys& delay)
{
    for (const int channel : {0, 1}) {
        const auto* samples = static_cast<const Sample*>(inputRow(host, std::min(channel, rightOf(host))));
        for (long i = 0; i < host.frames; ++i)
            delay.prcss(channel, samples[i]);
    }
}

// Reads both channels before it writes them, as the host can use the same memory for several channels.
template <class Sample>
void delayInto(const HostBlock& host, CoreDlys& delay)
{
    const auto* left = static_cast<const Sample*>(inputRow(host, 0));
    const auto* right = static_cast<const Sample*>(inputRow(host, rightOf(host)));
    auto* leftOut = static_cast<Sample*>(outputRow(host, 0));
    auto* rightOut = static_cast<Sample*>(outputRow(host, 1));
    for (long i = 0; i < host.frames; ++i) {
        const Sample lateLeft = delay.prcss(0, left[i]), lateRight = delay.prcss(1, right[i]);
        leftOut[i] = host.outputs.replacing ? lateLeft : leftOut[i] + lateLeft;
        rightOut[i] = host.outputs.replacing ? lateRight : rightOut[i] + lateRight;
    }
}

}

CoreRtng::CoreRtng(CoreSptr<CorePool> pool, const Chains& chains, long longestBlock)
    : pool(pool), chains(chains), longestBlock(longestBlock), bypassDelay(std::move(pool), 2)
{
    delayBypass(0);
}

// Placing

void CoreRtng::map__(CorePrct& processor, Placement placement)
{
    const int layer = std::max(placement.layer, 0);
    if (layers.size() <= static_cast<size_t>(layer))
        layers.resize(layer + 1);
    CoreBflc* input = getbf(layer, placement.input);
    CoreBflc* output = getbf(layer + 1, placement.output);
    for (CoreBflc* buffer : {input, output})
        buffer->channels = std::max(buffer->channels, placement.channels);
    layers[layer].push_back({&processor, std::move(placement), input, output});
}

CoreRtng::CoreBflc* CoreRtng::findBuffer(int level, int index)
{
    const auto found = std::find_if(buffers.begin(), buffers.end(), [=](const CoreBflc& buffer) {
        return index >= 0 && buffer.level == level && buffer.index == index;
    });
    return found == buffers.end() ? nullptr : &*found;
}

CoreRtng::CoreBflc* CoreRtng::getbf(int level, int index)
{
    CoreBflc* buffer = findBuffer(level, index);
    return buffer ? buffer : &buffers.emplace_back(CoreBflc{.level = level, .index = index});
}

bool CoreRtng::sameAs(const CoreRtng& other) const
{
    return std::ranges::equal(layers, other.layers, [](const Layer& layer, const Layer& otherLayer) {
        return std::ranges::equal(layer, otherLayer, [](const CoreGdlc& a, const CoreGdlc& b) {
            return a.processor == b.processor && a.placement == b.placement;
        });
    });
}

void CoreRtng::fadeOut()
{
    constexpr int milliseconds = 200;    // limits the wait, as the fade never ends without blocks
    if (longestBlock == 0 || !plays() || bypassed)
        return;
    fade.out = true;
    fade.ended.WaitFor(milliseconds);
}

void CoreRtng::takeOver(CoreRtng& before)
{
    fade.position = before.fade.out ? 0 : before.fade.position;
    fade.waiting = before.fade.out ? std::max(delay.load(), 0L) : before.fade.waiting;
    muted = before.muted.load();
    bypassed = before.bypassed.load();
    if (bypassSamples == before.bypassSamples)
        std::swap(bypassDelay, before.bypassDelay);
}

// Connecting

void CoreRtng::optmz()
{
    outputEntry = nullptr;
    inputCopy = nullptr;
    for (CoreBflc& buffer : buffers) {
        buffer.memory = CoreBflc::own;
        buffer.readByFirstLayer = buffer.written = false;
    }
    int playing = 0;
    bool routed = false;
    for (size_t layer = 0; layer < layers.size(); ++layer) {
        connect(layer);
        for (const CoreGdlc& entry : layers[layer]) {
            playing += !entry.placement.ghost;
            routed = routed || !entry.routes.empty();
        }
    }
    needsOwnInput = playing > 1 || routed;
    if (longestBlock > 0)    // allocates memory here, not in the next block
        for (CoreBflc& buffer : buffers)
            if (buffer.memory == CoreBflc::own)
                provide(buffer);
    getdg();
}

void CoreRtng::connect(size_t number)
{
    Layer& layer = layers[number];
    if (number == 0)
        for (CoreGdlc& entry : layer) {
            entry.input->readByFirstLayer = true;
            if (entry.placement.channels <= 0) {
                entry.input->memory = CoreBflc::hostInput;
                entry.input->written = true;
            } else if (&entry == &layer.front()) {
                inputCopy = entry.input;
                inputCopy->written = true;
            }
        }
    connectRoutes(number);

    const bool last = number + 1 == layers.size();
    for (CoreGdlc& entry : layer) {
        if (last)
            entry.output->memory = CoreBflc::hostOutput;
        if (entry.placement.ghost)    // a ghost is silent: it writes no output
            continue;
        entry.replacing = !std::exchange(entry.output->written, true);
        if (last && !outputEntry)
            outputEntry = &entry;
    }

    // Buffer 0 of the next level can use the memory of the host's input, unless a chain of this layer, other
    // than the first, reads that memory.
    CoreBflc* next = findBuffer(static_cast<int>(number) + 1, 0);
    if (!last && next && !layer.empty() && !layer.front().placement.forceInternal &&
        std::none_of(layer.begin() + 1, layer.end(), readsHostMemory))
        next->memory = CoreBflc::hostInput;
}

void CoreRtng::connectRoutes(size_t number)
{
    const Layer& sources = layers[number == 0 ? 0 : number - 1];
    for (CoreGdlc& entry : layers[number]) {
        entry.routes.clear();
        for (const Route& route : entry.placement.routes)
            if (route.from >= 0 && static_cast<size_t>(route.from) < sources.size()) {
                const CoreGdlc& source = sources[route.from];
                entry.routes.push_back({route, number == 0 ? source.input : source.output});
            }
    }
}

bool CoreRtng::readsHostMemory(const CoreGdlc& entry)
{
    return entry.input->memory == CoreBflc::hostInput ||
           std::any_of(entry.routes.begin(), entry.routes.end(),
                       [](const RouteSource& route) { return route.buffer->memory == CoreBflc::hostInput; });
}

// Latency

long CoreRtng::getdg()
{
    std::lock_guard hold(measuring);
    long behind = 0;
    for (auto layer = layers.rbegin(); layer != layers.rend(); ++layer) {
        if (layer->empty())
            continue;
        const long own = layer->front().processor->getbl(Property::latency);
        for (CoreGdlc& entry : *layer) {    // only writes changed latencies, as blocks wait during a write
            if (std::exchange(entry.delays[0], behind + own) != behind + own)
                entry.processor->setbl(Property::leftSideDelay, behind + own);
            if (std::exchange(entry.delays[1], behind) != behind)
                entry.processor->setbl(Property::rightSideDelay, behind);
        }
        behind += own;
    }
    delay = behind;
    delayBypass(behind);
    return behind;
}

long CoreRtng::getdc() const
{
    long sum = 0;
    for (const auto& chain : chains)
        sum += chain->processor->getbl(Property::latency);
    return sum;
}

long CoreRtng::getdd(bool byLayers)
{
    if (delay > 0)
        return delay;
    return byLayers ? getdg() : delay = getdc();
}

void CoreRtng::delayBypass(long samples)
{
    if (samples == bypassSamples)
        return;
    CoreDlys fresh(pool, 2);
    fresh.setvl(samples);
    std::lock_guard hold(lock);
    std::swap(bypassDelay, fresh);
    bypassSamples = samples;
}

// A block

void CoreRtng::prcsg(const HostBlock& host, short hostChannels)
{
    if (!plays())
        return host.outputs.silence(host.frames);

    const std::lock_guard hold(lock);
    if (bypassed)
        return bypss(host);
    if (!outputEntry)
        host.outputs.silence(host.frames);

    (host.inputs.doubles ? hear<double> : hear<float>)(host, bypassDelay);
    const Pass pass = begin(host, hostChannels);
    for (const Layer& layer : layers)
        for (const CoreGdlc& entry : layer)
            run(entry, pass);
    // Without `replacing`, the outputs also contain other sound, which must not fade.
    if (!fade.isOver() && host.outputs.replacing)
        host.outputs.doubles ? fade.apply<double>(host) : fade.apply<float>(host);
}

template <class Sample>
void CoreRtng::Fade::apply(const HostBlock& host)
{
    auto* left = static_cast<Sample*>(outputRow(host, 0));
    auto* right = static_cast<Sample*>(outputRow(host, 1));
    for (long i = 0; i < host.frames; ++i) {
        const auto gain = static_cast<Sample>(position) / length;
        left[i] *= gain;
        if (right != left)    // some hosts use the same memory for both channels
            right[i] *= gain;
        if (waiting > 0)
            --waiting;
        else
            position = std::clamp(position + (out ? -1 : 1), 0L, length);
    }
    if (out && position == 0)
        ended.SetEvent();
}

CoreRtng::Pass CoreRtng::begin(const HostBlock& host, short hostChannels)
{
    longestBlock = std::max(longestBlock.load(), host.frames);
    Pass pass{.host = host, .channels = host.inputs.channels, .hostChannels = hostChannels};
    while (pass.inputCount < std::ssize(pass.inputs) && host.inputs.rows[pass.inputCount]) {
        pass.inputs[pass.inputCount] = inputRow(host, pass.inputCount);
        ++pass.inputCount;
    }
    pass.outputs = {outputRow(host, 0), outputRow(host, 1)};
    if (needsOwnInput && sharesRows(pass))
        std::copy_n(copyInput(pass, ownInput).rows, pass.inputCount, pass.inputs.begin());

    constexpr int writtenByChains = 2;    // channels that chains overwrite in each buffer
    for (CoreBflc& buffer : buffers)      // clears the other channels, as routes may add to them
        if (buffer.samples)
            clear(*buffer.samples, buffer.written ? writtenByChains : 0, host.frames);
    if (inputCopy)
        copyInput(pass, *inputCopy);
    return pass;
}

// Returns whether the host uses the same memory for several channels, or for input and output.
bool CoreRtng::sharesRows(const Pass& pass)
{
    std::array<void*, 6> rows;
    const auto inputsEnd = std::copy_n(pass.inputs.begin(), pass.inputCount, rows.begin());
    const auto end = std::ranges::copy(pass.outputs, inputsEnd).out;
    for (auto row = rows.begin(); row != end; ++row)
        if (std::find(row + 1, end, *row) != end)
            return true;
    return false;
}

CoreRtng::Rows CoreRtng::copyInput(const Pass& pass, CoreBflc& buffer)
{
    const Rows copy = getrb(buffer, pass);
    for (int i = 0; i < pass.inputCount; ++i)
        copyRow(copy.rows[i], pass.inputs[i], pass.host);
    return copy;
}

int CoreRtng::Pass::channelsOf(const CoreBflc& buffer) const
{
    return buffer.readByFirstLayer && hostChannels > 0 ? hostChannels : channels;
}

void CoreRtng::run(const CoreGdlc& entry, const Pass& pass)
{
    const HostBlock& host = pass.host;
    if (entry.placement.ghost)
        return entry.processor->setbl(Property::skipFrames, host.frames);

    const Rows input = getrb(*entry.input, pass), output = getrb(*entry.output, pass);
    for (const auto& [route, buffer] : entry.routes)
        apply(*route.function, getrb(*buffer, pass), input, pass.channelsOf(*buffer), pass,
              &route.parameters);

    const bool replacing = &entry == outputEntry ? host.outputs.replacing : entry.replacing;
    if (entry.placement.trueDummy)
        return apply(replacing ? copies : adds, input, output, 2, pass);

    HostBlock block = host;
    const int rows = std::min<int>(input.count, std::ssize(block.inputs.rows));
    block.inputs = {.channels = std::min(pass.channelsOf(*entry.input), rows),
                    .doubles = host.inputs.doubles};
    std::copy_n(input.rows, rows, block.inputs.rows.begin());
    block.outputs = {
        .rows = {output.rows[0], output.rows[1]}, .doubles = host.outputs.doubles, .replacing = replacing};
    entry.processor->prcss(block);
}

void CoreRtng::apply(const CoreCfun& function, Rows from, Rows to, int channels, const Pass& pass,
                     const CoreCfun::Parameters* parameters)
{
    function.xtfun({.source = from.rows,
                    .destination = to.rows,
                    .frames = static_cast<int>(pass.host.frames),
                    .doublePrecision = pass.host.inputs.doubles,
                    .channels = channels,
                    .parameters = parameters,
                    .sourceCount = from.count,
                    .destinationCount = to.count});
}

CoreRtng::Rows CoreRtng::getrb(CoreBflc& buffer, const Pass& pass)
{
    switch (buffer.memory) {
    case CoreBflc::hostInput:
        return {pass.inputs.data(), pass.inputCount};
    case CoreBflc::hostOutput:
        return {pass.outputs.data(), static_cast<int>(pass.outputs.size())};
    default:
        provide(buffer);
        return {buffer.samples->getwg(), buffer.samples->getch()};
    }
}

void CoreRtng::provide(CoreBflc& buffer)
{
    if (!buffer.samples || buffer.samples->getdm() < longestBlock)
        buffer.samples.emplace(pool, longestBlock, static_cast<short>(buffer.channels));
}

void CoreRtng::bypss(const HostBlock& host)
{
    (host.inputs.doubles ? delayInto<double> : delayInto<float>)(host, bypassDelay);
}

void CoreRtng::prcss(const HostBlock& host)
{
    if (muted)
        return host.outputs.silence(host.frames);
    const std::lock_guard hold(lock);
    if (bypassed)
        return bypss(host);

    for (const auto& chain : chains) {
        chain->processor->prcss(host);
        for (int i = 0; i <= rightOf(host) && chain != chains.back(); ++i)
            copyRow(inputRow(host, i), outputRow(host, i), host);
    }
}
