#pragma once

// The panel's interface for the controller. The host calls the same object through AEffEditor.
class PanelEditor {
public:
    virtual ~PanelEditor() = default;

    // Sets whether the buttons that select programs only notify the display, and not the host.
    virtual void displayOnly(bool on) = 0;

    // Stores the position to which the host has set a control. Returns the previous position, or -1 if there
    // was none. Any thread may call this.
    virtual double exchangePosition(int control, double position) = 0;

    virtual int selectionKey() = 0;    // returns the selectionKey of the snapshot that the panel shows
};
