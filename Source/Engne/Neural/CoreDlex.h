#pragma once

#include "CoreDlir.h"
#include "CoreXml_.h"
#include "FeatureImage.h"

#include <map>

// Predicts a program's controls from what the engine hears. It keeps the most active stretch of the input; on
// request a neural model looks at that, and its answer becomes the text of a program.
//
// The models, their code and what their outputs mean lie in one archive. Without a readable one it isn't
// valid: then it hears nothing and predicts nothing.
class CoreDlex {
public:
    // The threshold is in dB, the period, of which the most active stretch counts, in microseconds.
    CoreDlex(const CoreAnsx& archive, int threshold, int periodMicroseconds, CoreSptr<CoreDlmg> manager);
    ~CoreDlex() { close(); }

    bool isvld() const { return valid; }
    void close();

    // The audio thread, which never waits. The block tells its rows of samples, their number and their type.
    template <class Block>
    void prcss(const Block& block)
    {
        const auto& in = block.inputs;
        const void* const rows[] = {in.rows[0], in.rows[in.channels >= 2 ? 1 : 0]};
        hear(rows, in.first, block.frames, in.doubles);
    }
    void setrt(int rate);

    bool loadm(const CoreAnsx& model);    // by its name; false while nothing active has been heard
    CoreAnsx prdct();                     // the text of a program, or an empty one

    static constexpr const char* sCromname = "ROM.XML";    // the archive's item that describes the others
    static std::vector<CoreAnsx> itemsOf(const CoreNode& setup);    // all that its DLSETUP names

private:
    using Overrides = std::multimap<CoreAnsx, double>;    // fixed values, by the control's name
    struct Model {
        CoreAnsx data;    // the archive's item
        size_t overrides = 0;
    };

    // Setting up
    void read(const CoreAnsx& path, int threshold, int periodMicroseconds);
    CoreXml_ document(const CoreAnsx& item);
    void readModels(const CoreNode& list);
    void readRouting(const CoreAnsx& item);
    bool crtol(Overrides& overrides, const CoreAnsx& item);
    static std::vector<CoreAnsx> pstmp(const CoreNode& program);

    CoreAnsx getck(const std::vector<float>& output) const;

    const CoreSptr<CoreDlmg> manager;
    std::atomic<bool> valid = false;
    int analysisMicroseconds = 0;
    int windowsPerPeriod = 1;
    double threshold = 1;
    FeatureImage features;
    int workChannels = 0;
    CoreAnsx codeImage;
    std::vector<CoreAnsx> outputs;
    std::multimap<CoreAnsx, Model> models;       // by name; the last of several counts
    std::vector<Overrides> overrides;            // the first serves models without their own
    std::multimap<CoreAnsx, CoreAnsx> routes;    // a control, and the output that it takes

    // A stretch of sound.
    struct Window {
        std::array<std::vector<double>, 2> channels;
        int rate = 0;
        void size(int newRate, long frames);
        long frames() const { return static_cast<long>(channels[0].size()); }
    };
    // The audio thread's: it fills one window after the other. `feeding` guards it, and is held by others
    // only to swap.
    struct Feed {
        Window running, best, prediction;
        long position = 0;
        int windowOfPeriod = 0;
        int active = 0;            // samples above the threshold in the running window,
        int mostActive = 0;        // and in the best of this period
        bool pending = false;      // the best one is yet to be handed over
        bool available = false;    // one has been
        bool fresh = false;        // and nobody has looked at it
        bool eager = true;         // hand over at once, and not only at the end of the period
    };
    void hear(const void* const (&rows)[2], long first, long frames, bool doubles);
    void endWindow();

    CoreSmph feeding;
    Feed feed;

    CoreSmph predicting;    // taken first, for a whole prediction
    Window heard;           // what the last prediction looked at
    std::unique_ptr<CoreFsys> archive;
    CoreDlir runner;
    size_t chosenOverrides = 0;
    bool ready = false;
};
