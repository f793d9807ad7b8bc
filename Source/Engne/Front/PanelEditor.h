#pragma once

// The panel's interface for the controller. The host calls the same object as an AEffEditor, which the
// panel's constructor hands to the effect.
class PanelEditor {
public:
    virtual ~PanelEditor() = default;

    // Sets whether the buttons of setup items only tell the display of a choice, and not the host.
    virtual void displayOnly(bool on) = 0;

    // Stores where the host has moved a control, and returns the previous position, or -1 if there was none.
    // Any thread may call this.
    virtual double exchangePosition(int control, double position) = 0;

    virtual int selectionKey() = 0;    // returns the selectionKey of the snapshot that the panel shows
};
