#pragma once

#include "CoreCfun.h"
#include "CoreDlbf.h"
#include "CoreTevn.h"
#include "CoreTprc.h"

#include <deque>
#include <memory>

// The routing graph: it leads a block through the chains of an engine, stage by stage.
//
//     level 0               level 1               level 2         the last level
//     the host's input  ->  buffers           ->  buffers     ->  the host's output
//                 stage 0               stage 1           stage 2
//
// A chain reads one buffer of its stage's level, and writes one of the next level. Chains that name the same
// buffer are connected: the first chain that writes the buffer replaces its content, the other chains add to
// the content. Routes mix further buffers into a chain's input before the chain runs.
//
// To build a graph, call map__ for each chain, then optmz. After that, the graph only plays: when chains or
// their routes change, another graph takes its place.
class CoreRtng {
public:
    // A chain of the engine. `commands` runs commands of `processor` on another thread, and so is destroyed
    // first.
    struct PROCESSLOC {
        CoreSptr<CorePrct> processor;
        CoreSptr<CoreTprc> commands;
        bool mixes = false;       // the setup asks for updates of the program when a slider moves
        bool includes = false;    // the chain's program is a plug-in, whose setup the earlier chains play
    };
    using Chains = std::vector<std::unique_ptr<PROCESSLOC>>;

    // A channel function that mixes a buffer into the input of a chain.
    struct Route {
        const CoreCfun* function = nullptr;
        // Index of the chain whose output is mixed in, in the stage before. In stage 0: index of the chain in
        // the same stage whose input is mixed in.
        int from = 0;
        CoreCfun::Parameters parameters;

        bool operator==(const Route&) const = default;
    };
    struct Placement {
        int stage = 0;
        int input = 0, output = 0;    // indices of buffers; below 0, equal indices don't connect chains
        // Channels that the chain's buffers need. Above 0 in stage 0: the chain doesn't read the host's
        // memory. If the chain is the first, it reads a copy of the host's input.
        int channels = 0;
        // Set for the first chain of a stage: the stage's output doesn't overwrite the host's input.
        bool forceInternal = false;
        bool ghost = false;        // the chain makes no sound, but time passes for its program
        bool trueDummy = false;    // the chain passes on two channels unchanged
        std::vector<Route> routes;

        bool operator==(const Placement&) const = default;
    };

    // `longestBlock`: longest block that the previous graph has processed, in samples. Memory for such a
    // block is allocated before the first block comes.
    CoreRtng(CoreSptr<CorePool> pool, const Chains& chains, long longestBlock = 0);

    void map__(CorePrct& processor, Placement placement);    // adds a chain
    void optmz();    // connects the chains; must follow the last map__
    // These operations replace a graph. While sound runs, the old graph fades out. The new graph fades in
    // after its latency, when its first sound comes.
    bool sameAs(const CoreRtng& other) const;    // returns whether both graphs sound the same
    void fadeOut();                              // fades out, and waits until that has ended, 200 ms at most
    // Takes over the mute, the bypass and the fade of the graph `before`. No block may run meanwhile.
    void takeOver(CoreRtng& before);
    long blocks() const { return longestBlock; }    // returns the longest block so far, in samples

    // Processes a block, on the audio thread. Chains may overwrite the host's input, which saves a buffer.
    // `host` says how many channels are processed. But chains of stage 0 process `hostChannels` channels,
    // unless `hostChannels` is 0.
    void prcsg(const HostBlock& host, short hostChannels);
    // Processes a block by all chains, one after the other, without the graph. Engines don't use this
    // operation.
    void prcss(const HostBlock& host);

    bool plays() const { return !muted && !stages.empty(); }
    void setsm(bool on) { muted = on; }
    void setsb(bool on) { bypassed = on; }    // bypasses all chains; the latency stays

    // getdg measures and returns the graph's latency in samples: the sum over the first chain of each stage.
    // It also tells each chain the latency of the stages that follow.
    long getdg();
    long getdc() const;    // returns the latency of prcss: the sum over all chains
    // Returns the last measured latency, if it is above 0. Otherwise measures it again: by getdg if `staged`,
    // or else by getdc.
    long getdd(bool staged);

private:
    struct CoreBflc {    // a buffer
        enum Memory { own, hostInput, hostOutput };

        int level, index;
        int channels = 4;
        Memory memory = own;
        bool readByFirstStage = false;
        bool written = false;    // a chain or the host's input fills this buffer; otherwise only routes do
        std::optional<CoreWave> samples;
    };
    struct RouteSource {
        Route route;
        CoreBflc* buffer;
    };
    struct CoreGdlc {    // a chain in its stage
        CorePrct* processor;
        Placement placement;
        CoreBflc* input;
        CoreBflc* output;
        bool replacing = false;
        std::vector<RouteSource> routes;    // routes whose source chain exists
        // Latencies that the chain was told last, in samples: of its own stage and all later ones, and of the
        // later stages alone.
        long delays[2] = {-1, -1};
    };
    using Stage = std::vector<CoreGdlc>;

    // The rows of samples in a buffer, one for each channel.
    struct Rows {
        void* const* rows;
        int count;
    };
    struct Pass {    // a block on its way through the graph
        const HostBlock& host;
        int channels, hostChannels;
        std::array<void*, 4> inputs{};
        int inputCount = 0;
        std::array<void*, 2> outputs{};

        int channelsOf(const CoreBflc& buffer) const;
    };

    CoreBflc* getbf(int level, int index);
    CoreBflc* findBuffer(int level, int index);
    void connect(size_t stage);
    void connectRoutes(size_t stage);
    static bool readsHostMemory(const CoreGdlc& entry);
    void provide(CoreBflc& buffer);    // makes room for the longest block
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
        long waiting = 0;    // frames until the fade in begins
        long position = length;
    };

    const CoreSptr<CorePool> pool;
    const Chains& chains;
    const CoreCfun& copies = *DataCfun().getgf("true dummy replacing");
    const CoreCfun& adds = *DataCfun().getgf("true dummy sum");

    std::vector<Stage> stages;
    std::deque<CoreBflc> buffers;
    CoreGdlc* outputEntry = nullptr;    // the first chain that writes the host's output
    CoreBflc* inputCopy = nullptr;      // the host's input, copied for stage 0; null: no copy needed
    bool needsOwnInput = false;         // whether inputs may be read after outputs were written
    CoreBflc ownInput{.level = 0, .index = -1};
    std::atomic<long> longestBlock;

    CoreSmph lock;    // held while a block is processed
    std::atomic<bool> muted = false, bypassed = false;
    CoreDlys bypassDelay;       // gets the input while chains play, too, as a bypass can begin at any time
    long bypassSamples = -1;    // length of `bypassDelay`; -1: not set yet
    Fade fade;

    CoreSmph measuring;
    std::atomic<long> delay = -1;    // last measured latency, in samples; -1: not measured yet
};
