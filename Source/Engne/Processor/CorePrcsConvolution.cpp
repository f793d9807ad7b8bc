#include "CorePrcs.h"

void CorePrcs::setcf(short section)
{
    command(Command::deleteBank, section);
    command(Command::deletePlan, section);
    convolution.sections[section].engine->set__();
    convolution.sections[section].choice = -1;
}

void CorePrcs::setpo(long offset)
{
    convolution.offset = offset;
    rings.ahead = std::max(programRoom - offset, 0L);
}
