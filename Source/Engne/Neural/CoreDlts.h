#pragma once

#include "CoreAnsx.h"

#include <map>
#include <optional>
#include <vector>

// Converts the controls of a program from the scales of one device to those of another. A scale holds what
// was measured at evenly spaced positions of a control. The source scale turns a position into a value, and
// the destination scale turns the value into a position again.
//
// Two tables describe the conversion; their columns count from 0. Rows of the first table name a control
// (column 3), the control that it becomes (2) and the transform (4). If column 5 names another control, the
// transform only applies if that control's value lies between two limits (6, 7). Rows of the second table
// have the transform's name, "DEST" for a destination scale, and the measured values.
class CoreDlts {
public:
    static constexpr const char* iCtransformdest = "DEST";

    explicit CoreDlts(char separator) : separator(separator) {}

    // Reads the tables. Returns false if one of them can't be read.
    bool init_(const CoreAnsx& mapFile, const CoreAnsx& scaleFile);
    // Converts the program in one document, and writes it as another. Returns false if that fails.
    bool prcss(const CoreAnsx& from, const CoreAnsx& to) const;

    struct CoreTsvc {    // a scale
        struct Point {
            double value = 0;
            double position = 0;    // position of the control, -1 to 1; negated in descending scales
        };
        std::vector<Point> points;
        bool descending = false;    // whether the values fall; only set for destination scales

        double valueAt(double position) const;
        double positionOf(double value) const;
    };

private:
    // A row of the first table.
    struct TRANSFORMMAPLOC {
        CoreAnsx output, transform, condition;
        double lowest = 0, highest = 0;
    };
    struct CoreTslc {    // a transform
        CoreTsvc source, destination;
    };
    static void fill(CoreTsvc& scale, const std::vector<std::optional<double>>& values, bool isDestination);

    const char separator;
    std::map<CoreAnsx, TRANSFORMMAPLOC> maps;
    std::map<CoreAnsx, CoreTslc> transforms;
};
