#include "CoreBesh.h"

#include "Limiter.h"

#include <memory>

namespace {

template <class Effect>
using Cell = std::unique_ptr<Effect>;

template <class Effect>
Effect& effectIn(void* handle)
{
    return **static_cast<Cell<Effect>*>(handle);
}

template <class Effect>
void* handleOf(std::unique_ptr<Effect> effect)
{
    return std::make_unique<Cell<Effect>>(std::move(effect)).release();
}

template <class Effect>
void destroy(void* handle)
{
    std::unique_ptr<Cell<Effect>>(static_cast<Cell<Effect>*>(handle));
}

void prepare(AudioProcessor& effect, int channels, int blockSize, int sampleRate, int oversample)
{
    effect.setNumChans(channels);
    effect.setBlockSize(blockSize);
    effect.setSampleRate(sampleRate);
    effect.setOversample(oversample);
}

}

int extrbridge_test()
{
    return 1;
}

void extrbridge_hlmti(void** handle, int channels, int blockSize, int sampleRate, int oversample,
                      bool autoRelease)
{
    auto limiter = std::make_unique<Limiter>();
    prepare(*limiter, channels, blockSize, sampleRate, oversample);
    limiter->setAutoRelease(autoRelease);
    *handle = handleOf(std::move(limiter));
}

void extrbridge_hlmtr(void* handle, double inputGain, double outputGain, double gain, double dryWet,
                      double attack, double release, double tempo)
{
    Limiter& limiter = effectIn<Limiter>(handle);
    limiter.setInputGain(inputGain);
    limiter.setOutputGain(outputGain);
    limiter.setGain(gain);
    limiter.setDryWet(dryWet);
    limiter.setAttackTime(attack);
    limiter.setReleaseTime(release);
    limiter.setTempo(tempo);
}

void extrbridge_hlmtg(void* handle, double* gainReduction)
{
    *gainReduction = effectIn<Limiter>(handle).getGainReductionDb();
}

void extrbridge_hlmtp(void* handle, double** channels, int frames)
{
    effectIn<Limiter>(handle).process(channels, frames);
}

void extrbridge_hlmtf(void* handle)
{
    destroy<Limiter>(handle);
}

void extrbridge_hovri(void** handle, int channels, int blockSize, int sampleRate, int oversample,
                      OversampledCallback callback, void* user)
{
    auto oversampler = std::make_unique<CoreOvrs>(callback, user);
    prepare(*oversampler, channels, blockSize, sampleRate, oversample);
    *handle = handleOf(std::move(oversampler));
}

void extrbridge_hovrp(void* handle, double** channels, int frames)
{
    effectIn<CoreOvrs>(handle).process(channels, frames);
}

void extrbridge_hovrf(void* handle)
{
    destroy<CoreOvrs>(handle);
}
