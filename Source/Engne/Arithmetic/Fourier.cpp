// A Stockham FFT on vectors of W lanes, in passes of radix 2, 4 or 8. Each lane transforms every Wth value.
// At the end, `join` multiplies each lane by twiddle factors, and combines the lanes.
#include "Fourier.h"
#include "Lanes.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <complex>
#include <cstddef>
#include <map>
#include <mutex>
#include <numbers>
#include <thread>
#include <vector>

namespace {

// The complex roots of unity that a transform needs. An eighth of the circle is stored; the rest follows by
// symmetry.
class Circle {
public:
    explicit Circle(int atLeast) : steps(std::max(atLeast, 8)), eighth(steps / 8 + 1)
    {
        // Uses long doubles, as angles rounded to double would make the sines less exact.
        for (int step = 0; step < std::ssize(eighth); ++step)
            eighth[step] = std::polar(1.0L, -2 * std::numbers::pi_v<long double> * step / steps);
    }

    // Returns exp(-2πi part / whole). `whole` must be a power of two, up to `steps`.
    std::complex<double> root(long part, int whole) const
    {
        const long quarter = steps / 4, step = part * (steps / whole);
        const long left = step % quarter;
        const auto mirrored = [](std::complex<double> z) { return std::complex(-z.imag(), -z.real()); };
        const std::complex<double> z = left <= quarter / 2 ? eighth[left] : mirrored(eighth[quarter - left]);
        switch (step / quarter % 4) {
        case 0:
            return z;
        case 1:
            return {z.imag(), -z.real()};
        case 2:
            return -z;
        default:
            return {-z.imag(), z.real()};
        }
    }

private:
    const int steps;
    std::vector<std::complex<double>> eighth;
};

struct Pass {
    int parts, groups, stride;
    std::vector<std::complex<double>> turns;    // twiddle factors: parts - 1 for each group
};

// The buffers between the passes of a transform.
template <int W>
struct Work {
    explicit Work(int points) : from(points / W), to(points / W) {}

    std::vector<Complex<W>> from, to;
};

// Large transforms of one size share a few buffers, so that these stay in the CPU's caches. There are enough
// buffers for the transforms that usually run at the same time.
template <int W>
class SharedWork {
public:
    explicit SharedWork(int points) : points(points) {}

    void add()    // makes buffers for one more transform, up to a limit
    {
        std::lock_guard lock(mutex);
        if (made.size() < places.size() && made.size() < 2 * std::thread::hardware_concurrency() + 1)
            places[made.size()] = made.emplace_back(std::make_unique<Work<W>>(points)).get();
    }

    // Reserves free buffers for one transform until this object is destroyed.
    class Turn {
    public:
        explicit Turn(SharedWork& shared)
        {
            for (size_t i = 0; !work; i = (i + 1) % shared.places.size()) {
                place = &shared.places[i];
                work = place->exchange(nullptr, std::memory_order_acquire);
            }
        }
        ~Turn() { place->store(work, std::memory_order_release); }
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

        Work<W>& operator*() const { return *work; }

    private:
        std::atomic<Work<W>*>* place = nullptr;
        Work<W>* work = nullptr;
    };

private:
    const int points;
    std::mutex mutex;
    std::vector<std::unique_ptr<Work<W>>> made;
    std::array<std::atomic<Work<W>*>, 64> places{};
};

// The tables that all transforms of one size share.
template <int W>
struct Tables {
    explicit Tables(int points) : work(points)
    {
        const Circle circle(2 * points);
        const int rows = points / W;
        for (int left = rows, stride = 1; left > 1;) {
            const int parts = left % 8 == 0 && left != 16 && W == 8 ? 8 : left % 4 == 0 ? 4 : 2;
            Pass pass{parts, left / parts, stride, {}};
            for (int group = 0; group < pass.groups; ++group)
                for (int part = 1; part < parts; ++part)
                    pass.turns.push_back(circle.root(long{group} * part, left));
            passes.push_back(std::move(pass));
            left /= parts;
            stride *= parts;
        }
        for (int row = 0; row < rows; ++row)
            joining.push_back(roots([&](int lane) { return circle.root(long{row} * lane, points); }));
        for (int bin = 1; bin <= points / 2; bin += W)
            folding.push_back(
                roots([&](int lane) { return circle.root(long{bin} + lane + points / 2, 2 * points); }));
    }

    static std::shared_ptr<Tables> of(int points)
    {
        static std::mutex mutex;
        static std::map<int, std::weak_ptr<Tables>> all;
        std::lock_guard lock(mutex);
        auto tables = all[points].lock();
        if (!tables)
            all[points] = tables = std::make_shared<Tables>(points);
        return tables;
    }

    std::vector<Pass> passes;
    std::vector<Complex<W>> joining;    // twiddle factors of `join`, for each row
    std::vector<Complex<W>> folding;    // twiddle factors of `fold`, from bin 1 on
    SharedWork<W> work;

private:
    template <typename RootOf>
    static Complex<W> roots(RootOf rootOf)
    {
        double re[W], im[W];
        for (int lane = 0; lane < W; ++lane) {
            const std::complex<double> turn = rootOf(valueOf<W>(lane));
            re[lane] = turn.real();
            im[lane] = turn.imag();
        }
        return {load<W>(re), load<W>(im)};
    }
};

template <int W>
[[gnu::always_inline]] inline void transformParts(Complex<W> (&)[1])
{
}

template <int W>
[[gnu::always_inline]] inline void transformParts(Complex<W> (&part)[2])
{
    const auto sum = part[0] + part[1];
    part[1] = part[0] - part[1];
    part[0] = sum;
}

template <int W>
[[gnu::always_inline]] inline void transformParts(Complex<W> (&part)[4])
{
    Complex<W> even[]{part[0], part[2]}, odd[]{part[1], part[3]};
    transformParts(even);
    transformParts(odd);
    odd[1] = odd[1].quarterTurn();
    for (int i = 0; i < 2; ++i) {
        part[i] = even[i] + odd[i];
        part[i + 2] = even[i] - odd[i];
    }
}

template <int W>
[[gnu::always_inline]] inline void transformParts(Complex<W> (&part)[8])
{
    Complex<W> even[]{part[0], part[2], part[4], part[6]}, odd[]{part[1], part[3], part[5], part[7]};
    transformParts(even);
    transformParts(odd);
    odd[1] = (odd[1] + odd[1].quarterTurn()) * (std::numbers::sqrt2 / 2);
    odd[2] = odd[2].quarterTurn();
    odd[3] = (odd[3].quarterTurn() - odd[3]) * (std::numbers::sqrt2 / 2);
    for (int i = 0; i < 4; ++i) {
        part[i] = even[i] + odd[i];
        part[i + 4] = even[i] - odd[i];
    }
}

// Reads the caller's values as rows of W lanes. If `exchanged` is true, swaps real and imaginary parts: an
// inverse FFT is a forward FFT with these parts swapped before and after it.
template <int W, bool exchanged>
struct Rows {
    const double* values;

    Complex<W> operator[](ptrdiff_t row) const
    {
        const auto lanes = gather<W>(values + 2 * W * row);
        return exchanged ? lanes.swapped() : lanes;
    }
};

template <int parts, int W, typename Source>
void runOf(const Pass& pass, Source from, Complex<W>* __restrict to)
{
    const std::complex<double>* turn = pass.turns.data();
    for (int group = 0; group < pass.groups; ++group, turn += parts - 1)
        for (int i = 0; i < pass.stride; ++i) {
            Complex<W> part[parts];
            for (int p = 0; p < parts; ++p)
                part[p] = from[i + pass.stride * (group + ptrdiff_t(p) * pass.groups)];
            transformParts(part);

            Complex<W>* out = to + i + ptrdiff_t(pass.stride) * parts * group;
            out[0] = part[0];
            for (int p = 1; p < parts; ++p) {
                const Vector<W> zero{};
                out[p * pass.stride] =
                    part[p] * Complex<W>{zero + turn[p - 1].real(), zero + turn[p - 1].imag()};
            }
        }
}

template <int W, typename Source>
void run(const Pass& pass, Source from, Complex<W>* to)
{
    switch (pass.parts) {
    case 2:
        return runOf<2>(pass, from, to);
    case 4:
        return runOf<4>(pass, from, to);
    case 8:
        return runOf<8>(pass, from, to);
    }
}

template <int W>
class LaneFourier final : public Fourier {
public:
    explicit LaneFourier(int points)
        : points(points), tables(Tables<W>::of(points)), ownWork(shares() ? 0 : points)
    {
        if (shares())
            tables->work.add();
    }

    void forward(double* values) override { transform<false>(values); }
    void inverse(double* values) override { transform<true>(values); }

    void realForward(double* samples, double factor) override
    {
        transform<false>(samples);
        fold<false>(samples, factor);
    }

    void realInverse(double* spectrum, double factor) override
    {
        fold<true>(spectrum, factor);
        transform<true>(spectrum);
    }

private:
    // Small transforms have buffers of their own, as a search for free shared ones would slow them down.
    bool shares() const { return points >= 512; }

    template <bool inverse>
    void transform(double* values)
    {
        if (points < 2)
            return;
        if (shares())
            transform<inverse>(values, *typename SharedWork<W>::Turn(tables->work));
        else
            transform<inverse>(values, ownWork);
    }

    template <bool inverse>
    void transform(double* values, Work<W>& work)
    {
        for (const Pass& pass : tables->passes) {
            if (pass.stride == 1)
                run(pass, Rows<W, inverse>{values}, work.to.data());
            else
                run(pass, work.from.data(), work.to.data());
            work.from.swap(work.to);
        }
        join<inverse>(work.from.data(), values);
    }

    template <bool inverse>
    void join(const Complex<W>* from, double* __restrict values)
    {
        const int rows = points / W;
        for (int first = 0; first < rows; first += W) {
            Complex<W> lane[W], value[W];
            for (int i = 0; i < W; ++i) {
                const int row = first + valueOf<W>(i);
                lane[i] = from[row] * tables->joining[row];
            }
            transpose(lane);
            for (int i = 0; i < W; ++i)
                value[valueOf<W>(i)] = lane[i];
            transformParts(value);
            for (int i = 0; i < W; ++i)
                scatter(inverse ? value[i].swapped() : value[i], values + 2 * (first + ptrdiff_t(rows) * i));
        }
    }

    // `transform` treats each pair of real samples as one complex value. `fold` converts its result to the
    // spectrum of the real samples, or back. Bins k and points-k of the result depend only on the same two
    // bins of the source, so they are computed together.
    template <bool inverse>
    void fold(double* data, double factor)
    {
        const double sum = data[0] + data[1], difference = data[0] - data[1];
        const double half = inverse ? factor : factor / 2;
        for (int bin = 1; bin <= points / 2; bin += W) {
            double *up = data + 2 * bin, *down = data + 2 * (points - bin - W + 1);
            const Complex<W> a = gather<W>(up), b = reversed(gather<W>(down)).conjugate();
            const Complex<W> angle = tables->folding[(bin - 1) / W];

            const auto same = (a + b) * half;
            const auto turned = (a - b) * half * (inverse ? angle.conjugate() : angle);
            scatter(same + turned, up);
            scatter(reversed((same - turned).conjugate()), down);
        }
        data[0] = sum * factor;
        data[1] = difference * factor;
    }

    const int points;
    const std::shared_ptr<Tables<W>> tables;
    Work<W> ownWork;
};

// `join` needs at least W rows of W lanes, so a transform of fewer than W * W points uses fewer lanes.
template <int W>
std::unique_ptr<Fourier> withLanes(int points)
{
    if constexpr (W > 1)
        if (points < W * W)
            return withLanes<W / 2>(points);
    return std::make_unique<LaneFourier<W>>(points);
}
}

std::unique_ptr<Fourier> Fourier::make(int points)
{
    return withLanes<widestLanes>(points);
}
