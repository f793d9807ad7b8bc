#pragma once

#include "CoreCfun.h"
#include "CoreDlbf.h"
#include "CoreTevn.h"
#include "CoreTprc.h"

#include <deque>
#include <memory>

// The routing graph, which passes a block through the chains of an engine, layer by layer. The chains of a
// layer play side by side.
//
//     level 0               level 1               level 2         the last level
//     the host's input  ->  buffers           ->  buffers     ->  the host's output
//                 layer 0               layer 1           layer 2
//
// A chain reads one buffer of its layer's level, and writes one of the next level. Chains that name the same
// buffer are connected. The first chain that writes the buffer replaces its content, and the others add to
// it. Routes mix further buffers into a chain's input before the chain runs.
//
// To build a graph, call map__ for each chain, then optmz. When chains or their routes change, a new graph
// replaces the old one.
class CoreRtng {
public:
    // A chain of the engine: a processor that plays one program. `commands` runs the processor's commands on
    // another thread, so it must be destroyed before `processor`.
    struct PROCESSLOC {
        CoreSptr<CorePrct> processor;
        CoreSptr<CoreTprc> commands;
        bool mixes = false;       // whether changes of sliders also update this chain's program
        bool includes = false;    // whether the other chains were created for this chain's program
    };
    using Chains = std::vector<std::unique_ptr<PROCESSLOC>>;

    // Mixes a buffer into the input of a chain. `function` can also scale or exchange the channels.
    struct Route {
        const CoreCfun* function = nullptr;
        // Index of the source, a chain of the previous layer, whose output is mixed in. In layer 0, the
        // source is a chain of the same layer, and its input is mixed in.
        int from = 0;
        CoreCfun::Parameters parameters;

        bool operator==(const Route&) const = default;
    };
    struct Placement {
        int layer = 0;
        int input = 0, output = 0;    // indices of the chain's buffers; below 0: a buffer of its own
        // Number of channels that the chain's buffers need. In the first layer, a chain with 0 reads the
        // host's input directly. If the layer's first chain has a number above 0, its input buffer receives a
        // copy.
        int channels = 0;
        // Whether the output of the chain's layer must not overwrite the host's input. Only the value of a
        // layer's first chain is used.
        bool forceInternal = false;
        bool ghost = false;        // whether the chain is silent; its program's modulation still runs
        bool trueDummy = false;    // whether the chain passes two channels through unchanged
        std::vector<Route> routes;

        bool operator==(const Placement&) const = default;
    };

    // `longestBlock`: length of the longest block in the previous graph, in samples. Memory for such a block
    // is allocated before the new graph plays.
    CoreRtng(CoreSptr<CorePool> pool, const Chains& chains, long longestBlock = 0);

    void map__(CorePrct& processor, Placement placement);    // adds a chain
    void optmz();    // connects the chains; call this after the last map__
    // These operations help to replace a graph while sound plays. The old graph fades out. The new graph
    // fades in after its latency.
    bool sameAs(const CoreRtng& other) const;    // returns whether both graphs sound the same
    void fadeOut();    // fades out, and waits for the end of the fade, at most 200 ms
    // Copies the mute, the bypass and the state of the fade from the old graph, `before`. No block may be
    // processed during this call.
    void takeOver(CoreRtng& before);
    long blocks() const { return longestBlock; }    // returns the longest block's length so far, in samples

    // Processes a block, on the audio thread. Chains may overwrite the host's input. `host.inputs` has the
    // number of channels to process. If `hostChannels` isn't 0, it replaces this number in layer 0.
    void prcsg(const HostBlock& host, short hostChannels);
    // Processes a block by all chains, one after the other, without the graph. Engines don't use this.
    void prcss(const HostBlock& host);

    bool plays() const { return !muted && !layers.empty(); }
    void setsm(bool on) { muted = on; }
    void setsb(bool on) { bypassed = on; }    // bypasses all chains; the latency stays the same

    // getdg measures and returns the graph's latency in samples: the sum over the first chain of each layer.
    // It also passes each chain the latency of the layers after it.
    long getdg();
    long getdc() const;    // returns the latency of prcss: the sum over all chains
    // Returns the last measured latency, if it is above 0. Otherwise measures it again: by getdg if
    // `byLayers`, or else by getdc.
    long getdd(bool byLayers);

private:
    struct CoreBflc {    // a buffer
        enum Memory { own, hostInput, hostOutput };

        int level, index;
        int channels = 4;
        Memory memory = own;
        bool readByFirstLayer = false;
        bool written = false;    // true: chains or the host's input fill this buffer; false: only routes do
        std::optional<CoreWave> samples;
    };
    struct RouteSource {
        Route route;
        CoreBflc* buffer;
    };
    struct CoreGdlc {    // a chain in its layer
        CorePrct* processor;
        Placement placement;
        CoreBflc* input;
        CoreBflc* output;
        bool replacing = false;
        std::vector<RouteSource> routes;    // routes whose source chain exists
        // Latencies last passed to the chain, in samples. [0]: of its own layer and all later layers; [1]: of
        // the later layers only.
        long delays[2] = {-1, -1};
    };
    using Layer = std::vector<CoreGdlc>;

    // The rows of samples in a buffer, one for each channel.
    struct Rows {
        void* const* rows;
        int count;
    };
    struct Pass {    // a block that the graph is processing
        const HostBlock& host;
        int channels, hostChannels;
        std::array<void*, 4> inputs{};
        int inputCount = 0;
        std::array<void*, 2> outputs{};

        int channelsOf(const CoreBflc& buffer) const;
    };

    CoreBflc* getbf(int level, int index);
    CoreBflc* findBuffer(int level, int index);
    void connect(size_t layer);
    void connectRoutes(size_t layer);
    static bool readsHostMemory(const CoreGdlc& entry);
    void provide(CoreBflc& buffer);    // allocates memory for the longest block so far
    void delayBypass(long samples);    // sets the latency of the bypass

    Pass begin(const HostBlock& host, short hostChannels);
    static bool sharesRows(const Pass& pass);
    Rows copyInput(const Pass& pass, CoreBflc& buffer);
    void run(const CoreGdlc& entry, const Pass& pass);
    static void apply(const CoreCfun& function, Rows from, Rows to, int channels, const Pass& pass,
                      const CoreCfun::Parameters* parameters = nullptr);
    Rows getrb(CoreBflc& buffer, const Pass& pass);
    void bypss(const HostBlock& host);

    // The fade of the output while one graph replaces another.
    struct Fade {
        static constexpr long length = 1024;    // frames

        bool isOver() const { return !out && waiting == 0 && position == length; }
        template <class Sample>
        void apply(const HostBlock& host);

        std::atomic<bool> out = false;
        CoreTevn ended;
        long waiting = 0;    // frames until the fade-in begins
        long position = length;
    };

    const CoreSptr<CorePool> pool;
    const Chains& chains;
    const CoreCfun& copies = *DataCfun().getgf("true dummy replacing");
    const CoreCfun& adds = *DataCfun().getgf("true dummy sum");

    std::vector<Layer> layers;
    std::deque<CoreBflc> buffers;
    CoreGdlc* outputEntry = nullptr;    // the first chain that writes the host's output
    CoreBflc* inputCopy = nullptr;      // the host's input, copied for layer 0; null: no copy needed
    // True if several chains play, or if a chain has routes. Then the input is copied if any of the host's
    // inputs and outputs share memory.
    bool needsOwnInput = false;
    CoreBflc ownInput{.level = 0, .index = -1};
    std::atomic<long> longestBlock;

    CoreSmph lock;    // held while a block is processed
    std::atomic<bool> muted = false, bypassed = false;
    CoreDlys bypassDelay;       // receives the input even without a bypass, as one can begin at any time
    long bypassSamples = -1;    // length of `bypassDelay`; -1: not set yet
    Fade fade;

    CoreSmph measuring;
    std::atomic<long> delay = -1;    // last measured latency, in samples; -1: not measured yet
};
