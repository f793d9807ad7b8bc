#pragma once

#include "KeyedTable.h"
#include "MeasuredLevels.h"

// A transfer curve from measured points, joined by straight lines. Below the quietest it changes nothing,
// above the loudest the last line goes on up to an input of 1.
class CoreSacl {
public:
    bool setvl(const MeasuredLevels* measured);    // false when that leaves it empty; null empties it
    double at(double x) const;                     // x itself while it is empty

private:
    struct Line {
        double slope;
        double offset;
    };
    std::vector<Line> lines;
    std::vector<double> corners;    // the input levels where the second line and its followers begin
};

// A curve that a clipper sends its samples through.
class CorePgfn : public KeyedRow {
public:
    struct FUNEXTENSION {
        double a = 0;    // the shape, from 0 to 1
        double b = 0;
        double c = 0;    // what the curve derives from them
        CoreSacl table;
    };
    using Init = void (*)(FUNEXTENSION&);
    using Curve = double (*)(const FUNEXTENSION&, double x);

    constexpr CorePgfn(std::string_view key, Init init, Curve curve)
        : KeyedRow(key, key), init(init), curve(curve)
    {
    }

    void xtfun(FUNEXTENSION& shape) const { init(shape); }    // after a change of a or b
    double prcss(const FUNEXTENSION& shape, double x) const { return curve(shape, x); }

private:
    Init init;
    Curve curve;
};

struct DataPgfn : KeyedTable<CorePgfn> {
    DataPgfn();
};
