#pragma once

#include "CoreDlbf.h"
#include "CoreEvfb.h"
#include "CoreFltr.h"
#include "CoreParm.h"
#include "LevelTracker.h"
#include "Levels.h"
#include "NoValue.h"
#include "UnitTime.h"

struct FollowerType;

// An envelope follower: turns samples into a slowly moving level, where 1 is full scale. A program's follower
// also writes the level into a source. The processor's meters are followers without a program.
//
// It isn't thread-safe: the caller keeps configuring apart from feeding and updating.
class CoreEnvf {
public:
    // Factor from seconds to the unipolar values of `enableeatertks`.
    static constexpr double dCksfactor = 0.001;

    // The settings, as in an EVF section of a program; times are in samples. A source that is named "OFF", or
    // has no name, isn't in use.
    struct Settings {
        int exponent = 0;    // the type: 9 is off, and 38 to 57 have a detector object (CoreEvfb)
        double rate = 44100;

        UnitTime tminattack, tmaxattack;
        CoreAnsx attackname = {};    // source that moves the attack time from `tminattack` to `tmaxattack`
        UnitTime tminrelease, tmaxrelease;
        CoreAnsx releasename{};

        double balance = 0;                   // 0 follows the input, 1 the output, below 0 their sum
        double stereobalance = 0.5;           // 0 follows the left channel, 1 the right
        double inputadjust = 0;               // decibels
        double conditionalinputadjust = 0;    // decibels; some setups take it in place of `inputadjust`
        CoreAnsx sourcename = "OFF";          // source that is followed in place of the sound
        bool sidechain = false;               // hears the side chain, if there is one

        double adjust = 0;       // decibels, taken off the level
        double smooth = 0;       // width of the knee of types 31, 32 and 34 to 37
        double overshoot = 0;    // how far types 7 and 33 aim beyond their input
        int order = 1;           // number of stages, 1 to 6, of types 7 and 31 to 37
        // Shortest runs that ChargeCounter counts. The second is also a release time of types 32, 35 and 37.
        UnitTime tminchargeattack, tminchargerelease;

        CoreAnsx busbalancename = "OFF";    // source that receives the magnitude of the last sample
        CoreAnsx dattackname = "OFF", dreleasename = "OFF";    // coefficient sources, in place of the times
        CoreAnsx oattackname = "OFF", oreleasename = "OFF";    // level sources; need `enableeatert`
        bool enableeatert = false;      // writes estimated times of attack and release into sources
        bool enableeatertks = false;    // writes the times of ChargeCounter in place of the estimates

        CoreAnsx filtername = "OFF";    // source that sweeps the side filter up to `filterfrequency`
        int filtertype = 0;
        double filterfrequency = 0;
        int filterorder = 0;

        // `routingdirect` delays the input, and doesn't take the root of a squared level. With
        // `routingdirectreversed`, getrd reads 1 - level.
        bool routingdirect = false, routingdirectreversed = false;
        long directdelay = 0;      // delay for `routingdirect`, in samples
        long reverseddelay = 0;    // replaces `directdelay` if `balance` is 1

        static bool names(const CoreAnsx& source) { return hasValue(source) && source != DataSrce::sCoff; }
        bool dsources() const { return names(dattackname) || names(dreleasename); }
        bool osources() const { return names(oattackname) && names(oreleasename); }
    };

    struct Outputs {
        CoreSptr<CoreSrce> level, attackTime, releaseTime, count;
    };

    explicit CoreEnvf(CoreSptr<CorePool> pool);    // makes a follower without a program
    CoreEnvf(CoreSptr<CorePool> pool, CoreSptr<DataSrce> sources, Outputs outputs);
    CoreEnvf(const CoreEnvf&) = default;    // the copy has no detector object and no delay line

    // Configuration. After changes through `settings`, call `rfrvl`.
    void setvl(const Settings& newSettings);
    void setvl();    // switches the follower off, with default settings
    // Sets the times of a follower without a program, in samples. With `timesOnly`, a detector object stays,
    // and the type's time factor doesn't count.
    void setvl(long minAttack, long maxAttack, long minRelease, long maxRelease, bool timesOnly);
    Settings& settings() { return current; }
    void rfrvl() { setvl(Settings(current)); }
    // Starts from silence. A detector object goes on measuring, unless `detectorToo`.
    void restart(bool detectorToo);
    void setrt(int rate);                                             // sets the sample rate; the times stay
    const CoreSptr<CoreParm>& getat() const { return attackTime; }    // null without a program
    const CoreSptr<CoreParm>& getrl() const { return releaseTime; }

    // Running
    bool valid() const { return running; }
    bool isQuiet() const;    // returns false while a sound still holds the level up
    bool measuresLong() const { return own.detector != nullptr; }    // returns whether a detector object runs
    // Takes a sample of each channel, or of the source that is followed in place of the sound. `skipFilter`
    // leaves out the side filter.
    void setsi(double inputLeft, double inputRight, double outputLeft, double outputRight, bool skipFilter);
    // Takes a sample of each channel, even if a source is followed.
    void setei(double inputLeft, double inputRight, double outputLeft, double outputRight);
    void setfi(double sample);    // takes a sample that is already mixed
    void prcsn();                 // processes the queued samples; also called when the queue is full
    // Computes the level; called once per update period. `force` takes the root of a squared level, also with
    // direct routing.
    void updte(bool force);
    void settle();               // makes the next update take a followed source's value at once
    void chrgv(double level);    // sets the level, before the type's root and gain
    void chrge(bool full) { chrgv(full ? 1 : 0); }

    // The level
    double getou() const { return output; }
    double getdb() const { return decibelsOf(output); }
    double getrd() const { return decibelsOf(current.routingdirectreversed ? 1 - output : output); }
    double getbl() const { return toBipolar(output); }

private:
    static constexpr int batchSize = 16;

    void setUpTracker();
    void setUpInput();
    void makeDetector();
    void bindSources();
    void feedDetector();
    void setCoefficients();
    void followTimes();
    double trackedLevel(bool convert);
    void publish();

    struct Mix {
        double input = 0, output = 0;
        double left = 1, right = 1;
    };
    // The sources that the settings name; null if not in use.
    struct Bound {
        CoreSptr<CoreSrce> input, busBalance, filter;
        CoreSptr<CoreSrce> attackCoefficient, releaseCoefficient;
        CoreSptr<CoreSrce> attackLevel, releaseLevel;
    };
    struct TimeRange {
        TimeRange(double from = 1, double to = 1);
        double shortest, longest;
    };
    // Members that aren't copied with the follower.
    struct Own {
        Own() = default;
        Own(const Own&) {}

        std::unique_ptr<CoreEvfb> detector;
        CoreArpl<float> block;    // the samples that the detector gets next
        int collected = 0;
        int step = 1;    // the detector takes a multiple of this many samples
        std::unique_ptr<CoreDlbf> sideDelay;
    };

    CoreSptr<CorePool> pool;
    CoreSptr<DataSrce> sources;    // null without a program
    Outputs outputs;
    CoreSptr<CoreParm> attackTime, releaseTime;

    Settings current;
    const FollowerType* type;
    bool running = false;
    Mix mix;
    Bound bound;
    TimeRange attackRange, releaseRange;
    double adjustGain = 1;

    std::array<double, batchSize> batch{};    // samples that wait for `tracker`; unused with a detector
    int queued = 0;
    Own own;
    CoreFltr sideFilter{8};
    bool filterSkipped = false;

    LevelTracker tracker;
    double lastAttack = 0, lastRelease = 0;    // the time constants from which the coefficients were made
    double lastMagnitude = 0;
    double savedInput = 0;    // tracker.lastInput when `enableeatert` last wrote its times
    double output = 0;
};

inline void CoreEnvf::setsi(double inputLeft, double inputRight, double outputLeft, double outputRight,
                            bool skipFilter)
{
    filterSkipped = skipFilter;
    if (bound.input)
        setfi(toUnipolar(bound.input->getvl()));
    else
        setei(inputLeft, inputRight, outputLeft, outputRight);
}

inline void CoreEnvf::setei(double inputLeft, double inputRight, double outputLeft, double outputRight)
{
    setfi((outputLeft * mix.output + inputLeft * mix.input) * mix.left +
          (outputRight * mix.output + inputRight * mix.input) * mix.right);
}

inline void CoreEnvf::setfi(double sample)
{
    if (!running)
        return;

    const double magnitude = std::abs(sample);
    if (!(magnitude > 1e-150 && magnitude <= 1e18))    // keeps squares finite and not subnormal
        sample = 0;
    if (own.sideDelay)
        own.sideDelay->prcss(sample);

    if (own.detector) {
        own.block[own.collected++] = static_cast<float>(sample);
        if (own.collected == own.block.size())
            prcsn();
    } else {
        batch[queued++] = sample;
        if (queued == batchSize)
            prcsn();
    }
}
