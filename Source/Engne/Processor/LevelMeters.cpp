#include "LevelMeters.h"

LevelMeters::LevelMeters(const CoreSptr<CorePool>& pool)
{
    for (int place = 0; place < places; ++place)
        followers.emplace_back(pool);
}

void LevelMeters::feed(Place place, const double* samples, long count)
{
    CoreEnvf& follower = followers[place];
    for (long i = 0; follower.valid() && i < count; ++i)
        follower.setfi(samples[i]);
}

void LevelMeters::feed(Place place, Stereo samples, long count)
{
    CoreEnvf& follower = followers[place];
    for (long i = 0; follower.valid() && i < count; ++i)
        follower.setfi((samples.left[i] + samples.right[i]) * 0.5);
}

void LevelMeters::publish()
{
    for (size_t place = 0; displayed && place < levels.size(); ++place) {
        followers[place].updte(false);
        levels[place] = followers[place].getdb();
    }
}
