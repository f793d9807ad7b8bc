#pragma once

#include "DrivenFollower.h"
#include "LevelTable.h"

#include <array>
#include <limits>

// Plays a signal through a model, sample by sample. For each sample, the caller must look up the attack and
// release times at the follower's level, set them, and call prcss.
struct ModelPlayer {
    struct Setup {
        int rate = 0;
        double levelOffset = 0;    // decibels, added to the follower's level before its gain is looked up
        int type = 0;              // type of the follower
        bool timescale = false;    // whether the model's times are in units of 1000 seconds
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
        : tables{LevelTable(model.lists[0]), LevelTable(model.lists[1]), LevelTable(model.lists[2])},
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
    // Returns the sample multiplied by the current gain. This gain depends on earlier samples only, because
    // the follower processes the new sample in its next update.
    double prcss(double sample)
    {
        driven.follower.updte(false);
        driven.follower.setfi(sample);
        return sample * gainAt(level());
    }

    std::array<LevelTable, 3> tables;    // copies of the model's lists, with the indices of CoreDysm::lists
    const double levelOffset;
    DrivenFollower driven;
    Time attack, release;
};
