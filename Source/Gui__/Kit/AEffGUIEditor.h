#pragma once

#include "AEffEditor.h"

#include <atomic>
#include <mutex>

class AudioEffect;
class CFrame;

// Ties a frame to the effect and its host. A subclass builds the frame in `open`, sets `frame`, and deletes
// it in `close`.
//
// The UI lock makes its holder "the UI thread": the frame's own thread while it serves the window, or the
// host's inside `open`, `close` and `idle`. It is taken before every other lock, and by one thread more than
// once. Events arrive with it and no other lock held.
class AEffGUIEditor : public AEffEditor {
public:
    explicit AEffGUIEditor(AudioEffect* effect);    // gives itself to the effect, when there is one

    using UiLock = std::unique_lock<std::recursive_mutex>;
    UiLock enterUi();       // `open` and `close` begin with it. A menu that is up gives way
    UiLock tryEnterUi();    // `idle` begins with it, and does nothing while another thread is in
    bool othersWait() const { return waiting > 0; }    // a menu asks this

    bool getRect(ERect** rectangle) override;    // in pixels of the screen; also before `open`
    double getMagnification();    // how many of them a pixel of the frame takes, in width as in height
    double getDensity();          // how many of those are painted: the others are copies
    bool open(void* parentWindow) override;    // keeps the parent; null: off-screen
    void close() override {}
    void idle() override;    // the frame's, when there is one

    static constexpr int relativeCircular = 1, linear = 2;
    bool setKnobMode(int mode) override;
    int getKnobMode() const { return knobMode; }

    CFrame* getFrame() const { return frame; }
    AudioEffect* getEffect() const { return effect; }

protected:
    virtual bool hasPictures(double density) { return density == 1; }    // the frame's

    AudioEffect* effect;
    std::atomic<CFrame*> frame = nullptr;
    ERect rect;    // of the frame
    void* systemWindow = nullptr;

private:
    void askScreen();

    std::recursive_mutex userInterface;
    std::atomic<int> waiting = 0;
    std::atomic<int> knobMode = linear;
    std::once_flag screenAsked;
    double magnification = 1, density = 1;
    ERect shownRect;
};
