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

    // Runs one pass: takes input, and draws the page. With `nodraw`, draws it only while a field takes keys.
    virtual void updte(bool editorOpen, bool nodraw) = 0;

    // The lock to hold while a session is restored. It is taken after the controller's update lock.
    virtual CoreSmph& stateLock() = 0;

    // These operations post commands. The display runs each command as a batch of the engine, on its own
    // thread. A command waits until the engine has booted and the previous command has ended. If a program
    // still waits, a newer program for the same MIDI channel replaces it.
    virtual void loadp(int program, short midiChannel) = 0;    // `midiChannel` -1 stands for every channel
    // "DYNAMICRELOAD" loads the playing program again, for a new sample rate. "DELAYEDCHUNK" restores the
    // state that the engine keeps for a command.
    virtual void setdr(const CoreAnsx& nextStep) = 0;
    virtual bool hasCommands() { return false; }    // returns whether commands wait or run
    virtual void forgetCommands() {}                // drops the commands that wait
    // Goes back to the first page after a session was restored. The caller holds stateLock.
    virtual void setdp() = 0;
    virtual void npchg() = 0;    // tells the client of a program change (HostNotification)
    // Reads the menus anew after a session was restored: programs may have other numbers.
    virtual void setls() = 0;

    // Takes a message about what a user does on the panel, for the next pass. If possible, a choice of a
    // program counts at once.
    virtual void post(const CoreDspc::CoreMslc&) {}

    // Pop-up menus: menu 0 lists programs, each other menu the items of an add-on.
    virtual void setmr(const CoreAnsx& choice, int menu) = 0;    // makes a choice in a menu
    // Restores the add-ons' choices that the engine has saved. With `announcePictures`, always tells the
    // editor that there are new pictures; otherwise only if pictures have changed.
    virtual void setmr(bool announcePictures) = 0;
    virtual void showPreset(int) {}    // shows the preset that the host has chosen, by its number
    virtual int getpm() = 0;           // returns the number of menus
    // Sets the place where the display keeps the entries of a menu. The caller owns `items`.
    virtual void setpd(CoreCnst::CorePmcd* items, int menu) = 0;
    // Returns the text of an add-on's item, or an empty text. Add-ons count from 1, items from 0.
    virtual CoreAnsx admit(int addon, int item) = 0;

    // Notifications to a client without a panel (HostNotification)
    virtual void setfc(bool allowed) = 0;    // switches notifications on or off, unless they are always sent
    virtual void ntfcl(short code) = 0;      // sends a HostNotification::Code

    virtual short getfc() = 0;                 // returns the number of the font in use
    virtual bool thbtd() = 0;                  // returns whether the display takes menu choices yet
    virtual CoreSptr<CoreVdsp> getpd() = 0;    // returns the display's view of the engine

    // These operations tell the editor what to draw. Any thread may call them. All values are from one pass.
    virtual void newdd(CoreCnst::DISPLAYDATA& data) = 0;    // sets up the record for flldd
    virtual void flldd(CoreCnst::DISPLAYDATA& data) = 0;    // fills in the values of all cells
    virtual int getre(int font) = 0;                        // returns the number of glyphs in the font
    virtual int getdx(int font) = 0;    // returns the display's columns, in characters of that font
    virtual int getdy(int font) = 0;    // returns the display's rows, in characters of that font
    virtual int getax(int font) = 0;    // returns the columns of the strip with the controls' texts
    virtual int getay(int font) = 0;    // returns the rows of the strip with the controls' texts

    virtual void showFault(const CoreAnsx&) {}    // shows why no engine plays; called instead of updte
};
