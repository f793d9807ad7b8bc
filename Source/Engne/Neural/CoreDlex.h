#pragma once

#include "CoreDlir.h"
#include "CoreXml_.h"
#include "FeatureImage.h"

#include <map>

// Predicts a program's controls from the engine's input. During playback, keeps the window of input with the
// most active samples. On request, a neural model processes that window, and its outputs become the text of a
// program.
//
// One archive contains the models, their code and the names of their outputs. If the archive can't be read,
// isvld returns false, and the object does nothing.
class CoreDlex {
public:
    // Samples above `threshold`, in dB, are active. In each period, the search for the most active window
    // begins again.
    CoreDlex(const CoreAnsx& archive, int threshold, int periodMicroseconds, CoreSptr<CoreDlmg> manager);
    ~CoreDlex() { close(); }

    bool isvld() const { return valid; }
    void close();    // waits for a running prediction, then unloads the model

    // Takes the input of a block. Called by the audio thread, so it never waits.
    template <class Block>
    void prcss(const Block& block)
    {
        const auto& in = block.inputs;
        const void* const rows[] = {in.rows[0], in.rows[in.channels >= 2 ? 1 : 0]};
        hear(rows, in.first, block.frames, in.doubles);
    }
    void setrt(int rate);    // sets the sample rate in Hz; if it changes, discards the input so far

    // Loads a model by its name. Returns false on failure, or if there was no window with active samples yet.
    bool loadm(const CoreAnsx& model);
    CoreAnsx prdct();    // predicts the controls; returns them as a program's text, empty on failure

    static constexpr const char* sCromname = "ROM.XML";    // archive item that describes the other items
    // Returns the names of all items that a DLSETUP element refers to.
    static std::vector<CoreAnsx> itemsOf(const CoreNode& setup);

private:
    using Overrides = std::multimap<CoreAnsx, double>;    // fixed values of controls, by name
    struct Model {
        CoreAnsx data;           // name of the archive item with the model
        size_t overrides = 0;    // index in CoreDlex::overrides
    };

    // Setting up
    void read(const CoreAnsx& path, int threshold, int periodMicroseconds);
    CoreXml_ document(const CoreAnsx& item);
    void readModels(const CoreNode& list);
    void readRouting(const CoreAnsx& item);
    bool crtol(Overrides& overrides, const CoreAnsx& item);    // reads fixed values of controls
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
    std::multimap<CoreAnsx, Model> models;    // by name; if several have the same name, the last is used
    // Fixed values of controls. Models that bring no such values use element 0.
    std::vector<Overrides> overrides;
    std::multimap<CoreAnsx, CoreAnsx> routes;    // for each routed control, the output that sets it

    // A stretch of sound.
    struct Window {
        std::array<std::vector<double>, 2> channels;
        int rate = 0;
        void size(int newRate, long frames);
        long frames() const { return static_cast<long>(channels[0].size()); }
    };
    // Data of the audio thread, which fills one window after the other. The lock `feeding` guards this
    // record; other threads hold that lock only for a moment.
    struct Feed {
        // The window being filled, the best window of this period, and the window for the next prediction.
        Window running, best, prediction;
        long position = 0;
        int windowOfPeriod = 0;
        int active = 0;            // number of samples above the threshold in `running`
        int mostActive = 0;        // highest `active` of this period's windows
        bool pending = false;      // whether `best` still has to be moved to `prediction`
        bool available = false;    // whether a window has been moved to `prediction`
        bool fresh = false;        // whether no prediction has used the window in `prediction` yet
        bool eager = true;         // whether `best` can move to `prediction` before the period ends
    };
    void hear(const void* const (&rows)[2], long first, long frames, bool doubles);
    void endWindow();

    CoreSmph feeding;
    Feed feed;

    CoreSmph predicting;    // lock this before `feeding`; held for a whole prediction
    Window heard;           // the window that the last prediction used
    std::unique_ptr<CoreFsys> archive;
    CoreDlir runner;
    size_t chosenOverrides = 0;
    bool ready = false;
};
