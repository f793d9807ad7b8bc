#include "CoreFrtt.h"

#include "CoreDnrm.h"

CoreFrtt::CoreFrtt(CoreFrty& output, const CoreFflc& section, int partitionSize, int first, int end,
                   double turn, bool runThread)
    : CoreFrtn(output, section, partitionSize, first, end, turn, true), CoreTthh(true)
{
    threadsTransform.init_(2 * size);
    if (runThread)
        Resume();
}

CoreFrtt::~CoreFrtt()
{
    Terminate();
    productsWait.SetEvent();
    WaitFor();
}

void CoreFrtt::prcss(const double* input, int count, long done)
{
    CoreFrtn::prcss(input, count, done);
    wake();
}

void CoreFrtt::ahead(int samples)
{
    CoreFrtn::ahead(samples);
    wake();
}

void CoreFrtt::wake()
{
    if (hasProducts())
        productsWait.SetEvent();
}

void CoreFrtt::Execute()
{
    CoreDnrm quiet;
    while (!terminated)
        if (productsWait.WaitFor(iCwaitprecision))
            while (!terminated && pfunc(threadsTransform))
                ;
}
