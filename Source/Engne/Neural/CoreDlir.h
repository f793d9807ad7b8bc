#pragma once

#include "CoreDlls.h"
#include "CoreFsys.h"

// One instance of a neural model. Its code, a module from the model archive, runs in this process or on a
// server (see CoreDlls). The class isn't thread-safe.
class CoreDlir {
public:
    ~CoreDlir() { delte(); }

    // Loads the code image and makes the instance, if there is none. Returns whether the instance exists.
    bool load_(CoreFsys& archive, const CoreAnsx& image, const CoreSptr<CoreDlmg>& manager);
    // Loads a model into the instance. The module defines the meaning of `setup`.
    bool loadm(CoreFsys& archive, const CoreAnsx& data, const int (&setup)[4]);
    // Runs the model on `input`. Returns whether the module has filled `output`.
    bool prdct(const std::vector<float>& input, std::vector<float>& output);
    void delte();    // deletes the instance

private:
    std::unique_ptr<CoreDlls> module;
    long instance = 0;
};
