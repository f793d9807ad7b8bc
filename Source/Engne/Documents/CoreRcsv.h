#pragma once

#include "CoreFsys.h"

// Whoever gathers named texts that are to be written together.
class DataCollector {
public:
    virtual ~DataCollector() = default;
    virtual void addit(const CoreAnsx& name, long length, const char* text) = 0;
};

// Sample values as text: each with 16 decimals, a ";" and a line feed.
class CoreRcsv {
public:
    explicit CoreRcsv(CoreSptr<CoreFsys> files) : files(std::move(files)) {}

    bool open_(const CoreAnsx& name);              // a plain file or an item
    long getdr() const;                            // how many values it holds
    long getdt(CoreArry<double>& values) const;    // all of them, and their number
    double getdt() const;                          // the first, 0.0 when there is none

    static CoreAnsx crtcn(const double* values, long count);
    bool wfile(const CoreAnsx& name, const double* values, long count, bool append);    // in the data folder
    // One value, to the collector if there is one, and to a file.
    void wval_(const CoreAnsx& name, DataCollector* collector, double value, bool toFile);

private:
    const CoreSptr<CoreFsys> files;
    CoreAnsx text;
};
