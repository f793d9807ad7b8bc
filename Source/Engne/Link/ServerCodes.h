#pragma once

#include "Properties.h"

#include <span>

// Properties that the server itself answers, and the codes of the requests for them. The codes must not
// change, as other versions of clients and servers use them. Rows with a number in place of a name are for
// mixing consoles (CoreOriv).

inline constexpr short noCode = -1;

template <class Value>
struct ServedProperty {
    PropertyOf<Value> property;
    short read = noCode, write = noCode;
};

inline constexpr ServedProperty<bool> servedFlags[] = {
    {Property::hurryConnection, 7},
    {Property::channelIsSoloed, 16},
    {Property::channelIsMuted, 17},
    {Property::soloChannel, 18},
    {Property::unsoloChannel, 19},
    {Property::muteChannel, 20},
    {Property::unmuteChannel, 21},
    {Property::isBound, 24},
    {Property::channelIsLoaded, 29},
    {Property::channelIsRestored, 32},
    {Property::channelIsBypassed, 34},
    {Property::bypassChannel, 35},
    {Property::unbypassChannel, 36},
    {448, 5002},
    {456, 5013},
    {472, 5043},
    {474, 5046, 5047},
    {Property::nextServerAnswers, 6006},
    {Property::releaseModule, 7001},
    {Property::moduleHasEntry, 7002},
};

inline constexpr ServedProperty<int> servedWholes[] = {
    {Property::instanceCount, 4},
    {Property::serverLoad, 5},
    {Property::serverGpuLoad, 6},
    {Property::serverMemory, 9},
    {Property::channelCount, 10},
    {Property::instanceInChannel, 11},
    {Property::channelType, 13},
    {Property::channelChanges, 14},
    {Property::channelNumber, 15},
    {Property::serverProcess, 23},
    {Property::elementOfInstance, 25},
    {Property::moveInstance, noCode, 28},
    {447, 5001},
    {449, 5004, 5003},
    {451, 5008, 5007},
    {452, noCode, 5009},
    {453, noCode, 5010},
    {454, 5011},
    {455, 5012},
    {457, 5015, 5014},
    {458, 5017, 5016},
    {459, 5019, 5018},
    {460, 5022},
    {464, 5027, 5028},
    {465, 5029, 5030},
    {467, 5033, 5034},
    {468, 5039, 5037},
    {469, 5038},
    {470, 5040},
    {473, 5044, 5045},
    {475, 5048},
    {476, 5050, 5049},
    {Property::nextServerPortOfRing, 6003, 6005},
    {Property::moduleVersion, 7008},
};

inline constexpr ServedProperty<double> servedNumbers[] = {
    {Property::channelAge, 33},
    {461, 5021, 5020},
    {462, 5023, 5024},
    {463, 5025, 5026},
};

inline constexpr ServedProperty<CoreAnsx> servedTexts[] = {
    {Property::serverVersion, 8},
    {Property::channelName, 12},
    {Property::instanceAddress, 22},
    {Property::elementNameOfInstance, 26, 27},
    {Property::groupOfInstance, 30, 31},
    {446, 5000},
    {450, 5006, 5005},
    {466, 5031, 5032},
    {467, 5035, 5036},
    {471, 5042, 5041},
    {477, 5051},
    {Property::serverDirectory, 6000, 6001},
    {Property::nextServerOfRing, 6002, 6004},
};

template <class Value>
constexpr std::span<const ServedProperty<Value>> servedProperties = {};
template <>
inline constexpr std::span<const ServedProperty<bool>> servedProperties<bool> = servedFlags;
template <>
inline constexpr std::span<const ServedProperty<int>> servedProperties<int> = servedWholes;
template <>
inline constexpr std::span<const ServedProperty<double>> servedProperties<double> = servedNumbers;
template <>
inline constexpr std::span<const ServedProperty<CoreAnsx>> servedProperties<CoreAnsx> = servedTexts;

// Returns the request code to read or write a property, or `ofEngine` if the tables have none.
template <class Value>
constexpr short codeOf(PropertyOf<Value> property, short ServedProperty<Value>::*direction, short ofEngine)
{
    for (const ServedProperty<Value>& served : servedProperties<Value>)
        if (served.property == property && served.*direction != noCode)
            return served.*direction;
    return ofEngine;
}
template <class Value>
constexpr short codeToRead(PropertyOf<Value> property, short ofEngine = noCode)
{
    return codeOf(property, &ServedProperty<Value>::read, ofEngine);
}
template <class Value>
constexpr short codeToWrite(PropertyOf<Value> property, short ofEngine = noCode)
{
    return codeOf(property, &ServedProperty<Value>::write, ofEngine);
}
