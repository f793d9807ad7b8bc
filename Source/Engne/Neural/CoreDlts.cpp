#include "CoreDlts.h"

#include "CoreButl.h"
#include "CoreCsv_.h"
#include "CoreXml_.h"

namespace {

using Point = CoreDlts::CoreTsvc::Point;

// Interpolates linearly between points. Outside their range, uses the nearest point.
template <class Points>
double interpolate(const Points& points, double key, double Point::*from, double Point::*to)
{
    const Point* before = nullptr;
    for (const Point& point : points) {
        if (key <= point.*from) {
            if (!before)
                return point.*to;
            const double share = (key - before->*from) / (point.*from - before->*from);
            return before->*to + (point.*to - before->*to) * share;
        }
        before = &point;
    }
    return before ? before->*to : 0;
}

}

double CoreDlts::CoreTsvc::valueAt(double position) const
{
    return interpolate(points, position, &Point::position, &Point::value);
}

// Interpolation needs rising values, so the points of a descending scale are reversed. The value 0 is an
// exception: if a descending scale begins at 0 or above, the position of 0 is always 1.
double CoreDlts::CoreTsvc::positionOf(double value) const
{
    if (!descending || value == 0)
        return interpolate(points, value, &Point::value, &Point::position);
    const std::vector<Point> ascending(points.rbegin(), points.rend());
    return -interpolate(ascending, value, &Point::value, &Point::position);
}

bool CoreDlts::init_(const CoreAnsx& mapFile, const CoreAnsx& scaleFile)
{
    maps.clear();
    transforms.clear();
    const auto eachRow = [this](const CoreAnsx& path, bool skipFirst, auto use) {
        CoreCsv_ lines('\n');
        if (!lines.getff(path, skipFirst))
            return false;
        for (CoreCsvb line('\n'); lines.pop__(line);) {
            CoreCsvb fields(separator);
            fields.getfc(line.get__(0) + separator);
            use(fields);
        }
        return true;
    };

    if (!eachRow(mapFile, true, [this](const CoreCsvb& row) {
            if (row.get__(3) == "")
                return;
            TRANSFORMMAPLOC& map = maps[row.get__(3)] = {row.get__(2), row.get__(4).Trim(), row.get__(5)};
            if (map.condition == "0")
                map.condition = "";
            map.lowest = row.get__(6).ToDouble();
            map.highest = row.get__(7).ToDouble();
        }))
        return false;

    return eachRow(scaleFile, false, [this](const CoreCsvb& row) {
        std::vector<std::optional<double>> values;
        for (int column = 2; column < row.count(); ++column) {
            const CoreAnsx text = row.get__(column).Trim();
            values.push_back(text == "" ? std::nullopt : std::optional(text.ToDouble()));
        }
        while (!values.empty() && !values.back())    // ignores empty columns after the last value
            values.pop_back();
        CoreTslc& transform = transforms[row.get__(0).Trim()];
        const bool isDestination = row.get__(1) == iCtransformdest;
        fill(isDestination ? transform.destination : transform.source, values, isDestination);
    });
}

// Makes a scale from values at evenly spaced positions of a control. Leaves out missing values.
void CoreDlts::fill(CoreTsvc& scale, const std::vector<std::optional<double>>& values, bool isDestination)
{
    scale = {};
    const size_t count = values.size();
    scale.descending = isDestination && count > 1 && values[0].value_or(0) > values[1].value_or(0);
    for (size_t i = 0; i < count; ++i) {
        const double position =
            count > 1 ? 2.0 * static_cast<double>(i) / static_cast<double>(count - 1) - 1 : 0;
        if (values[i])
            scale.points.push_back({*values[i], scale.descending ? -position : position});
    }
}

bool CoreDlts::prcss(const CoreAnsx& from, const CoreAnsx& to) const
{
    CoreXml_ input, output;
    const CoreNode* root = input.getff(from);
    const CoreNode* program = root ? root->getcd("PROGRAM") : nullptr;
    if (!program)
        return false;
    output.bldrt("PROGRAM");

    for (const CoreNode& control : program->getcn()) {
        const auto map = maps.find(control.gettx());
        if (map == maps.end())
            continue;
        const auto& [name, transformName, condition, lowest, highest] = map->second;
        double value = control.getvl().ToDouble();
        const double gate = condition == "" ? 0 : program->getld(condition);
        const auto transform = transforms.find(transformName);
        if (transform != transforms.end() && (condition == "" || (lowest <= gate && gate <= highest))) {
            const double measured = transform->second.source.valueAt(2 * value - 1);
            value = CoreButl::flush(transform->second.destination.positionOf(measured) * 0.5 + 0.5);
        }
        CoreNode::stlf_(*output.getrt()->getcd(), name, presentNumber(value));
    }
    return output.settf(to);
}
