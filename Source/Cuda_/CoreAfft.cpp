#include "CoreAfft.h"

#include "Complex.h"

#include <bit>
#include <climits>
#include <cmath>
#include <memory>

// `Sign` is the sign of the exponent: -1 in forward transforms, 1 in inverse ones.

static constexpr int genericSize = 256;    // longest vector that the kernel c2cr2 can transform
static constexpr int combiningThreads = 64;

__device__ inline float2 unit(float turns)    // exp(2 pi i turns)
{
    float2 point;
    sincosf(6.283185307f * turns, &point.y, &point.x);
    return point;
}

__device__ inline int blockNumber()
{
    return blockIdx.x + blockIdx.y * gridDim.x;
}

// A recursive FFT of up to 16 points, all in registers.
template <int Sign, int Radix>
__device__ __forceinline__ void transform(float2 (&point)[Radix])
{
    if constexpr (Radix > 1) {
        constexpr float cosines[] = {1, 0.923879533f,  0.707106781f,  0.382683432f,
                                     0, -0.382683432f, -0.707106781f, -0.923879533f};
        constexpr float sines[] = {0, 0.382683432f, 0.707106781f, 0.923879533f,
                                   1, 0.923879533f, 0.707106781f, 0.382683432f};
        float2 even[Radix / 2], odd[Radix / 2];
        for (int i = 0; i < Radix / 2; ++i) {
            even[i] = point[2 * i];
            odd[i] = point[2 * i + 1];
        }
        transform<Sign>(even);
        transform<Sign>(odd);
        for (int i = 0; i < Radix / 2; ++i) {
            const int sixteenths = i * (16 / Radix);
            const float2 turned = odd[i] * float2{cosines[sixteenths], Sign * sines[sixteenths]};
            point[i] = even[i] + turned;
            point[i + Radix / 2] = even[i] - turned;
        }
    }
}

// Rotates point i by i * `turns` full turns.
template <int Radix>
__device__ __forceinline__ void twist(float2 (&point)[Radix], float turns)
{
    const float2 step = unit(turns);
    float2 turn = step;
    for (int i = 1; i < Radix; ++i) {
        point[i] = point[i] * turn;
        turn = turn * step;
    }
}

// Transforms vectors of up to genericSize points, one vector in each block of threads. Each pass merges pairs
// of transforms into transforms of twice the length.
template <int Sign>
static __global__ void c2cr2(const float2* cInput, float2* cOutput, int N, int vectors)
{
    if (blockNumber() >= vectors)
        return;
    const float2* const in = cInput + long(blockNumber()) * N;
    float2* const out = cOutput + long(blockNumber()) * N;
    const int half = N / 2;

    __shared__ float2 point[genericSize];
    Threads<float2[2], genericSize / 2> threads;
    threads.each([&](int t, float2(&)[2]) {
        if (t < half) {
            point[t] = in[t];
            point[t + half] = in[t + half];
        }
    });
    for (int span = half; span > 0; span /= 2) {
        threads.each([&](int t, float2(&pair)[2]) {
            if (t < half) {
                const int base = t - t % span;
                pair[0] = point[t + base];
                pair[1] = point[t + base + span] * unit(float(Sign * base) / N);
            }
        });
        threads.each([&](int t, float2(&pair)[2]) {
            if (t < half) {
                point[t] = pair[0] + pair[1];
                point[t + half] = pair[0] - pair[1];
            }
        });
    }
    threads.each([&](int t, float2(&)[2]) {
        if (t < half) {
            out[t] = point[t];
            out[t + half] = point[t + half];
        }
    });
}

// Transforms a row in several passes. Its points stay in the registers of the threads: thread t holds points
// t, t + Count, t + 2 Count ... Each pass merges transforms of Span points into transforms of Span * radix
// points. Between two passes, the threads exchange their points through shared memory.
template <int Sign, int Count, int Points, int Span = 1>
__device__ void passes(Threads<float2[Points], Count>& threads, float2* shared)
{
    constexpr int size = Count * Points;
    constexpr int radix = size / Span < Points ? size / Span : Points;
    constexpr int groups = Points / radix;

    threads.each([=](int t, float2(&point)[Points]) {
        for (int group = 0; group < groups; ++group) {
            float2 few[radix];
            for (int i = 0; i < radix; ++i)
                few[i] = point[group + i * groups];
            if constexpr (Span > 1)
                twist(few, float(Sign * ((t + group * Count) % Span)) / (Span * radix));
            transform<Sign>(few);
            for (int i = 0; i < radix; ++i)
                point[group + i * groups] = few[i];
        }
    });

    if constexpr (Span * radix < size) {
        const auto padded = [](unsigned place) { return place + place / Points; };    // avoids bank conflicts
        threads.each([&](unsigned t, float2(&point)[Points]) {
            for (unsigned i = 0; i < Points; ++i) {
                const unsigned butterfly = t + i % groups * Count;
                const unsigned start = butterfly / Span * Span * radix + butterfly % Span;
                shared[padded(start + i / groups * Span)] = point[i];
            }
        });
        threads.each([&](unsigned t, float2(&point)[Points]) {
            for (unsigned i = 0; i < Points; ++i)
                point[i] = shared[padded(t + i * Count)];
        });
        passes<Sign, Count, Points, Span * radix>(threads, shared);
    }
}

// Transforms rows of Count * Points points, one row in each block of threads.
template <int Sign, int Count, int Points>
static __global__ void transformRows(const float2* in, float2* out, int rows)
{
    if (blockNumber() >= rows)
        return;
    const long start = long(blockNumber()) * Count * Points;

    __shared__ float2 shared[Count * (Points + 1)];
    Threads<float2[Points], Count> threads;
    threads.each([&](int t, float2(&point)[Points]) {
        for (int i = 0; i < Points; ++i)
            point[i] = in[start + t + i * Count];
    });
    passes<Sign, Count, Points>(threads, shared);
    threads.each([&](int t, float2(&point)[Points]) {
        for (int i = 0; i < Points; ++i)
            out[start + t + i * Count] = point[i];
    });
}

// In a forward transform, splits vectors into Radix rows that can be transformed separately. In an inverse
// transform, merges such rows.
template <int Sign, int Radix>
static __global__ void combineRows(const float2* in, float2* out, int row, int blocks)
{
    if (blockNumber() >= blocks)
        return;
    const int blocksPerVector = row / combiningThreads;
    const long vector = blockNumber() / blocksPerVector * long(row) * Radix;
    const int firstColumn = blockNumber() % blocksPerVector * combiningThreads;

    Threads<float2[Radix], combiningThreads> threads;
    threads.each([&](int t, float2(&point)[Radix]) {
        const int column = firstColumn + t;
        const float turns = float(Sign * column) / (float(row) * Radix);
        for (int i = 0; i < Radix; ++i)
            point[i] = in[vector + column + long(i) * row];
        if (Sign > 0)
            twist(point, turns);
        transform<Sign>(point);
        if (Sign < 0)
            twist(point, turns);
        for (int i = 0; i < Radix; ++i)
            out[vector + column + long(i) * row] = point[i];
    });
}

// Transforms each vector as Radix rows. The function transformAllRows(from) must transform all rows at `from`
// into `out`.
template <int Sign, int Radix, class Rows>
static bool inRows(float2* in, float2* out, const AfftPlan& plan, cudaStream_t stream, Rows transformAllRows)
{
    const auto combine = [&](float2* from) {
        const int row = plan.size / Radix, blocks = plan.batch * (row / combiningThreads);
        return launch(combineRows<Sign, Radix>, grid2D(blocks), combiningThreads, stream, from, out, row,
                      blocks);
    };
    if constexpr (Sign < 0)
        return combine(in) && transformAllRows(out);
    else
        return transformAllRows(in) && combine(out);
}

template <int Sign, int Radix, int Count, int Points>
static bool staged(float2* in, float2* out, const AfftPlan& plan, cudaStream_t stream)
{
    const auto rows = [&](float2* from) {
        const int count = plan.batch * Radix;
        return launch(transformRows<Sign, Count, Points>, grid2D(count), Count, stream, from, out, count);
    };
    if constexpr (Radix == 1)
        return rows(in);
    else
        return inRows<Sign, Radix>(in, out, plan, stream, rows);
}

static AfftPlan planned(int size, int batch);

// Transforms vectors longer than genericSize as two rows, by the plan for half their size.
template <int Sign>
static bool generic(float2* in, float2* out, const AfftPlan& plan, cudaStream_t stream)
{
    if (plan.size <= genericSize)
        return launch(c2cr2<Sign>, grid2D(plan.batch), genericSize / 2, stream, in, out, plan.size,
                      plan.batch);

    return inRows<Sign, 2>(in, out, plan, stream, [&](float2* from) {
        return aexec(planned(plan.size / 2, plan.batch * 2), from, out, Sign, stream);
    });
}

// The numbered functions transform vectors as 1 to 16 rows of 16 * 16, 64 * 8 or 64 * 16 points.
constexpr AfftFunction acfnv = generic<-1>, acinv = generic<1>;
constexpr AfftFunction acf00 = staged<-1, 1, 16, 16>, aci00 = staged<1, 1, 16, 16>;
constexpr AfftFunction acf01 = staged<-1, 1, 64, 8>, aci01 = staged<1, 1, 64, 8>;
constexpr AfftFunction acf02 = staged<-1, 1, 64, 16>, aci02 = staged<1, 1, 64, 16>;
constexpr AfftFunction acf03 = staged<-1, 4, 64, 8>, aci03 = staged<1, 4, 64, 8>;
constexpr AfftFunction acf04 = staged<-1, 8, 64, 8>, aci04 = staged<1, 8, 64, 8>;
constexpr AfftFunction acf05 = staged<-1, 16, 64, 8>, aci05 = staged<1, 16, 64, 8>;
constexpr AfftFunction acf06 = staged<-1, 16, 64, 16>, aci06 = staged<1, 16, 64, 16>;

static AfftPlan planned(int size, int batch)
{
    static constexpr struct {
        int size;
        AfftFunction forward, inverse;
    } known[] = {{512, acf01, aci01},  {1024, acf02, aci02}, {2048, acf03, aci03},
                 {4096, acf04, aci04}, {8192, acf05, aci05}, {16384, acf06, aci06}};

    for (const auto& row : known)
        if (row.size == size)
            return {size, batch, row.forward, row.inverse};
    return {size, batch, acfnv, acinv};
}

bool acpln(AfftPlan** plan, int n, int batch)
{
    const bool possible = n > 1 && std::has_single_bit(unsigned(n)) && batch > 0 && long(n) * batch < INT_MAX;
    *plan = possible ? std::make_unique<AfftPlan>(planned(n, batch)).release() : nullptr;
    return possible;
}

void acudp(AfftPlan* plan)
{
    const std::unique_ptr<AfftPlan> last(plan);
}

bool aexec(const AfftPlan& plan, float2* in, float2* out, int direction, cudaStream_t stream)
{
    return (direction > 0 ? plan.inverse : plan.forward)(in, out, plan, stream);
}

dim3 grid2D(int blocks)
{
    const unsigned longest = 65535;
    unsigned rows = 1;
    while ((blocks + rows - 1) / rows > longest)
        rows *= 2;
    return {(blocks + rows - 1) / rows, rows};
}
