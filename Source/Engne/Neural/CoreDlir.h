#pragma once

#include "CoreDlls.h"
#include "CoreFsys.h"

// One instance of a neural model. Its code is a module that lies in the model archive, and runs here or on a
// server (CoreDlls). One thread at a time.
class CoreDlir {
public:
    ~CoreDlir() { delte(); }

    // Links the code image and makes the instance. Later calls find it and look no further.
    bool load_(CoreFsys& archive, const CoreAnsx& image, const CoreSptr<CoreDlmg>& manager);
    // Gives it a model. The four numbers are the module's own affair.
    bool loadm(CoreFsys& archive, const CoreAnsx& data, const int (&setup)[4]);
    bool prdct(const std::vector<float>& input, std::vector<float>& output);
    void delte();

private:
    std::unique_ptr<CoreDlls> module;
    long instance = 0;
};
