#include "CoreXutl.h"

#include "CoreLog_.h"
#include "Files.h"

#include <chrono>
#include <cstdlib>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

void CoreXutl::sleep(int milliseconds)
{
    if (milliseconds > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    else
        std::this_thread::yield();
}

double CoreXutl::ttime()
{
    const std::chrono::duration<double> seconds = std::chrono::system_clock::now().time_since_epoch();
    return seconds.count() / CoreLog_::dVsecondsperday;
}

int CoreXutl::getpi()
{
    return ::getpid();
}

unsigned long CoreXutl::getti()
{
    return ::gettid();
}

int CoreXutl::crdir(const CoreAnsx& path)
{
    return ::mkdir(existingPath(path).c_str(), 0775);
}

bool CoreXutl::delfl(const CoreAnsx& path)
{
    return !isFolder(path) && ::unlink(existingPath(path).c_str()) == 0;
}

bool CoreXutl::ispvl(const CoreAnsx& path)
{
    return isFolder(path);
}

CoreAnsx CoreXutl::getus(bool home)
{
    return std::getenv(home ? "HOME" : "USER");
}
