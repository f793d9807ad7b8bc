#pragma once

#include "CoreAnsx.h"
#include "CoreDspc.h"
#include "CoreSptr.h"
#include "PanelRecords.h"

class CoreVdsp;

// Interface of the character display, for the instance, the controller and the editor. The controller calls
// updte regularly.
class PanelDisplay {
public:
    virtual ~PanelDisplay() = default;

    // Runs one pass: reads the user's input, and draws the page. With `nodraw`, draws the page only while the
    // display receives typed keys.
    virtual void updte(bool editorOpen, bool nodraw) = 0;

    // Returns the lock that must be held while a session is restored. The controller's update lock must be
    // taken before this lock.
    virtual CoreSmph& stateLock() = 0;

    // loadp and setdr queue commands. The display's own thread runs a command when the engine has booted and
    // the previous command has ended. A newer loadp replaces a waiting one for the same MIDI channel.
    virtual void loadp(int program, short midiChannel) = 0;    // `midiChannel` -1 stands for every channel
    // "DYNAMICRELOAD" loads the playing program again, for a new sample rate. "DELAYEDCHUNK" restores the
    // state that the engine's setck has stored with `later`.
    virtual void setdr(const CoreAnsx& nextStep) = 0;
    virtual bool hasCommands() { return false; }    // returns whether a command is waiting or running
    virtual void forgetCommands() {}                // discards the waiting commands
    // Goes back to the first page after a session was restored. The caller must hold stateLock.
    virtual void setdp() = 0;
    virtual void npchg() = 0;    // notifies a client without a panel of a program change
    // Reads the menus again, as programs can have other numbers after a session was restored.
    virtual void setls() = 0;

    // Queues a message about a user's action on the panel for the display's next update. If the message only
    // chooses a program, it can take effect at once.
    virtual void post(const CoreDspc::CoreMslc&) {}

    // Pop-up menus: menu 0 lists programs, each other menu the items of an add-on.
    virtual void setmr(const CoreAnsx& choice, int menu) = 0;    // makes a choice in a menu
    // Restores the saved choices in the add-ons' menus. `announcePictures`: whether to notify the editor of
    // new pictures even if no picture has changed.
    virtual void setmr(bool announcePictures) = 0;
    virtual void showPreset(int) {}    // shows the preset that the host has chosen, by its number
    virtual int getpm() = 0;           // returns the number of menus
    // Sets the list that the display fills with the entries of a menu. The caller owns `items`.
    virtual void setpd(CoreCnst::CorePmcd* items, int menu) = 0;
    // Returns the text of an item in an add-on's menu, or an empty text if there is none. `addon` counts from
    // 1, `item` from 0.
    virtual CoreAnsx admit(int addon, int item) = 0;

    // Notifications to a client without a panel (HostNotification)
    virtual void setfc(bool allowed) = 0;    // turns notifications on or off; ignored if they are always sent
    virtual void ntfcl(short code) = 0;      // sends a HostNotification::Code

    virtual short getfc() = 0;                 // returns the number of the font in use
    virtual bool thbtd() = 0;                  // returns whether the display already accepts menu choices
    virtual CoreSptr<CoreVdsp> getpd() = 0;    // returns the display's access to the engine

    // These operations describe what the editor has to draw. Any thread may call them. flldd uses the last
    // page that was drawn completely.
    virtual void newdd(CoreCnst::DISPLAYDATA& data) = 0;    // sets the sizes in `data`, for flldd
    virtual void flldd(CoreCnst::DISPLAYDATA& data) = 0;    // writes the values of all cells into `data`
    virtual int getre(int font) = 0;                        // returns the number of glyphs in the font
    virtual int getdx(int font) = 0;    // returns the display's columns, in characters of that font
    virtual int getdy(int font) = 0;    // returns the display's rows, in characters of that font
    virtual int getax(int font) = 0;    // returns the columns of the strip with the controls' texts
    virtual int getay(int font) = 0;    // returns the rows of the strip with the controls' texts

    virtual void showFault(const CoreAnsx&) {}    // shows why no engine plays; called instead of updte
};
