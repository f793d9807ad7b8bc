// Vectors of W doubles, and of W complex values with separate real and imaginary parts. The compiler uses the
// vector instructions of the CPU class that a file is built for.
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
    typedef double Vector __attribute__((vector_size(W * sizeof(double))));
    typedef double Unaligned
        __attribute__((vector_size(W * sizeof(double)), aligned(alignof(double)), may_alias));
};

template <int W>
using Vector = typename Lanes<W>::Vector;

template <int W>
inline Vector<W> load(const double* from)
{
    return *reinterpret_cast<const typename Lanes<W>::Unaligned*>(from);
}

template <int W>
inline void store(Vector<W> values, double* to)
{
    *reinterpret_cast<typename Lanes<W>::Unaligned*>(to) = values;
}

template <int W>
struct Complex {
    Vector<W> re, im;

    Complex operator+(Complex b) const { return {re + b.re, im + b.im}; }
    Complex operator-(Complex b) const { return {re - b.re, im - b.im}; }
    Complex operator*(Complex b) const { return {re * b.re - im * b.im, re * b.im + im * b.re}; }
    Complex operator*(double factor) const { return {re * factor, im * factor}; }
    Complex conjugate() const { return {re, -im}; }
    Complex swapped() const { return {im, re}; }
    Complex quarterTurn() const { return {im, -re}; }    // multiplied by -i
};

// Divides both vectors into groups of `block` lanes, and exchanges groups 1, 3… of `upper` with groups 0, 2…
// of `lower`.
template <int W, int block, int... lane>
inline void exchange(Vector<W>& upper, Vector<W>& lower, std::integer_sequence<int, lane...>)
{
    const Vector<W> first =
        __builtin_shufflevector(upper, lower, (lane & block ? W + lane - block : lane)...);
    lower = __builtin_shufflevector(upper, lower, (lane & block ? W + lane : lane + block)...);
    upper = first;
}

template <int W, int block = 1>
inline void exchange(Vector<W>& upper, Vector<W>& lower)
{
    exchange<W, block>(upper, lower, std::make_integer_sequence<int, W>());
}

// gather loads W complex values from memory, where real and imaginary parts alternate. scatter stores them
// again. The lanes hold the values in the order 0, W/2, 1, W/2+1…, which takes the fewest instructions.
// valueOf returns the index of the value in a lane.
template <int W>
inline Complex<W> gather(const double* from)
{
    Complex<W> values{load<W>(from), load<W>(from + W)};
    exchange<W>(values.re, values.im);
    return values;
}

template <int W>
inline void scatter(Complex<W> values, double* to)
{
    exchange<W>(values.re, values.im);
    store<W>(values.re, to);
    store<W>(values.im, to + W);
}

template <int W>
constexpr int valueOf(int lane)
{
    return lane / 2 + lane % 2 * (W / 2);
}

template <int W, int... lane>
inline Vector<W> reversed(Vector<W> values, std::integer_sequence<int, lane...>)
{
    return __builtin_shufflevector(values, values, (W - 1 - lane)...);
}

template <int W>
inline Complex<W> reversed(Complex<W> values)
{
    const std::make_integer_sequence<int, W> lanes;
    return {reversed<W>(values.re, lanes), reversed<W>(values.im, lanes)};
}

template <int W, int block = 1>
[[gnu::always_inline]] inline void transpose(Complex<W> (&rows)[W])
{
    if constexpr (block < W) {
        for (int row = 0; row < W; ++row)
            if (!(row & block)) {
                exchange<W, block>(rows[row].re, rows[row + block].re);
                exchange<W, block>(rows[row].im, rows[row + block].im);
            }
        transpose<W, 2 * block>(rows);
    }
}
