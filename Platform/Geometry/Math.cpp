/*
 * Computes logarithms, random numbers, matrix inverses, distances on the ellipsoid and angle
 * functions for several number types. The angle functions of z48PMath leave the work to the
 * library when asked to, and sine, cosine and tangent also do so beyond one turn. Otherwise the
 * argument is folded into a small range, a polynomial is evaluated there, and the sign and the
 * offset are put back. z48PFixedTrig feeds raw fixed-point values to the same folded functions,
 * after bringing them into the range these need.
 */
#include "Platform/Geometry/Math.h"

#include <algorithm>
#include <cstdlib>
#include <numbers>
#include <span>
#include <utility>

#include "Platform/Geometry/Fixed.h"

// ---- Numbers

template <class T>
T z48PMath<T>::Log2(T x) {
    if constexpr (std::integral<T>) {
        // Rounds down: 40 has a bit width of 6 and gives 5. Zero and negative numbers give 0.
        return x > 0 ? static_cast<T>(std::bit_width(static_cast<uint32_t>(x)) - 1) : 0;
    } else {
        return std::log2(x);
    }
}

template <class T>
T z48PMath<T>::RandomRange(T a, T b) {
    // The difference is taken in double, as that of two far integers would overflow. The draw runs
    // from 0 to 2147483647, so both ends can come out; an integer b needs the highest draw.
    const double offset = (static_cast<double>(b) - a) * static_cast<double>(lrand48()) / 2147483647.0;
    return Cut(a + (std::integral<T> ? std::trunc(offset) : offset));
}

// Gauss-Jordan elimination in place, on n rows of n values. Rows are not exchanged, so a zero met
// on the diagonal ends the work with false, and the matrix is then already changed.
template <class T>
bool z48PMath<T>::InvertMatrix(T* matrix, int32_t n) {
    const auto row = [=](int32_t i) { return std::span(matrix + int64_t{i} * n, static_cast<size_t>(n)); };
    for (int32_t k = 0; k < n; ++k) {
        const std::span<T> pivotRow = row(k);
        // The 1 stands for the identity's column, which needs no storage of its own: after the
        // division this place holds 1 / pivot.
        const T pivot = std::exchange(pivotRow[k], T(1));
        if (pivot == 0) return false;
        for (T& value : pivotRow) value /= pivot;
        for (int32_t i = 0; i < n; ++i) {
            if (i == k) continue;
            const std::span<T> other = row(i);
            // Cleared first, so that the loop below leaves the inverse's part, -factor / pivot, in
            // column k.
            const T factor = std::exchange(other[k], T(0));
            for (int32_t j = 0; j < n; ++j) other[j] -= factor * pivotRow[j];
        }
    }
    return true;
}

template <class T>
void z48PMath<T>::ToDegMinSec(T value, T& degrees, T& minutes, T& seconds) {
    // Rounding down keeps minutes and seconds positive: -1.25 becomes -2 degrees and 45 minutes.
    // 10.53125 gives 10 degrees, 31 minutes and 52 seconds.
    const double whole = std::floor(static_cast<double>(value));
    const double fraction = value - whole;
    const double wholeMinutes = std::floor(fraction * 60);
    degrees = Cut(whole);
    minutes = Cut(wholeMinutes);
    // The minutes may have been rounded up to a whole one, which leaves slightly less than nothing.
    seconds = Cut(std::floor(std::max((fraction - wholeMinutes / 60) * 3600, 0.0)));
}

// ---- The ellipsoid

template <class T>
void z48PMath<T>::GeodesicDistAzimuth(T latitude1, T longitude1, T latitude2, T longitude2, T& azimuth, T& distance) {
    constexpr double kEquator = 6378137.0;                  // metres
    constexpr double kAxisRatio = 0.99664719;               // polar to equatorial radius
    constexpr double kEccentricity = 0.006739495399318507;  // second, squared

    azimuth = distance = 0;
    if (latitude1 == latitude2 && longitude1 == longitude2) return;

    // Reduced latitudes.
    const double tan1 = kAxisRatio * std::tan(DegToRad(latitude1));
    const double tan2 = kAxisRatio * std::tan(DegToRad(latitude2));
    // Sine and cosine of the reduced latitudes follow from their tangents, without another call
    // for the angle.
    const double cos1 = 1 / std::sqrt(1 + tan1 * tan1);
    const double cos2 = 1 / std::sqrt(1 + tan2 * tan2);
    const double sin1 = cos1 * tan1;
    const double coscos = cos1 * cos2;
    const double cosSin = coscos * tan2;
    const double sinSin = cosSin * tan1;

    // The arc between them on the sphere.
    const double turn = DegToRad(longitude2) - DegToRad(longitude1);
    const double east = cos2 * std::sin(turn);
    const double north = cosSin - sin1 * cos2 * std::cos(turn);
    const double sinArc = std::sqrt(east * east + north * north);
    const double cosArc = coscos * std::cos(turn) + sinSin;
    const double arc = std::atan2(sinArc, cosArc);

    // The correction for the flattening, from the azimuth at the equator and the middle of the arc.
    const double sinEquator = sinArc != 0 ? coscos * std::sin(turn) / sinArc : 0;
    const double cosSquared = 1 - sinEquator * sinEquator;
    double middle = 2 * sinSin;
    // On the equator cosSquared is 0 and so is the product of the sines; middle then stays as it
    // is.
    if (cosSquared > 0) middle = cosArc - middle / cosSquared;
    const double e = 2 * middle * middle - 1;
    const double root = std::sqrt(1 + cosSquared * kEccentricity) + 1;
    const double c = (root - 2) / root;
    // Negative or zero, so the terms with d are added to the arc below where a positive factor
    // would be subtracted.
    const double d = (0.375 * c * c - 1) * c;
    const double q = (1 - 2 * e) * (4 * sinArc * sinArc - 3) * middle * d / 6 - e * cosArc;
    const double length = (arc + sinArc * (middle + q * d / 4) * d) * (1 + c * c / 4) / (1 - c) * kEquator * kAxisRatio;

    azimuth = Cut(std::atan2(east, north) * 180 / std::numbers::pi);
    if (std::abs(length) >= 1e-8) distance = Cut(length);
}

// ---- Angle functions
//
// An angle is folded into the first eighth or quarter of the turn, where a polynomial answers. The same code serves
// every number type; constants are converted to it.

namespace {

// Even or odd polynomials, as factors of 1, x^2, x^4 and so on; the odd ones are multiplied by x at last.
struct TPolynomials {
    std::span<const double> sin, cos, tan, atan;
};

constexpr double kLowSin[] = {1, -0.16605, 0.00761};
constexpr double kLowCos[] = {1, -0.49670, 0.03705};
constexpr double kLowTan[] = {1, 0.31755, 0.20330};
constexpr double kLowATan[] = {0.9998660, -0.3302995, 0.1801410, -0.0851330, 0.0208351};
constexpr double kHighSin[] = {1, -0.1666666664, 0.0083333315, -0.0001984090, 0.0000027526, -0.0000000239};
constexpr double kHighCos[] = {1, -0.4999999963, 0.0416666418, -0.0013888397, 0.0000247609, -0.0000002605};
constexpr double kHighTan[] = {1, 0.3333314036, 0.1333923995, 0.0533740603, 0.0245650893, 0.0029005250, 0.0095168091};
constexpr double kHighATan[] = {
    1,           -0.3333314528, 0.1999355085, -0.1420889944, 0.1065626393, -0.0752896400, 0.0429096138, -0.0161657367,
    0.0028662257};
// Of x itself, to be multiplied by the root of 1 - x.
constexpr double kACos[] = {1.5707288, -0.2121144, 0.0742610, -0.0187293};

constexpr TPolynomials kLow = {kLowSin, kLowCos, kLowTan, kLowATan};
constexpr TPolynomials kHigh = {kHighSin, kHighCos, kHighTan, kHighATan};

template <class T>
T Evaluate(std::span<const double> factors, T x) {
    // Starts from the last factor, the one of the highest power. For all tables but kACos the
    // caller passes the square of its argument.
    T sum = T(0);
    for (size_t i = factors.size(); i-- > 0;) sum = sum * x + T(factors[i]);
    return sum;
}

template <class T>
constexpr T kEighths[9] = {T(0),
                           T(std::numbers::pi / 4),
                           T(std::numbers::pi / 2),
                           T(std::numbers::pi * 3 / 4),
                           T(std::numbers::pi),
                           T(std::numbers::pi * 5 / 4),
                           T(std::numbers::pi * 3 / 2),
                           T(std::numbers::pi * 7 / 4),
                           T(std::numbers::pi * 2)};
template <class T>
constexpr T kQuarter = T(std::numbers::pi / 2);
template <class T>
constexpr T kHalf = T(std::numbers::pi);
template <class T>
constexpr T kTurn = T(std::numbers::pi * 2);

template <class T>
constexpr T Abs(T x) {
    return x < T(0) ? -x : x;
}

// An angle of up to one turn: the part of the turn it lies in, counted in quarters or eighths, and its distance from
// the even part limit beside it.
template <class T>
struct TFolded {
    int part = 0;
    T distance;

    TFolded(T angle, int parts) {
        const int step = 8 / parts;
        while (part + 1 < parts && angle > kEighths<T>[(part + 1) * step]) ++part;
        distance = Abs(angle - kEighths<T>[(part + 1) / 2 * 2 * step]);
    }
};

template <class T>
T FoldedSin(T x, const TPolynomials& polynomials) {
    const TFolded<T> folded(Abs(x), 4);
    const T value = folded.distance * Evaluate(polynomials.sin, folded.distance * folded.distance);
    // The second half of the turn is negative, and a negative x turns the sign once more: -4 lies
    // in part 2, so the two cancel and the sine is 0.757.
    return (folded.part >= 2) != (x < T(0)) ? -value : value;
}

template <class T>
T FoldedCos(T x, const TPolynomials& polynomials) {
    const TFolded<T> folded(Abs(x), 4);
    const T value = Evaluate(polynomials.cos, folded.distance * folded.distance);
    // The cosine is the same for x and -x, so only the part decides the sign.
    return folded.part == 1 || folded.part == 2 ? -value : value;
}

// Invert answers 1 / v and Plain v itself, both in the type of the result.
template <class T, class Invert, class Plain>
auto FoldedTan(T x, const TPolynomials& polynomials, Invert invert, Plain plain) {
    const TFolded<T> folded(Abs(x), 8);
    const T slope = folded.distance * Evaluate(polynomials.tan, folded.distance * folded.distance);
    // The tangent repeats after half a turn. Parts 1 and 2 lie beside the quarter turn, where the
    // slope belongs to the complement and is inverted: for 2 the distance is 0.429, the slope
    // 0.458 and the result -2.185.
    const int part = folded.part % 4;
    const auto value = part == 1 || part == 2 ? invert(slope) : plain(slope);
    return (part >= 2) != (x < T(0)) ? -value : value;
}

template <class T>
T FoldedATan2(T y, T x, const TPolynomials& polynomials) {
    // Also answers for a zero vector, with 0. Past this line the larger of rise and run is not
    // zero, so the division holds.
    if (y == T(0)) return x < T(0) ? kHalf<T> : T(0);
    const T rise = Abs(y), run = Abs(x);
    const bool steep = rise >= run;
    const T ratio = steep ? run / rise : rise / run;
    T angle = ratio * Evaluate(polynomials.atan, ratio * ratio);
    // The order matters: first the complement, then the mirror for a negative x, last the sign.
    // For y = 2 and x = -1 the angle goes from 0.464 to 1.107 and then to 2.034.
    if (steep) angle = kQuarter<T> - angle;
    if (x < T(0)) angle = kHalf<T> - angle;
    return y < T(0) ? -angle : angle;
}

// Needs x from -1 to 1, since the root is taken of 1 - |x|. A negative x is answered through its
// mirror, half a turn less the angle.
template <class T>
T FoldedACos(T x) {
    const T a = Abs(x);
    const T angle = z48Convert<T>(std::sqrt(static_cast<double>(T(1) - a))) * Evaluate(kACos, a);
    return x < T(0) ? kHalf<T> - angle : angle;
}

const TPolynomials& Polynomials(ETrigPrecision precision) {
    return precision == ETrigPrecision::High ? kHigh : kLow;
}

// Whether the polynomials answer for this angle.
template <class T>
bool IsFolded(T x, ETrigPrecision precision) {
    // A NaN fails the comparison and goes to the library too.
    return precision != ETrigPrecision::Library && Abs(x) <= kTurn<T>;
}

}  // namespace

template <class T>
T z48PMath<T>::Sin(T x, ETrigPrecision precision) {
    return IsFolded(x, precision) ? FoldedSin(x, Polynomials(precision)) : Cut(std::sin(static_cast<double>(x)));
}

template <class T>
T z48PMath<T>::Cos(T x, ETrigPrecision precision) {
    return IsFolded(x, precision) ? FoldedCos(x, Polynomials(precision)) : Cut(std::cos(static_cast<double>(x)));
}

template <class T>
T z48PMath<T>::Tan(T x, ETrigPrecision precision) {
    if (!IsFolded(x, precision)) return Cut(std::tan(static_cast<double>(x)));
    return FoldedTan(
        x, Polynomials(precision), [](T slope) { return z48Divide(T(1), slope); }, [](T slope) { return slope; });
}

template <class T>
T z48PMath<T>::ASin(T x, ETrigPrecision precision) {
    if (precision == ETrigPrecision::Library) return Cut(std::asin(static_cast<double>(x)));
    // Low and High give the same here, as there is one table for the arc cosine.
    return kQuarter<T> - FoldedACos(x);
}

template <class T>
T z48PMath<T>::ACos(T x, ETrigPrecision precision) {
    return precision == ETrigPrecision::Library ? Cut(std::acos(static_cast<double>(x))) : FoldedACos(x);
}

template <class T>
T z48PMath<T>::ATan(T x, ETrigPrecision precision) {
    return ATan2(x, T(1), precision);
}

template <class T>
T z48PMath<T>::ATan2(T y, T x, ETrigPrecision precision) {
    if (precision == ETrigPrecision::Library) return Cut(std::atan2(static_cast<double>(y), static_cast<double>(x)));
    return FoldedATan2(y, x, Polynomials(precision));
}

// The member templates are defined in this source file, so another number type needs its own line
// here.
template class z48PMath<int32_t>;
template class z48PMath<float>;
template class z48PMath<double>;

// ---- Fixed point

namespace {

z48PFixed Within(int32_t x, int32_t limit) {
    return z48PFixed::FromRaw(std::clamp(x, -limit, limit));
}
z48PFixed WithinOneTurn(int32_t x) {
    // The remainder keeps the sign of x and stays below one turn in size, which is what TFolded
    // can count.
    return z48PFixed::FromRaw(x % kTurn<z48PFixed>.GetRaw());
}

}  // namespace

int32_t z48PFixedTrig::Sin(int32_t x) {
    return FoldedSin(WithinOneTurn(x), kLow).GetRaw();
}

int32_t z48PFixedTrig::Cos(int32_t x) {
    return FoldedCos(WithinOneTurn(x), kLow).GetRaw();
}

int64_t z48PFixedTrig::Tan(int32_t x) {
    // The result has 64 bits because the inverse of a raw slope of 1 is 2^32.
    constexpr int64_t kSteepest = int64_t{1} << 32;
    return FoldedTan(
        WithinOneTurn(x), kLow,
        [](z48PFixed slope) { return z48Divide(kSteepest, int64_t{slope.GetRaw()}, kSteepest); },
        [](z48PFixed slope) { return int64_t{slope.GetRaw()}; });
}

int32_t z48PFixedTrig::ASin(int32_t x) {
    // An argument beyond one in size is taken for one, which keeps the root in FoldedACos real.
    return (kQuarter<z48PFixed> - FoldedACos(Within(x, z48PFixed::kOne))).GetRaw();
}

int32_t z48PFixedTrig::ACos(int32_t x) {
    return FoldedACos(Within(x, z48PFixed::kOne)).GetRaw();
}

int32_t z48PFixedTrig::ATan(int32_t x) {
    return ATan2(x, z48PFixed::kOne);
}

int32_t z48PFixedTrig::ATan2(int32_t y, int32_t x) {
    // This limit changes INT32_MIN alone, whose magnitude does not fit into 32 bits when Abs
    // negates it.
    return FoldedATan2(Within(y, INT32_MAX), Within(x, INT32_MAX), kLow).GetRaw();
}
