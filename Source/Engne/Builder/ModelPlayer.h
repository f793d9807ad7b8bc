#pragma once

#include "DrivenFollower.h"
#include "StepTable.h"

#include <array>
#include <limits>

// Plays a signal through a model, sample by sample. For each sample, the caller looks up the times at the
// follower's level, sets them, and calls prcss.
struct ModelPlayer {
    struct Setup {
        int rate = 0;
        double levelOffset = 0;    // decibels, added to the follower's level when a gain is looked up
        int type = 0;              // type of the follower
        bool timescale = false;    // the model's times are in thousands of seconds
    };

    class Time {
    public:
        Time(CoreSrce& source, double samplesPerUnit) : source(source), samplesPerUnit(samplesPerUnit) {}

        void set(double time)
        {
            if (time == current)
                return;
            current = time;
            DrivenFollower::settm(source, time * samplesPerUnit);
        }

    private:
        CoreSrce& source;
        const double samplesPerUnit;
        double current = std::numeric_limits<double>::quiet_NaN();
    };

    ModelPlayer(const CoreSptr<CorePool>& pool, const CoreDysm& model, const Setup& setup)
        : tables{StepTable(model.steps[0]), StepTable(model.steps[1]), StepTable(model.steps[2])},
          levelOffset(setup.levelOffset), driven(pool, setup.type, setup.rate),
          attack(*driven.attack, DrivenFollower::samplesPerUnit(setup.rate, setup.timescale)),
          release(*driven.release, DrivenFollower::samplesPerUnit(setup.rate, setup.timescale))
    {
        driven.follower.chrge(false);
    }

    double level() const { return driven.follower.getou(); }
    double gainAt(double level) const
    {
        return tables[CoreDysm::iCrawvca].between(decibelsOf(level) + levelOffset);
    }
    // Returns the sample with the present gain. The follower only hears the sample with its next update, so
    // the gain still depends on earlier samples.
    double prcss(double sample)
    {
        driven.follower.updte(false);
        driven.follower.setfi(sample);
        return sample * gainAt(level());
    }

    std::array<StepTable, 3> tables;    // the model's lists, by their index in CoreDysm::steps
    const double levelOffset;
    DrivenFollower driven;
    Time attack, release;
};
