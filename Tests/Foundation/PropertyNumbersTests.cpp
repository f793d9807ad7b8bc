#include "Properties.h"

#include <gtest/gtest.h>

namespace {

template <class Value>
void expectNumbers(std::initializer_list<std::pair<PropertyOf<Value>, int>> properties)
{
    for (const auto& [property, number] : properties)
        EXPECT_EQ(property.number, number);
}

}

// Panels, servers of other versions and programs that use the C functions know properties by number and type.
// So a property must keep both.
TEST(PropertyNumbers, areTheSameInAllVersions)
{
    using namespace Property;
    // clang-format off
    expectNumbers<bool>({
        {programLocked, 2}, {ownProgramRate, 11}, {applySmoothing, 14}, {scanAtBoot, 20}, {fastBoot, 21},
        {bootsAtOnce, 22}, {economy, 23}, {invisibleThread, 24}, {workerRuns, 25}, {threaded, 26},
        {splitFirst, 27}, {otherRate, 31}, {mono, 33}, {noDrop, 35}, {autoThread, 37}, {fullDisplay, 41},
        {algorithmFellBack, 42}, {booting, 46}, {bypassedNow, 53}, {isUp, 57}, {nameChanged, 58},
        {midiArrived, 59}, {refreshed, 60}, {programChanged, 63}, {readMeters, 81},
        {functionAIsConstant, 108}, {functionBIsConstant, 109}, {boot, 144}, {bootStepContinues, 146},
        {bootStepIsLast, 147}, {bootStepSucceeded, 148}, {usesOtherBank, 154}, {algorithmWorksInBlocks, 157},
        {stageIsUsed, 162}, {economyOfSection, 165}, {midiLearns, 181}, {switchBank, 187},
        {controlIsUsed, 192}, {parameterIsShown, 196}, {parameterAIsConstant, 206},
        {parameterBIsConstant, 207}, {overload, 218}, {runStep, 226}, {menuEntryIsLeaf, 248},
        {hasSideChain, 254}, {fourInputs, 255}, {legacyStereo, 256}, {bypassed, 258}, {hasAuxiliaries, 263},
        {packedFallback, 264}, {menusFromDocument, 266}, {neverBypassed, 273}, {staysInternal, 279},
        {isGhost, 280}, {syncOffset, 282}, {mixes, 284}, {buttonIsSelected, 289}, {buttonsDecide, 290},
        {zeroLatency, 296}, {sizesBlocksByHost, 297}, {archiveData, 298}, {hasSkinBody, 304}, {isPlugin, 307},
        {wasPlugin, 309}, {isSlave, 312}, {presetMenuEntryIsLeaf, 325}, {hostRateIsOther, 326},
        {lazyLoading, 330}, {isDummy, 334}, {stereoOnly, 335}, {needsRate, 337}, {parametersTellDisplay, 338},
        {bootingToo, 342}, {fillsMenus, 346}, {browser, 347}, {readMetersAsSlave, 349}, {hasNoMaster, 350},
        {hurryConnection, 367}, {ledSpeedOff, 370}, {presetsOff, 371}, {isServed, 372},
        {otherProgramPage, 373}, {slotLoaded, 374}, {resetsSlot, 375}, {hasConsole, 379},
        {channelIsSoloed, 385}, {channelIsMuted, 386}, {soloChannel, 387}, {unsoloChannel, 388},
        {muteChannel, 389}, {unmuteChannel, 390}, {mutedByServer, 392}, {isConsole, 394},
        {movedSinceReport, 397}, {isLinked, 398}, {latch, 399}, {isBound, 402}, {channelIsLoaded, 406},
        {loaded, 407}, {restored, 410}, {channelIsRestored, 411}, {consoleBanks, 420},
        {bypassedByServer, 434}, {channelIsBypassed, 435}, {bypassChannel, 436}, {unbypassChannel, 437},
        {roundSequence, 438}, {hasBackupServer, 439}, {hasRouting, 440}, {placeChains, 442},
        {canSelectChain, 443}, {nextServerAnswers, 492}, {applyAddon, 495}, {menuChoicesChanged, 496},
        {stateNamesProgram, 499}, {releaseModule, 500}, {moduleHasEntry, 501}, {openEditorSide, 511},
        {closeEditorSide, 512}, {waitsForDisplay, 515}, {firstLazyRate, 516}, {settingsAreSaved, 522}});
    expectNumbers<short>({
        {fastBootNumber, 21}, {font, 32}, {loaderPriority, 38}, {mostSections, 43}, {audioQuality, 45},
        {meterType, 48}, {directAlgorithm, 50}, {blockAlgorithm, 51}, {sectionLimit, 54}, {programSectionLimit, 55},
        {debugLevel, 73}, {swapCurve, 74}, {runningSections, 75}, {followerType, 112}, {expander, 129},
        {ratioCurve, 130}, {envelopeCurve, 138}, {mapMidi, 179}, {lookUpMidi, 180}, {parameterOfControl, 194},
        {controlLights, 220}, {messageCount, 221}, {displayColumns, 251}, {chainsOfSetup, 265},
        {knobMode, 268}, {controls, 269}, {row, 270}, {routingInput, 271}, {routingOutput, 272},
        {auxiliaries, 274}, {chainNumber, 278}, {routedChannels, 301}, {skinsOfProgram, 303},
        {chooseSkin, 303}, {selectedChain, 305}, {chainCount, 306}, {knobPicture, 314}, {turns, 336},
        {inputChannels, 356}, {cell, 441}, {stateFileNumber, 498}});
    expectNumbers<int>({
        {rate, 44}, {rateWhenFree, 66}, {program, 67}, {workBuffer, 69}, {modelRate, 78}, {wheel, 82},
        {blockSize, 84}, {memory, 85}, {freeMemory, 86}, {loadProgram, 88}, {bootStep, 145}, {load, 166},
        {nextSlot, 168}, {nextBank, 169}, {bankNames, 172}, {categoryNames, 173}, {enterBank, 174},
        {wheelSteps, 178}, {midiType, 182}, {midiNumber, 183}, {midiChannel, 184}, {midiValue, 185},
        {midiMessage, 186}, {fileCount, 239}, {menuIndex, 245}, {menuCount, 246}, {sharedMemory, 257},
        {highpassOrder, 260}, {mapButton, 287}, {hostBlockSize, 294}, {collectedBlock, 295},
        {largestShortBlock, 297}, {programForPanel, 299}, {chooseProgram, 311}, {mergedSkins, 313},
        {presetCount, 316}, {presetMenuIndex, 321}, {presetMenuCount, 322}, {defaultModifier, 331},
        {zoomModifier, 332}, {moreDataPaths, 343}, {bindInstance, 358}, {instanceCount, 362},
        {serverLoad, 363}, {serverGpuLoad, 364}, {serverMemory, 365}, {channelCount, 376},
        {instanceInChannel, 377}, {channelType, 380}, {channelChanges, 381}, {channelNumber, 382},
        {element, 383}, {consoleRacks, 384}, {process, 391}, {serverProcess, 395}, {consoleFirst, 400},
        {consoleLast, 401}, {elementOfInstance, 404}, {moveInstance, 405}, {holdInstance, 415},
        {letGoOfInstance, 416}, {capturePeriod, 424}, {captureLength, 425}, {modelThreshold, 428},
        {modelPeriod, 429}, {stateType, 478}, {nextStateType, 480}, {discoveryPeriod, 485},
        {discoveryReplication, 486}, {nextServerPortOfRing, 489}, {moduleVersion, 504}, {presetMenuType, 506},
        {presetOfName, 507}, {blockSizeOfEditorSide, 513}, {nextStateProgram, 521}});
    expectNumbers<long>({
        {responses, 6}, {lookAhead, 7}, {programRate, 10}, {fileRate, 28}, {convertedRate, 29},
        {rateConversion, 30}, {latency, 49}, {setupProgramRate, 52}, {tail, 61}, {panelPeriod, 65},
        {forcedOffset, 70}, {dspBuffer, 71}, {wheelControl, 83}, {minAttack, 114}, {maxAttack, 115},
        {minRelease, 117}, {maxRelease, 118}, {envelopeTime, 137}, {sectionLength, 149}, {stageLimit, 158},
        {configuredDspBuffer, 236}, {skipFrames, 281}, {holdOff, 328}, {detentHoldOff, 329},
        {leftSideDelay, 431}, {rightSideDelay, 432}, {measuredLatency, 445}, {moduleInstance, 505},
        {programArrival, 519}});
    expectNumbers<double>({
        {gainPadIn, 0}, {gainPadOut, 1}, {gainIn, 3}, {gainOut, 4}, {readBytes, 5}, {feedback, 8}, {dry, 12},
        {smoothing, 14}, {ahead, 19}, {tempo, 34}, {longestBlockStage, 36}, {lfoRateQuantum, 92},
        {lfoPhase, 93}, {lfoLowestRate, 94}, {lfoHighestRate, 95}, {lfoSlowest, 96}, {lfoFastest, 97},
        {setLfoSlowest, 98}, {setLfoFastest, 99}, {functionAConstant, 106}, {functionBConstant, 107},
        {followerBalance, 113}, {setFollowerBalance, 120}, {shortestAttack, 122}, {longestAttack, 123},
        {shortestRelease, 124}, {longestRelease, 125}, {rangeLimit, 131}, {makeUpGain, 132},
        {envelopeLevel, 134}, {levelAmount, 135}, {timeAmount, 136}, {sectionOffset, 150},
        {largestSectionOffset, 151}, {positionInUse, 155}, {position, 156}, {shortestStage, 159},
        {longestStage, 160}, {stageLength, 161}, {storedInUse, 188}, {stored, 189}, {validInUse, 190},
        {valid, 191}, {livePosition, 193}, {parameterBar, 199}, {parameterValue, 200},
        {parameterAConstant, 208}, {parameterBConstant, 209}, {parameterMinimum, 214},
        {parameterMaximum, 215}, {barMinimum, 216}, {barMaximum, 217}, {level, 219}, {reported, 235},
        {highpass, 259}, {followerLevel, 263}, {ledSpeed, 275}, {forcedPosition, 292}, {levelOfSlave, 348},
        {sourceValue, 357}, {age, 412}, {channelAge, 413}});
    expectNumbers<CoreAnsx>({
        {readBytesText, 5}, {feedbackSource, 9}, {drySource, 13}, {setupFolder, 15}, {programFolder, 16},
        {vectorFolder, 17}, {libraryName, 18}, {lookAheadSource, 39}, {gpuVersion, 40}, {version, 47},
        {programName, 56}, {skin, 62}, {programDescription, 64}, {programState, 68}, {dataPath, 72},
        {newProgramFile, 76}, {identifier, 77}, {memoryText, 85}, {slotFile, 87}, {lfoRateSource, 89},
        {lfoShape, 90}, {lfoPhaseSource, 91}, {setLfoRateSource, 100}, {programFolderToo, 101},
        {vectorFolderToo, 102}, {function, 103}, {setFunctionA, 104}, {setFunctionB, 105}, {functionA, 110},
        {functionB, 111}, {attackSource, 116}, {releaseSource, 119}, {dynamicsInput, 126},
        {thresholdSource, 127}, {ratioSource, 128}, {activationSource, 139}, {deactivationSource, 140},
        {levelSource, 141}, {timeSource, 142}, {bootStepText, 145}, {controlLabel, 152}, {controlUnit, 153},
        {slotName, 167}, {category, 170}, {renameBank, 171}, {slotCategoryLevel, 175}, {programCategory, 176},
        {slotDescription, 177}, {parameterControl, 197}, {parameterLabel, 198}, {parameterPrefix, 201},
        {parameterSuffix, 202}, {parameterUnit, 203}, {parameterFunction, 204}, {parameterA, 210},
        {parameterB, 211}, {message, 221}, {variable, 223}, {variableValue, 224}, {stepOutput, 226},
        {licenceServer, 227}, {licenceServerPort, 228}, {shownName, 229}, {shownValue, 230}, {shownUnit, 231},
        {slotCategory, 232}, {importArchive, 233}, {importDescription, 234}, {fileFolder, 237},
        {filePattern, 238}, {file, 239}, {menuEntry, 247}, {menuLabel, 249}, {lastCategory, 250},
        {dynamicAttackSource, 252}, {dynamicReleaseSource, 253}, {sharedMemoryText, 257},
        {highpassSource, 261}, {menuDocument, 262}, {skinOfProgram, 267}, {routeFunction, 276},
        {routeFrom, 277}, {skinPatches, 286}, {alternateSkin, 291}, {alternateSkinToo, 293},
        {skinOfHandle, 300}, {vendor, 302}, {slotSetup, 308}, {skinName, 310}, {mergedSkin, 313},
        {presetName, 317}, {presetState, 318}, {presetMenuDocument, 319}, {presetMenuEntry, 323},
        {presetMenuLabel, 324}, {programVendor, 339}, {slotVendor, 340}, {slotVendorName, 341},
        {moreDataPath, 343}, {addDataPath, 344}, {dropDataPath, 345}, {saveBank, 353}, {routeB, 354},
        {routeC, 355}, {sourceLabel, 357}, {setupFile, 359}, {engineServer, 360}, {engineServerPort, 361},
        {serverVersion, 366}, {pluginFolder, 368}, {channelName, 378}, {elementName, 383},
        {instanceAddress, 393}, {elementNameOfInstance, 404}, {elementGroup, 408}, {groupOfInstance, 409},
        {linkToServer, 414}, {engineFolder, 418}, {engineVersion, 419}, {captureFolder, 423},
        {modelArchive, 426}, {model, 427}, {metaText, 430}, {metaTextRaw, 433}, {routing, 440}, {routeD, 444},
        {discoveryServer, 481}, {discoveryPort, 482}, {serverName, 483}, {serverNameSuffix, 484},
        {serverDirectory, 487}, {nextServerOfRing, 488}, {nextServer, 490}, {nextServerPort, 491},
        {addonFolder, 493}, {addon, 494}, {addonName, 495}, {menuChoice, 496}, {stateFile, 497},
        {presetToFind, 507}, {moduleServer, 508}, {moduleServerPort, 509}, {chooseInMenu, 510},
        {chooseInMenuToo, 514}, {addonItem, 517}, {whyNotLoaded, 518}, {setupFault, 520}, {menuTree, 523}});
    expectNumbers<Trigger>({
        {saveSettings, 79}, {forgetSound, 80}, {takeUpFollower, 121}, {takeUpDynamics, 133},
        {takeUpEnvelope, 143}, {updateParameter, 195}, {swapParameters, 205}, {clearMessages, 222},
        {clearVariables, 225}, {listFiles, 239}, {updateForDisplay, 241}, {keepBrowsing, 242},
        {restoreBrowsing, 243}, {buildMenu, 244}, {updateProgram, 283}, {mix, 285}, {mapButtons, 288},
        {refresh, 315}, {buildPresetMenu, 320}, {suspend, 327}, {keepStateForRebuild, 351}, {rebuild, 352},
        {updateParameters, 403}, {endLink, 421}, {startController, 422}, {restorePending, 479}});
    expectNumbers<void*>({
        {effectOfInstance, 417}});
    // clang-format on
}
