#pragma once

// A point or an offset, in pixels of the frame.
struct CPoint {
    double x = 0, y = 0;

    bool operator==(const CPoint&) const = default;
};

// A rectangle. `right` and `bottom` are the first coordinates outside.
struct CRect {
    double left = 0, top = 0, right = 0, bottom = 0;

    double getWidth() const { return right - left; }
    double getHeight() const { return bottom - top; }
    bool isEmpty() const { return !(right > left && bottom > top); }
    bool contains(const CPoint& point) const
    {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }
    bool overlaps(const CRect& other) const
    {
        return !isEmpty() && left < other.right && other.left < right && top < other.bottom &&
               other.top < bottom;
    }

    bool operator==(const CRect&) const = default;
};
