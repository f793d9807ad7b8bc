#pragma once

#include "CorePrcs.h"
#include "ProgramExport.h"

// Exports the loaded program with all files that others need to play it, and measures its responses. The
// program keeps playing, except while it is saved into its own file or sampled for an equalisation. On
// failure, operations throw a text for the user.
class CorePrcs::Export {
public:
    explicit Export(CorePrcs& processor) : processor(processor) {}

    // CorePrcsExport.cpp: writes the program as ProgramExport describes
    void svprf(const ProgramExport& how);

    // CorePrcsWaves.cpp: wavrt measures the decay of a response: the time until it has fallen by `decibels`
    // from its highest sample.
    double wavrt(double decibels);    // returns the longest time of all responses, in milliseconds
    static double wavrt(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name,
                        double decibels);    // returns the time of one response, in microseconds
    // Returns the level of a response at a frequency in Hz: the peak of a short tone after its
    // convolution with the response.
    static double frqam(const CoreSptr<CorePool>& pool, std::span<const double> response, int frequency,
                        int rate);
    // Cuts a response to `length` microseconds. If `length` is 0, keeps all that the program uses of it, and
    // nothing of a response that the program doesn't use. See ProgramExport::cutRate for `newRate`.
    void cutwl(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, long length, int newRate);

private:
    CoreSptr<CoreFsys> copyFiles();    // returns an archive with copies of the program's files
    void renderWaves(const CoreSptr<CoreFsys>& archive, const ProgramExport& how);
    CoreAnsx exportedText(int slot, const ProgramExport& how);
    CoreAnsx folderFor(const ProgramExport& how);    // returns how.folder, or the program's folder for "0"
    void openFilesAnew(int slot);

    // CorePrcsSampling.cpp: svfs2 records the sound of the whole program, to equalise the responses (see
    // ProgramExport::eqMode).
    void svfs2(const CoreSptr<CoreFsys>& archive, long frameLimit, const ProgramExport& how);
    long samplingFrames();
    bool sampleProgram(const StereoBuffer& response);

    // CorePrcsWaves.cpp: svfdr replaces each response by a single impulse, which is as loud as the response
    // at the frequency `refFreq`. svfwl cuts all responses to a length.
    static void svfdr(const CoreSptr<CoreFsys>& archive, int frames, int refFreq);
    static void mkedr(const CoreSptr<CoreFsys>& archive, const CoreAnsx& name, int frames, int refFreq);
    void svfwl(const CoreSptr<CoreFsys>& archive, int length, int newRate);
    std::optional<CoreVctr::FilePart> loadedPart(const CoreAnsx& file);

    CorePrcs& processor;
};
