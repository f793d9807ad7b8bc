#include "LevelMeters.h"

LevelMeters::LevelMeters(const CoreSptr<CorePool>& pool)
{
    for (int place = 0; place < places; ++place)
        followers.emplace_back(pool);
}

void LevelMeters::setmt(short newMode, int rate)
{
    mode = newMode;
    const auto samples = [rate](long milliseconds) { return CoreButl::tpfup(rate, milliseconds * 1000); };
    const auto meter = [&](int type, long attack, long release) {
        return CoreEnvf::Settings{.exponent = type,
                                  .rate = 1,
                                  .tminattack = samples(attack),
                                  .tminrelease = samples(release),
                                  .balance = -1,
                                  .filterorder = 2};
    };
    constexpr int peak = 2, slowRms = 4, trueRms = 8, pureVolume = 33;

    CoreEnvf::Settings channel = meter(newMode, 300, 300);
    if (newMode == peak)
        channel = meter(newMode, 60, 30);
    if (newMode == trueRms)
        channel = meter(newMode, 2000, 0);
    if (newMode == pureVolume) {
        channel.rate = rate;
        channel.overshoot = 0.1;
        channel.order = 2;
    }
    for (int place = 0; place < places; ++place)
        followers[place].setvl(place <= outputRight ? channel : meter(slowRms, 300, 300));
    displayed = newMode >= 0;
    patience = 2L * rate;
}

void LevelMeters::tell()
{
    // A source that nothing reads has two owners: the program's table and this object.
    constexpr long owners = 2;
    for (int place = 0; place < places; ++place) {
        bound[place] = sources[place].use_count() > owners;
        if (bound[place])
            followers[place].updte(false);
        sources[place]->setvl(source(Place(place)));
    }
}

void LevelMeters::feed(Place place, const double* samples, long count)
{
    CoreEnvf& follower = followers[place];
    const bool hears = isRead(place) && follower.valid();
    for (long i = 0; hears && i < count; ++i)
        follower.setfi(samples[i]);
}

void LevelMeters::feed(Place place, Stereo samples, long count)
{
    CoreEnvf& follower = followers[place];
    const bool hears = isRead(place) && follower.valid();
    for (long i = 0; hears && i < count; ++i)
        follower.setfi((samples.left[i] + samples.right[i]) * 0.5);
}

void LevelMeters::publish(long frames)
{
    listening = asked.exchange(false) ? patience : std::max(listening - frames, 0L);
    for (int place = 0; place < places; ++place) {
        CoreEnvf& follower = followers[place];
        if (bound[place])    // `tell` updates it, at times that don't depend on the host's blocks
            continue;
        if (isRead(Place(place)))
            follower.updte(false);
        else if (follower.getou() > 0)
            follower.chrgv(0);
    }
    show();
}

void LevelMeters::restart(bool detectorsToo)
{
    for (CoreEnvf& follower : followers)
        follower.restart(detectorsToo);
    show();
}

void LevelMeters::show()
{
    for (size_t place = 0; place < levels.size(); ++place)
        levels[place] = followers[place].getdb();
}
