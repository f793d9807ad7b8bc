// Vectors of W doubles, and of W complex values with real and imaginary parts apart. The compiler makes of
// them what the CPU offers that a file is built for.
#pragma once

#include <utility>

#ifdef __AVX512F__
constexpr int widestLanes = 8;
#elif defined(__AVX__)
constexpr int widestLanes = 4;
#else
constexpr int widestLanes = 2;
#endif

template <int W>
struct Lanes {
    // This type is aligned to its full size, 64 bytes for W = 8, so an arbitrary double* must not
    // be cast to it.
    typedef double Vector __attribute__((vector_size(W * sizeof(double))));
    // The same vector with the alignment of a single double. load and store go through it, so they
    // accept any address that suits a double, and may_alias lets them access memory declared as
    // another type.
    typedef double Anywhere
        __attribute__((vector_size(W * sizeof(double)), aligned(alignof(double)), may_alias));
    using Each = std::make_integer_sequence<int, W>;
};

template <int W>
using Vector = typename Lanes<W>::Vector;

template <int W>
inline Vector<W> load(const double* from)
{
    return *reinterpret_cast<const typename Lanes<W>::Anywhere*>(from);
}

template <int W>
inline void store(Vector<W> values, double* to)
{
    *reinterpret_cast<typename Lanes<W>::Anywhere*>(to) = values;
}

template <int W>
struct Complex {
    Vector<W> re, im;

    Complex operator+(Complex b) const { return {re + b.re, im + b.im}; }
    Complex operator-(Complex b) const { return {re - b.re, im - b.im}; }
    Complex operator*(Complex b) const { return {re * b.re - im * b.im, re * b.im + im * b.re}; }
    Complex operator*(double factor) const { return {re * factor, im * factor}; }
    Complex conjugate() const { return {re, -im}; }
    // Equals i times the conjugate: 3 + 4i becomes 4 + 3i.
    Complex swapped() const { return {im, re}; }
    Complex quarterTurn() const { return {im, -re}; }    // times -i
};

// W complex values between lanes and memory, where real and imaginary parts alternate.
template <int W, int... lane>
inline Complex<W> gather(const double* from, std::integer_sequence<int, lane...>)
{
    // For W = 4, low holds re0 im0 re1 im1 and high holds re2 im2 re3 im3. A shuffle numbers the
    // lanes of its second operand from W on, so 0 2 4 6 picks the real parts and 1 3 5 7 the
    // imaginary ones.
    const Vector<W> low = load<W>(from), high = load<W>(from + W);
    return {__builtin_shufflevector(low, high, (2 * lane)...),
            __builtin_shufflevector(low, high, (2 * lane + 1)...)};
}

template <int W, int... lane>
inline void scatter(Complex<W> values, double* to, std::integer_sequence<int, lane...>)
{
    // Undoes gather. For W = 4, the indices are 0 4 1 5 here, which give re0 im0 re1 im1, and 2 6
    // 3 7 in the next line.
    store<W>(__builtin_shufflevector(values.re, values.im, (lane / 2 + lane % 2 * W)...), to);
    store<W>(__builtin_shufflevector(values.re, values.im, ((W + lane) / 2 + (W + lane) % 2 * W)...), to + W);
}

template <int W>
inline Complex<W> gather(const double* from)
{
    return gather<W>(from, typename Lanes<W>::Each());
}
template <int W>
inline void scatter(Complex<W> values, double* to)
{
    scatter(values, to, typename Lanes<W>::Each());
}

template <int W, int... lane>
inline Vector<W> reversed(Vector<W> values, std::integer_sequence<int, lane...>)
{
    return __builtin_shufflevector(values, values, (W - 1 - lane)...);
}

template <int W>
inline Complex<W> reversed(Complex<W> values)
{
    const typename Lanes<W>::Each each;
    return {reversed<W>(values.re, each), reversed<W>(values.im, each)};
}

// Rows become lanes: exchanges blocks of 1, 2, 4… lanes between rows that lie as far apart.
template <int W, int block, int... lane>
inline void exchange(Vector<W>& upper, Vector<W>& lower, std::integer_sequence<int, lane...>)
{
    // For W = 4 and block 1, upper becomes u0 l0 u2 l2 and lower becomes u1 l1 u3 l3. The new
    // upper waits in `first`, because the shuffle for lower still needs the old one.
    const Vector<W> first =
        __builtin_shufflevector(upper, lower, (lane & block ? W + lane - block : lane)...);
    lower = __builtin_shufflevector(upper, lower, (lane & block ? W + lane : lane + block)...);
    upper = first;
}

// Afterwards, lane j of row i is what lane i of row j was. For W = 4, block 1 pairs rows 0 and 1,
// and 2 and 3; block 2 then pairs 0 and 2, and 1 and 3. W must be a power of two.
template <int W, int block = 1>
[[gnu::always_inline]] inline void transpose(Complex<W> (&rows)[W])
{
    // Ends the recursion at compile time: with a plain if, the template would be instantiated for
    // ever larger blocks.
    if constexpr (block < W) {
        const typename Lanes<W>::Each each;
        for (int row = 0; row < W; ++row)
            if (!(row & block)) {
                exchange<W, block>(rows[row].re, rows[row + block].re, each);
                exchange<W, block>(rows[row].im, rows[row + block].im, each);
            }
        transpose<W, 2 * block>(rows);
    }
}
