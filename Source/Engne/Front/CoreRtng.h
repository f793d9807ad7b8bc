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
// A chain reads one buffer of its stage's level and writes one of the next. Chains that name the same buffer
// are connected by it: the first that writes it replaces what it held, the others add to it. Routes mix
// further buffers into a chain's input before the chain runs.
//
// A graph is made by map__ and then optmz. From then on it only plays: when chains or their routes change,
// another one takes its place.
class CoreRtng {
public:
    // A chain of the engine, which owns both. The commands go first.
    struct PROCESSLOC {
        CoreSptr<CorePrct> processor;
        CoreSptr<CoreTprc> commands;
        bool mixes = false;       // its setup asks for mix cycles
        bool includes = false;    // the chains before it play the setup that its program names
    };
    using Chains = std::vector<std::unique_ptr<PROCESSLOC>>;

    // A channel function on the way into a chain.
    struct Route {
        const CoreCfun* function = nullptr;
        int from = 0;    // an entry of the stage before, by its output; in stage 0 one of that, by its input
        CoreCfun::Parameters parameters;

        bool operator==(const Route&) const = default;
    };
    struct Placement {
        int stage = 0;
        int input = 0, output = 0;     // buffers; below 0 one that nobody else reaches
        int channels = 0;              // above 0 the first stage gets a copy of the host's input
        bool forceInternal = false;    // what its stage puts out stays out of the host's memory
        bool ghost = false;            // it only lets time pass
        bool trueDummy = false;        // it hands on two channels as they are
        std::vector<Route> routes;

        bool operator==(const Placement&) const = default;
    };

    CoreRtng(CoreSptr<CorePool> pool, const Chains& chains, long longestBlock = 0);

    void map__(CorePrct& processor, Placement placement);
    void optmz();    // connects what map__ has placed
    // Another graph takes this one's place. While sound runs, this one fades out before, and the next one in,
    // once its sound has come through.
    bool sameAs(const CoreRtng& other) const;       // then nobody hears the change
    void fadeOut();                                 // returns when it has ended, or when no blocks come
    void takeOver(CoreRtng& before);                // its mute and bypass, when no block runs any more
    long blocks() const { return longestBlock; }    // that have come so far: shorter ones need no new memory

    // The audio thread. Chains change the host's input where that saves a buffer. The block says how many
    // channels are processed; chains that read the host's input get as many as the host has, unless that is
    // 0.
    void prcsg(const HostBlock& host, short hostChannels);
    // Every chain once, one after the other, without the graph. Engines have no use for it.
    void prcss(const HostBlock& host);

    bool plays() const { return !muted && !stages.empty(); }
    void setsm(bool on) { muted = on; }
    void setsb(bool on) { bypassed = on; }    // the input comes out as late as it would otherwise

    // The delay in samples. Of each stage the first chain counts. Measuring it tells the chains what is
    // behind them.
    long getdg();
    long getdc() const;         // of prcss
    long getdd(bool staged);    // as it was measured last, unless that was 0

private:
    struct CoreBflc {    // a buffer
        enum Memory { own, hostInput, hostOutput };

        int level, index;
        int channels = 4;
        Memory memory = own;
        bool readsHost = false;    // a chain of the first stage reads it
        bool written = false;      // by a chain, or with the host's input; otherwise only routes fill it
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
        std::vector<RouteSource> routes;    // those that lead from somewhere
        long delays[2] = {-1, -1};          // that the chain was told: with its own stage, and behind it
    };
    using Stage = std::vector<CoreGdlc>;

    // The rows of samples that a block finds in a buffer.
    struct Rows {
        void* const* rows;
        int count;
    };
    struct Pass {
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
    void provide(CoreBflc& buffer);    // with memory of its own
    void delayBypass(long samples);

    Pass begin(const HostBlock& host, short hostChannels);
    static bool sharesRows(const Pass& pass);
    Rows copyInput(const Pass& pass, CoreBflc& buffer);
    void run(const CoreGdlc& entry, const Pass& pass);
    static void apply(const CoreCfun& function, Rows from, Rows to, int channels, const Pass& pass,
                      const CoreCfun::Parameters* parameters = nullptr);
    Rows getrb(CoreBflc& buffer, const Pass& pass);
    void bypss(const HostBlock& host);

    // The sound while graphs change.
    struct Fade {
        static constexpr long length = 1024;    // frames

        bool isOver() const { return !out && waiting == 0 && position == length; }
        template <class Sample>
        void apply(const HostBlock& host);

        std::atomic<bool> out = false;
        CoreTevn ended;
        long waiting = 0;    // frames before it comes in
        long position = length;
    };

    const CoreSptr<CorePool> pool;
    const Chains& chains;
    const CoreCfun& copies = *DataCfun().getgf("true dummy replacing");
    const CoreCfun& adds = *DataCfun().getgf("true dummy sum");

    std::vector<Stage> stages;
    std::deque<CoreBflc> buffers;
    CoreGdlc* outputEntry = nullptr;    // the first that writes the host's output
    CoreBflc* inputCopy = nullptr;      // of the first stage, if it wants one
    bool needsOwnInput = false;         // something is read after something else was written
    CoreBflc ownInput{.level = 0, .index = -1};
    std::atomic<long> longestBlock;

    CoreSmph lock;    // held by a block
    std::atomic<bool> muted = false, bypassed = false;
    CoreDlys bypassDelay;    // hears every block, so that a bypass can begin at any time
    long bypassSamples = -1;
    Fade fade;

    CoreSmph measuring;
    std::atomic<long> delay = -1;    // as it was measured last
};
