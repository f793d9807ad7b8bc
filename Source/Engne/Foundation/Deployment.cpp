#include "Deployment.h"

Deployment& Deployment::settings()
{
    static Deployment deployment;
    return deployment;
}
