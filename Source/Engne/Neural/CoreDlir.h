#pragma once

#include "CoreDlls.h"
#include "CoreFsys.h"

// One instance of a neural model. Its code is a module from the model archive, which runs here or on a server
// (CoreDlls). It isn't thread-safe.
class CoreDlir {
public:
    ~CoreDlir() { delte(); }

    // Loads the code image and makes the instance, if there is none. Returns whether there is one now.
    bool load_(CoreFsys& archive, const CoreAnsx& image, const CoreSptr<CoreDlmg>& manager);
    // Loads a model into the instance. What `setup` means is up to the module.
    bool loadm(CoreFsys& archive, const CoreAnsx& data, const int (&setup)[4]);
    // Runs the model on `input`. Returns whether the module has filled `output`.
    bool prdct(const std::vector<float>& input, std::vector<float>& output);
    void delte();    // deletes the instance

private:
    std::unique_ptr<CoreDlls> module;
    long instance = 0;
};
