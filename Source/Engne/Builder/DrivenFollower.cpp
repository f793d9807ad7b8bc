/*
 * Connects an envelope follower to two modulation sources, from which it reads its attack and
 * release times, and converts times in samples to the values of these sources.
 */
#include "DrivenFollower.h"

DrivenFollower::DrivenFollower(const CoreSptr<CorePool>& pool, int type, int rate)
    : follower(
          pool, sources,
          {sources->getsc("ENV1"), sources->getsc("EAT1"), sources->getsc("ERT1"), sources->getsc("ECT1")})
{
    follower.setvl({.exponent = type,
                    .rate = static_cast<double>(rate),
                    .balance = -1,
                    .dattackname = attack->getky(),
                    .dreleasename = release->getky(),
                    .enableeatertks = true});
}

void DrivenFollower::settm(CoreSrce& source, double samples)
{
    // With 0 samples the quotient is minus infinity and the coefficient 0, so an immediate
    // response needs no case of its own.
    const double coefficient = std::exp(-1 / samples);
    // The source's value −1 stands for a coefficient of 0.5, and 0 for a coefficient of 1.
    source.setvl(2 * CoreButl::flush(coefficient - 0.5) - 1);
}
