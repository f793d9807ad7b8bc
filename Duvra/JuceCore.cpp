// The parts of the JUCE core module that its JSON parser needs. The whole module takes ten times as long
// to build, needs more libraries, and raises the host's limit of open files when it is loaded.
#include <juce_core/juce_core.h>

#include <cstdarg>
#include <locale>

#include <juce_core/text/juce_CharacterFunctions.cpp>
#include <juce_core/text/juce_String.cpp>

#include <juce_core/text/juce_Identifier.cpp>
#include <juce_core/text/juce_StringArray.cpp>
#include <juce_core/text/juce_StringPool.cpp>

#include <juce_core/containers/juce_ArrayBase.cpp>
#include <juce_core/containers/juce_NamedValueSet.cpp>
#include <juce_core/containers/juce_Variant.cpp>

#include <juce_core/javascript/juce_JSON.cpp>

#include <juce_core/containers/juce_DynamicObject.cpp>
#include <juce_core/memory/juce_MemoryBlock.cpp>
#include <juce_core/misc/juce_Result.cpp>
#include <juce_core/streams/juce_MemoryOutputStream.cpp>
#include <juce_core/streams/juce_OutputStream.cpp>

// The system functions that these parts of JUCE call.
namespace juce {

CriticalSection::CriticalSection() noexcept
{
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutex_init(&lock, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

CriticalSection::~CriticalSection() noexcept
{
    pthread_mutex_destroy(&lock);
}

void CriticalSection::enter() const noexcept
{
    pthread_mutex_lock(&lock);
}

void CriticalSection::exit() const noexcept
{
    pthread_mutex_unlock(&lock);
}

uint32 Time::getApproximateMillisecondCounter() noexcept
{
    using namespace std::chrono;
    return static_cast<uint32>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

// The JUCE headers refer to this function to check that all files that include them have the same settings.
this_will_fail_to_link_if_some_of_your_compile_units_are_built_in_release_mode::
    this_will_fail_to_link_if_some_of_your_compile_units_are_built_in_release_mode() noexcept
{
}

}
