/*
 * Offers the bridge as plain functions around object pointers. The functions that make objects go
 * through `create`, which reports failure as false, and those for convolutions first pass their
 * sizes through `checked`. The other functions forward to the object, which must exist until the
 * matching function destroys it.
 */
#include "Cudabridge.h"

#include "CoreAf32.h"
#include "CoreFc32.h"
#include "CoreOp32.h"

#include <climits>
#include <cstdio>

extern "C" {
// Without extern, a const at this level would be visible only inside this file.
extern const char bVversion[64] = "VoCuBr03 1.1";
extern const char bVsubversion[64] = ".034";
extern const int iVversion = 0;
}

// Returns the sizes if they are possible. Otherwise returns zeros, with which no valid object can be made.
static BRIDGEEXTENSION checked(const BRIDGEEXTENSION& sizes, long bins)
{
    // The calculation is done in long, so that the products can't overflow before they are
    // compared.
    const long size = sizes.iFftsize, partitions = sizes.iPartitions;
    // The size is tested first, which keeps the divisor above zero. The limit on partitions leaves
    // room for one more spectrum within INT_MAX bytes: 513 bins take 4104 bytes, so at most 523264
    // partitions pass. The response must fill all partitions but the last: 4 partitions of 512
    // need an iIrlength of at least 1536.
    const bool possible = size > 0 && size <= INT_MAX / 16 && sizes.iBins == bins && sizes.iBlocksize > 0 &&
                          sizes.iBlocksize <= size && sizes.iPartsize > 0 && sizes.iPartsize <= size &&
                          partitions > 0 && partitions <= INT_MAX / (bins * long(sizeof(float2))) - 1 &&
                          sizes.iIrlength >= (partitions - 1) * sizes.iPartsize;
    return possible ? sizes : BRIDGEEXTENSION{};
}

template <class Object, class... Arguments>
static bool create(Object** object, const Arguments&... arguments)
{
    // If the constructor throws, the caller's pointer stays as it was. An object that was made but
    // isn't valid is still stored, and the caller has to destroy it.
    try {
        *object = std::make_unique<Object>(arguments...).release();
        return (*object)->isvld();
    } catch (...) {
        return false;
    }
}

template <class Object>
static void destroy(Object* object)
{
    const std::unique_ptr<Object> last(object);
}

int cudabridge_devcs()
{
    // This needs no initial value, since devcs writes zero even on failure.
    int count;
    devcs(&count);
    return count;
}

int cudabridge_init_(int device)
{
    return init_(device);
}
bool cudabridge_cudav(int device, char** text)
{
    return cudav(device, text);
}
int cudabridge_check()
{
    return iVversion;
}
void cudabridge_versn(char** text)
{
    // The caller provides at least 256 bytes. The text is "VoCuBr03 1.1.034".
    std::snprintf(*text, 256, "%s%s", bVversion, bVsubversion);
}
// This is page-locked host memory, to be freed with cudabridge_free_.
bool cudabridge_mallc(void** pointer, int bytes)
{
    return hmllc(pointer, bytes);
}
void cudabridge_free_(void* pointer)
{
    hfree(pointer);
}

bool cudabridge_plan_(int n, void* in, void* out, int direction, int batch, CoreFc32** plan)
{
    return create(plan, n, in, out, direction, batch);
}

void cudabridge_despl(CoreFc32* plan)
{
    destroy(plan);
}
// The plan keeps only the addresses of its host buffers, so they must still exist here.
void cudabridge_exect(CoreFc32* plan)
{
    plan->excte();
}

// The spectrum of a real row has iFftsize / 2 + 1 bins, 513 for 1024 points.
bool cudabridge_op32p(BRIDGEEXTENSION* sizes, CoreOp32** object)
{
    return create(object, checked(*sizes, sizes->iFftsize / 2 + 1));
}

void cudabridge_op32d(CoreOp32* object)
{
    destroy(object);
}
void cudabridge_op32c(CoreOp32* object)
{
    object->clean();
}
bool cudabridge_opchp(CoreOp32* object, void** groupSum, short mode, long count)
{
    return object->planc(groupSum, mode, count);
}
void cudabridge_opchd(CoreOp32* object)
{
    object->delpc();
}

// One channel number selects both the response and the accumulators, and the pair is 0.
void cudabridge_cnm15(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short channel, bool* load)
{
    object->excto({in, out, response, ring, position, channel, channel, load, 0});
}

void cudabridge_cnm16(CoreOp32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short pair)
{
    object->exctc({in, out, response, ring, position, responseSet, accumulatorSet, load, pair});
}

// Here iBins must equal iFftsize, unlike in cudabridge_op32p.
bool cudabridge_af32p(BRIDGEEXTENSION* sizes, CoreAf32** object)
{
    return create(object, checked(*sizes, sizes->iFftsize));
}

void cudabridge_af32d(CoreAf32* object)
{
    destroy(object);
}
void cudabridge_af32c(CoreAf32* object)
{
    object->clean();
}
bool cudabridge_afchp(CoreAf32* object, void** groupSum, short mode, long count)
{
    return object->planc(groupSum, mode, count);
}
void cudabridge_afchd(CoreAf32* object)
{
    object->delpc();
}

void cudabridge_cnm17(CoreAf32* object, double* in, double* out, double* response, double* ring,
                      long position, short responseSet, short accumulatorSet, bool* load, short pair)
{
    object->exctc({in, out, response, ring, position, responseSet, accumulatorSet, load, pair});
}
