#pragma once

#include "AEffEditor.h"

#include <atomic>
#include <mutex>

class AudioEffect;
class CFrame;

// An editor whose content is a frame (CFrame). A subclass builds the frame in `open`, sets `frame`, and
// deletes the frame in `close`.
//
// The UI lock guards the frame. The frame's own thread holds this lock while it serves the window, and the
// host's thread holds it inside `open`, `close` and `idle`. The lock is recursive, and is taken before every
// other lock. Views and listeners get their events with the UI lock held.
class AEffGUIEditor : public AEffEditor {
public:
    explicit AEffGUIEditor(AudioEffect* effect);    // becomes the effect's editor; the effect may be null

    using UiLock = std::unique_lock<std::recursive_mutex>;
    UiLock enterUi();       // waits for the UI lock, and makes an open menu close
    UiLock tryEnterUi();    // returns an empty lock while another thread holds the UI lock
    bool othersWait() const { return waiting > 0; }    // returns whether a thread waits in enterUi

    bool getRect(ERect** rectangle) override;    // gives the size in screen pixels, also before `open`
    double getMagnification();    // returns how many screen pixels wide and high a frame pixel is
    double getDensity();          // returns how many picture pixels wide and high a frame pixel is
    bool open(void* parentWindow) override;    // stores the parent; if it is null, the frame is off-screen
    void close() override {}
    void idle() override;    // calls the frame's idle, unless another thread holds the UI lock

    static constexpr int relativeCircular = 1, linear = 2;
    bool setKnobMode(int mode) override;
    int getKnobMode() const { return knobMode; }

    CFrame* getFrame() const { return frame; }
    AudioEffect* getEffect() const { return effect; }

protected:
    // Returns whether the frame's pictures exist in a density (picture pixels per frame pixel).
    virtual bool hasPictures(double density) { return density == 1; }

    AudioEffect* effect;
    std::atomic<CFrame*> frame = nullptr;
    ERect rect;    // size of the frame, in frame pixels
    void* systemWindow = nullptr;

private:
    void askScreen();

    std::recursive_mutex userInterface;
    std::atomic<int> waiting = 0;
    std::atomic<int> knobMode = linear;
    std::once_flag screenAsked;
    double magnification = 1, density = 1;
    ERect shownRect;    // result of getRect
};
