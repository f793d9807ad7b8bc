#pragma once

#include "CorePrcs.h"
#include "ProgramExport.h"

// For makers of programs: the loaded program with all that others need to play it, and what its responses are
// like. It takes its time; the program plays on, and stays as it is. What fails throws a text to show.
class CorePrcs::Export {
public:
    explicit Export(CorePrcs& processor) : processor(processor) {}

    // CorePrcsExport.cpp: writes the program
    void svprf(const ProgramExport& how);

    // CorePrcsWaves.cpp: how long responses take to fall so many decibels below their highest sample
    double wavrt(double decibels);    // the slowest of the program, in milliseconds
    static double wavrt(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name,
                        double decibels);    // one, in microseconds
    // The level of a response at a frequency: the peak that it makes of a short tone
    static double frqam(const CoreSptr<CorePool>& pool, std::span<const double> response, int frequency,
                        int rate);
    // Cuts one to a length in microseconds.
    void cutwl(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, long length, int newRate);

private:
    CoreSptr<CoreFsys> copyFiles();    // of the program, to be changed
    void renderWaves(const CoreSptr<CoreFsys>& archive, const ProgramExport& how);
    CoreAnsx exportedText(int slot, const ProgramExport& how);
    CoreAnsx folderFor(const ProgramExport& how);    // the one that was asked for, or the program's own
    void openFilesAnew(int slot);

    // CorePrcsSampling.cpp: equalises the responses, so that the whole program becomes flat (mode 1) or fades
    // to its level at the reference frequency at both ends (the part that does)
    void svfs2(const CoreSptr<CoreFsys>& archive, long frameLimit, const ProgramExport& how);
    long samplingFrames();
    bool sampleProgram(const StereoBuffer& response);

    // CorePrcsWaves.cpp: the same responses as single impulses of their level at a frequency, or cut
    static void svfdr(const CoreSptr<CoreFsys>& archive, int frames, int refFreq);
    static void mkedr(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, int frames, int refFreq);
    void svfwl(const CoreSptr<CoreFsys>& archive, int length, int newRate);
    std::optional<CoreVctr::FilePart> loadedPart(const CoreAnsx& file);

    CorePrcs& processor;
};
