#pragma once

#include "CoreFsys.h"

// Receives named data while a model is built, and stores it.
class DataCollector {
public:
    virtual ~DataCollector() = default;
    virtual void addit(const CoreAnsx& name, long length, const char* text) = 0;
};

// Reads and writes numbers as text: each with 16 decimals, a ";" and a line feed.
class CoreRcsv {
public:
    explicit CoreRcsv(CoreSptr<CoreFsys> files) : files(std::move(files)) {}

    bool open_(const CoreAnsx& name);              // opens an item of `files` or a file on disk
    long getdr() const;                            // returns the number of values
    long getdt(CoreArry<double>& values) const;    // gets all values, and returns their number
    double getdt() const;                          // returns the first value; 0.0 if there is none

    static CoreAnsx crtcn(const double* values, long count);    // returns these values as text
    // Writes values to a file in the data folder.
    bool wfile(const CoreAnsx& name, const double* values, long count, bool append);
    // Passes one value to the collector, if there is one, and writes it to a file if `toFile`.
    void wval_(const CoreAnsx& name, DataCollector* collector, double value, bool toFile);

private:
    const CoreSptr<CoreFsys> files;
    CoreAnsx text;
};
