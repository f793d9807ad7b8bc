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

// The objects that an instance passes to its display and its editor.
struct PanelParts {
    CoreSptr<CoreDdst> engine;
    CoreSptr<CoreSkin> skin;
    CoreSptr<CoreDspc> queue;
    CoreSptr<CoreBlnk> blink;
    CorePpwr* properties = nullptr;    // the instance's properties; not owned
};

// Functions that create the display, the editor and the server. The effect calls these functions, so that it
// needn't be linked with the three parts.
struct PluginRooms {
    // `notifies`: whether notifications are always sent, even after PanelDisplay::setfc(false).
    std::function<CoreSptr<PanelDisplay>(const PanelParts&, CoreSptr<HostNotification>, bool notifies)>
        display;
    std::function<CoreSptr<PanelEditor>(const PanelParts&, CoreSptr<PanelDisplay>, AudioEffect*)> editor;
    std::function<std::unique_ptr<ServerContainer>(const CoreAnsx& folder, const CoreAnsx& setupName,
                                                   ServerContainer::MakeInstance)>
        server;
    int* openingFailed = nullptr;    // set to 1 when an instance fails to open
};
