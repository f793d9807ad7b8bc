#pragma once

// The panel's interface for the controller. The host calls the same object through AEffEditor.
class PanelEditor {
public:
    virtual ~PanelEditor() = default;

    // Sets whether the buttons that select programs only notify the display, and not the host.
    virtual void displayOnly(bool on) = 0;

    // Stores the value to which the host has set a control. Returns the previously stored value, or -1 if
    // there is none. Any thread may call this.
    virtual double exchangePosition(int control, double value) = 0;

    virtual int selectionKey() = 0;    // returns the selectionKey of the snapshot that the panel shows
};
