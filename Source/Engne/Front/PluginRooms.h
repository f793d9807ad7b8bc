#pragma once

#include "HostNotification.h"
#include "PanelDisplay.h"
#include "PanelEditor.h"
#include "ServerContainer.h"

#include <functional>
#include <memory>

class AudioEffect;
class CoreBlnk;
class CoreDspc;
class CorePpwr;
class CoreSkin;

// What the display and the editor get from their instance.
struct PanelParts {
    CoreSptr<CoreDdst> engine;
    CoreSptr<CoreSkin> skin;
    CoreSptr<CoreDspc> queue;
    CoreSptr<CoreBlnk> blink;
    CorePpwr* properties = nullptr;    // the instance's properties; not owned
};

// Functions that create the display, the editor and the server. The effect is built without these parts. So
// the plug-in, which links them all, passes in these functions.
struct PluginRooms {
    // `notifies`: the client always hears of program changes, whatever PanelDisplay::setfc has set.
    std::function<CoreSptr<PanelDisplay>(const PanelParts&, CoreSptr<HostNotification>, bool notifies)>
        display;
    std::function<CoreSptr<PanelEditor>(const PanelParts&, CoreSptr<PanelDisplay>, AudioEffect*)> editor;
    std::function<std::unique_ptr<ServerContainer>(const CoreAnsx& folder, const CoreAnsx& setupName,
                                                   ServerContainer::MakeInstance)>
        server;
    int* openingFailed = nullptr;    // 1 once an instance could not open
};
