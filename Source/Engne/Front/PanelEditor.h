#pragma once

// The panel's interface for the controller. The host calls the same object as an AEffEditor, which the
// panel's constructor hands to the effect.
class PanelEditor {
public:
    virtual ~PanelEditor() = default;

    // Sets whether the panel's selectors only tell the display of a choice, and not the host.
    virtual void displayOnly(bool on) = 0;

    // Stores the position of a control for the display, and returns the previous position, or -1 if there was
    // none. Called for the host's changes and for the panel's, on different threads.
    virtual double exchangePosition(int control, double position) = 0;

    virtual int selectionKey() = 0;    // returns the selectionKey of the snapshot that the panel shows
};
