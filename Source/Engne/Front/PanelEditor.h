#pragma once

// The panel, as the controller knows it. The host knows it as an AEffEditor, which it gives to the effect
// itself.
class PanelEditor {
public:
    virtual ~PanelEditor() = default;

    // Its selectors tell the display alone, not the host.
    virtual void displayOnly(bool on) = 0;

    // Where a control of the skin was when the display last heard of it; -1 when it never did. Returns the
    // place of before. Both the host's changes and those of the panel come here, on different threads.
    virtual double exchangePosition(int control, double position) = 0;

    virtual int selectionKey() = 0;    // of the snapshot that it shows
};
