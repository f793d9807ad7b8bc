#pragma once

#include "CoreAnsx.h"

#include <map>
#include <optional>
#include <vector>

// Converts the controls of a program from the scales of one device to those of another. A scale holds what
// was measured at evenly spaced positions of a control. The source scale turns a position into a value, and
// the destination scale turns the value into a position again.
//
// Two tables describe the conversion; their columns count from 0. A row of the first table names a control
// (column 3), the control that gets the converted value (2) and the transform (4). If column 5 names another
// control, the transform only applies if that control's value lies between two limits (6, 7). A row of the
// second table is a scale: the transform's name, "DEST" for a destination scale, and the measured values.
class CoreDlts {
public:
    static constexpr const char* iCtransformdest = "DEST";

    explicit CoreDlts(char separator) : separator(separator) {}

    // Reads the tables. Returns false if one of them can't be read.
    bool init_(const CoreAnsx& mapFile, const CoreAnsx& scaleFile);
    // Converts the program in the file `from`, and writes it to the file `to`. Returns false if that fails.
    bool prcss(const CoreAnsx& from, const CoreAnsx& to) const;

    struct CoreTsvc {    // a scale
        struct Point {
            double value = 0;
            double position = 0;    // position of the control, -1 to 1; negated in descending scales
        };
        std::vector<Point> points;
        bool descending = false;    // whether a destination scale has falling values

        double valueAt(double position) const;
        double positionOf(double value) const;
    };

private:
    // A row of the map file: how to convert a control.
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
