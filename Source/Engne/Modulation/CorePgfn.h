#pragma once

#include "KeyedTable.h"
#include "MeasuredLevels.h"

// A transfer curve through measured points, joined by straight lines. Inputs below the quietest point pass
// unchanged; above the loudest point, the last line continues up to an input of 1.
class CoreSacl {
public:
    bool setvl(const MeasuredLevels* measured);    // loads the points; returns whether there are any
    double at(double x) const;                     // returns the output for x; x itself if the curve is empty

private:
    struct Line {
        double slope;
        double offset;
    };
    std::vector<Line> lines;
    std::vector<double> corners;    // input levels where the lines after the first begin
};

// A curve that a clipper applies to samples.
class CorePgfn : public KeyedRow {
public:
    struct FUNEXTENSION {
        double a = 0;    // the curve's shape: a and b, from 0 to 1
        double b = 0;
        double c = 0;    // derived from a and b by xtfun
        CoreSacl table;
    };
    using Init = void (*)(FUNEXTENSION&);
    using Curve = double (*)(const FUNEXTENSION&, double x);

    constexpr CorePgfn(std::string_view key, Init init, Curve curve)
        : KeyedRow(key, key), init(init), curve(curve)
    {
    }

    void xtfun(FUNEXTENSION& shape) const { init(shape); }    // computes shape.c from shape.a and shape.b
    double prcss(const FUNEXTENSION& shape, double x) const { return curve(shape, x); }

private:
    Init init;
    Curve curve;
};

struct DataPgfn : KeyedTable<CorePgfn> {
    DataPgfn();
};
