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

// What an instance has for its panel.
struct PanelParts {
    CoreSptr<CoreDdst> engine;
    CoreSptr<CoreSkin> skin;
    CoreSptr<CoreDspc> queue;
    CoreSptr<CoreBlnk> blink;
    CorePpwr* properties = nullptr;    // of the instance; not owned
};

// Display, editor and server stand on the floors above the effect, and some make effects themselves. So the
// plug-in, which links them all, hands the effect how each of them is made.
struct PluginRooms {
    // With `notifies`, the host side always hears of programs, not only while an editor is attached.
    std::function<CoreSptr<PanelDisplay>(const PanelParts&, CoreSptr<HostNotification>, bool notifies)>
        display;
    std::function<CoreSptr<PanelEditor>(const PanelParts&, CoreSptr<PanelDisplay>, AudioEffect*)> editor;
    std::function<std::unique_ptr<ServerContainer>(const CoreAnsx& folder, const CoreAnsx& setupName,
                                                   ServerContainer::MakeInstance)>
        server;
    int* openingFailed = nullptr;    // 1 once an instance could not open
};
