#pragma once

#include "CoreAnsx.h"

#include <map>
#include <optional>
#include <vector>

// Converts the controls of a program from one device's scales to another's. A scale says what was measured at
// evenly spaced positions of a control; a position is read on the one, and found again on the other.
//
// Two tables say how. Rows of the first name a control (column 3), what it becomes (2), the transform (4),
// and another control (5) that has to lie between two values (6, 7). Rows of the second have the transform's
// name, "DEST" for the scale to convert to, and the values.
class CoreDlts {
public:
    static constexpr const char* iCtransformdest = "DEST";

    explicit CoreDlts(char separator) : separator(separator) {}

    bool init_(const CoreAnsx& mapFile, const CoreAnsx& scaleFile);
    // Documents with a program each. False when one can't be read or written.
    bool prcss(const CoreAnsx& from, const CoreAnsx& to) const;

    struct CoreTsvc {    // a scale
        struct Point {
            double value = 0;
            double position = 0;    // of the control, -1 to 1
        };
        std::vector<Point> points;
        bool descending = false;

        double valueAt(double position) const;
        double positionOf(double value) const;
    };

private:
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
