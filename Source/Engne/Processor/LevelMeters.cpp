#include "LevelMeters.h"

LevelMeters::LevelMeters(const CoreSptr<CorePool>& pool)
{
    for (int place = 0; place < places; ++place)
        followers.emplace_back(pool);
}

void LevelMeters::publish()
{
    for (size_t place = 0; displayed && place < levels.size(); ++place) {
        followers[place].updte(false);
        levels[place] = followers[place].getdb();
    }
}
