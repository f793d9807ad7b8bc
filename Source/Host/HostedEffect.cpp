#include "HostedEffect.h"

#include <algorithm>
#include <stdexcept>
#include <type_traits>

thread_local HostedEffect* HostedEffect::opening = nullptr;

HostedEffect::HostedEffect(const PluginBundle& bundle, int rate, int blockSize, std::string name)
    : name(std::move(name)), rate(rate), blockSize(blockSize)
{
    opening = this;
    plugin = bundle.create(answer);
    opening = nullptr;
    if (!plugin || plugin->magic != AEffect::magicNumber)
        throw std::runtime_error("the plug-in makes no effect");
    plugin->user = this;

    call(EffectCall::open);
    if (rate > 0)
        setRate(rate);
    setBlockSize(blockSize);
}

HostedEffect::~HostedEffect()
{
    call(EffectCall::close);
}

intptr_t HostedEffect::answer(AEffect* effect, int32_t what, int32_t index, intptr_t, void* pointer,
                              float number)
{
    HostedEffect* host = effect && effect->user ? static_cast<HostedEffect*>(effect->user) : opening;
    switch (what) {
    case HostCall::version:
        return 2400;
    case HostCall::automate:
    case HostCall::beginEdit:
    case HostCall::endEdit:
        if (host) {
            std::lock_guard hold(host->telling);
            host->told.push_back({what, index, number});
        }
        return 0;
    case HostCall::productName:
        if (host)
            host->name.copy(static_cast<char*>(pointer), TextRoom::product - 1);
        return host != nullptr;
    case HostCall::sampleRate:
        if (!host)
            return 0;
        ++host->rateQuestions;
        return host->rate;
    case HostCall::blockSize:
        return host ? host->blockSize.load() : 0;
    case HostCall::processLevel:
        return host ? host->processLevel : 0;
    case HostCall::timeInfo:
        if (!host)
            return 0;
        host->time.tempo = host->tempo;
        host->time.samplePosition = host->position;
        return reinterpret_cast<intptr_t>(&host->time);
    }
    return 0;
}

intptr_t HostedEffect::call(int what, int index, intptr_t value, void* pointer, float number)
{
    return plugin->dispatcher(plugin, what, index, value, pointer, number);
}

std::string HostedEffect::text(int what, int index)
{
    char text[256] = "";
    call(what, index, 0, text);
    return text;
}

int HostedEffect::programCalled(const std::string& name)
{
    for (int i = 0; i < plugin->programs; ++i)
        if (text(EffectCall::programNameIndexed, i).find(name) != std::string::npos)
            return i;
    return -1;
}

std::vector<HostedEffect::Told> HostedEffect::takeTold()
{
    std::lock_guard hold(telling);
    return std::exchange(told, {});
}

void HostedEffect::setRate(int newRate)
{
    rate = newRate;
    call(EffectCall::setSampleRate, 0, 0, nullptr, static_cast<float>(rate));
}

void HostedEffect::setBlockSize(int frames)
{
    blockSize = frames;
    call(EffectCall::setBlockSize, 0, frames);
}

void HostedEffect::send(std::initializer_list<uint8_t> midiMessage, int frame)
{
    HostEvent event{.deltaFrames = frame};
    std::ranges::copy(midiMessage, event.data);
    HostEvents events{.count = 1, .events = {&event}};
    call(EffectCall::events, 0, 0, &events);
}

void HostedEffect::play(std::vector<std::vector<float>>& sound)
{
    playBlocks(sound);
}

void HostedEffect::play(std::vector<std::vector<double>>& sound)
{
    playBlocks(sound);
}

template <class Sample>
void HostedEffect::playBlocks(std::vector<std::vector<Sample>>& sound)
{
    const int frames = static_cast<int>(sound[0].size());
    std::vector<Sample> silence(blockSize);
    for (int begin = 0; begin < frames; begin += blockSize) {
        std::vector<Sample*> rows;
        for (auto& channel : sound)
            rows.push_back(channel.data() + begin);
        while (static_cast<int>(rows.size()) < std::max(plugin->inputs, plugin->outputs))
            rows.push_back(silence.data());

        const int count = std::min(blockSize.load(), frames - begin);
        if constexpr (std::is_same_v<Sample, float>)
            plugin->processReplacing(plugin, rows.data(), rows.data(), count);
        else
            plugin->processDoubleReplacing(plugin, rows.data(), rows.data(), count);
    }
}

std::string HostedEffect::state()
{
    void* data = nullptr;
    const auto size = call(EffectCall::getChunk, 0, 0, &data);
    return size > 0 ? std::string(static_cast<const char*>(data), size) : std::string();
}

void HostedEffect::restore(std::string state)
{
    call(EffectCall::setChunk, 0, static_cast<intptr_t>(state.size()), state.data());
}
