#pragma once

#include "CoreParm.h"
#include "KeyedTable.h"

// A curve for delay times: computes a time in microseconds from two inputs and the tempo.
class CoreDlgf : public KeyedRow {
public:
    using Function = double (*)(double a, double b, double beatsPerMinute);

    constexpr CoreDlgf(std::string_view key, Function function) : KeyedRow(key, key), function(function) {}

    double xtfun(double a, double b, double beatsPerMinute) const
    {
        return CoreButl::flush(function(a, b, beatsPerMinute));
    }

private:
    Function function;
};

struct DataDlgf : KeyedTable<CoreDlgf> {
    DataDlgf();
};

// A time function of a delay unit: a curve with two inputs, which are modulation sources or numbers.
class CoreDlfn {
public:
    CoreDlfn(const CoreSptr<DataSrce>& sources, const CoreAnsx& a, const CoreAnsx& b,
             const CoreAnsx& curveKey);

    double updte(double beatsPerMinute) const { return curve->xtfun(a.getvl(), b.getvl(), beatsPerMinute); }

private:
    CoreParm a, b;
    const CoreDlgf* curve;
};
