/*
 * Wraps DuvraInstance in plain C functions: dvrabridge_initi hands the caller an owning pointer,
 * and dvrabridge_freei takes it back to delete the instance.
 */
#include "dvrabridge.h"

#include "DuvraInstance.h"

#include <cstring>

int dvrabridge_test()
{
    return 420;
}

void dvrabridge_initi(DuvraInstance** out, int resamplerKind, bool shareOneProcessor, int channels,
                      int blockSize, const char* modelJson, double hostRate, double modelRate,
                      int modelJsonLength)
{
    // A null text or a length of 0 or less becomes an empty model. The view below doesn't copy the
    // text, which must therefore last at least until the constructor returns.
    const std::size_t length = modelJson && modelJsonLength > 0 ? strnlen(modelJson, modelJsonLength) : 0;
    const std::string_view model(modelJson, length);
    try {
        *out = std::make_unique<DuvraInstance>(resamplerKind, shareOneProcessor, channels, blockSize, model,
                                               hostRate, modelRate)
                   .release();
    } catch (const std::exception&) {
        // The caller sees from the unchanged `*out` that the creation has failed.
    }
}

void dvrabridge_prcss(DuvraInstance* instance, double** audio, int frames)
{
    if (instance && frames > 0)
        instance->process(audio, frames);
}

int dvrabridge_getla(DuvraInstance* instance, int* latency)
{
    return *latency = instance ? instance->getLatencySamples() : -1;
}

void dvrabridge_freei(DuvraInstance* instance)
{
    // The temporary takes ownership and deletes the instance at the end of this statement. Null
    // does nothing.
    std::unique_ptr<DuvraInstance>{instance};
}
