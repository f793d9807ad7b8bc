#pragma once

#include "CoreDlir.h"
#include "CoreXml_.h"
#include "FeatureImage.h"

#include <map>

// Predicts a program's controls from the engine's input. While sound plays, it keeps the most active stretch
// of the input. On request, a neural model reads that stretch, and its outputs become the text of a program.
//
// The models, their code and the meaning of their outputs lie in one archive. Without a readable archive, the
// object isn't valid, and does nothing.
class CoreDlex {
public:
    // Samples above `threshold`, in dB, count as active. The most active stretch is chosen anew in each
    // period.
    CoreDlex(const CoreAnsx& archive, int threshold, int periodMicroseconds, CoreSptr<CoreDlmg> manager);
    ~CoreDlex() { close(); }

    bool isvld() const { return valid; }
    void close();    // waits for a running prediction, and ends all work

    // Takes the input of a block. Called by the audio thread, so it never waits.
    template <class Block>
    void prcss(const Block& block)
    {
        const auto& in = block.inputs;
        const void* const rows[] = {in.rows[0], in.rows[in.channels >= 2 ? 1 : 0]};
        hear(rows, in.first, block.frames, in.doubles);
    }
    void setrt(int rate);    // sets the sample rate in Hz; if it changes, discards the input so far

    // Loads a model by its name. Returns false on failure, or if no active sound was played yet.
    bool loadm(const CoreAnsx& model);
    CoreAnsx prdct();    // predicts the controls; returns them as the text of a program, or an empty text

    static constexpr const char* sCromname = "ROM.XML";    // item of the archive that describes the others
    // Returns the names of all items that a DLSETUP element refers to.
    static std::vector<CoreAnsx> itemsOf(const CoreNode& setup);

private:
    using Overrides = std::multimap<CoreAnsx, double>;    // fixed values, by the control's name
    struct Model {
        CoreAnsx data;           // name of the item in the archive
        size_t overrides = 0;    // index in CoreDlex::overrides
    };

    // Setting up
    void read(const CoreAnsx& path, int threshold, int periodMicroseconds);
    CoreXml_ document(const CoreAnsx& item);
    void readModels(const CoreNode& list);
    void readRouting(const CoreAnsx& item);
    bool crtol(Overrides& overrides, const CoreAnsx& item);    // reads fixed values from an item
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
    std::multimap<CoreAnsx, Model> models;       // models by name; of several with one name, the last counts
    std::vector<Overrides> overrides;            // the first serves models without overrides of their own
    std::multimap<CoreAnsx, CoreAnsx> routes;    // output whose value a control takes, by the control's name

    // A stretch of sound.
    struct Window {
        std::array<std::vector<double>, 2> channels;
        int rate = 0;
        void size(int newRate, long frames);
        long frames() const { return static_cast<long>(channels[0].size()); }
    };
    // What the audio thread uses: it fills one window after the other. `feeding` guards this record; other
    // threads hold that lock only for a moment.
    struct Feed {
        // The window being filled, the best window of this period, and the window for the next prediction.
        Window running, best, prediction;
        long position = 0;
        int windowOfPeriod = 0;
        int active = 0;            // samples above the threshold in `running`
        int mostActive = 0;        // highest `active` of this period's windows
        bool pending = false;      // `best` hasn't gone to `prediction` yet
        bool available = false;    // a window has gone to `prediction`
        bool fresh = false;        // no prediction has used the window in `prediction` yet
        bool eager = true;         // `best` goes to `prediction` at once, not only at the end of the period
    };
    void hear(const void* const (&rows)[2], long first, long frames, bool doubles);
    void endWindow();

    CoreSmph feeding;
    Feed feed;

    CoreSmph predicting;    // taken before `feeding`, and held for a whole prediction
    Window heard;           // the window that the last prediction used
    std::unique_ptr<CoreFsys> archive;
    CoreDlir runner;
    size_t chosenOverrides = 0;
    bool ready = false;
};
