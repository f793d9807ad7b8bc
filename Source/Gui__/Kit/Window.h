#pragma once

#include "AEffGUIEditor.h"
#include "CFrame.h"
#include "CoreTthh.h"
#include "XServer.h"

#include <bitset>
#include <chrono>

// The frame's window inside the host's, and the thread that serves it. Nobody else talks to the server while
// the window is open, but for the question where the pointer is.
class Window : private CoreTthh {
public:
    // None when the server refuses, and then the frame is off-screen.
    static std::unique_ptr<Window> inside(void* parentWindow, CFrame& frame);
    ~Window() override;

    // False when it is on another screen. On a window that the host has hidden nothing is held.
    bool askPointer(CPoint& where, long& buttons) const;

    // One round: waits up to a sixtieth of a second for events, takes them under the UI lock, and paints.
    using Receiver = std::function<void(const CInput&)>;
    void serve(const Receiver& receiver);
    bool isEnding() const;

    // For an open menu.
    const XServer& getServer() const { return *server; }
    CPoint corner() const;                    // of the frame, on the screen
    CRect monitor(const CPoint& at) const;    // that shows this point. Both are in the frame's pixels
    bool isSeen() const;                      // false when the host has hidden it, or closed its own
    void holdInput(bool hold);                // mouse and keys come here from everywhere

private:
    using Clock = std::chrono::steady_clock;

    Window(std::unique_ptr<XServer> server, void* parentWindow, CFrame& frame);
    void Execute() override;

    void waitForEvents() const;
    AEffGUIEditor::UiLock enterUi() const;
    bool takeEvents(const Receiver& receiver);    // false when there were none
    void noticeRelease(const Receiver& receiver);
    void takeButton(const xcb_button_press_event_t& pushed, const Receiver& receiver);
    void takeKey(const xcb_key_press_event_t& pressed, const Receiver& receiver);
    void switchKeyboard();
    void switchFocus();
    uint32_t focusOwner() const;
    void takeFocus();
    void giveFocusBack();

    CFrame& frame;
    const std::unique_ptr<XServer> server;
    ShownPicture content;
    std::unique_ptr<class Keyboard> keyboard;    // from the first capture or menu on
    Clock::time_point nextIdle, nextPaint;

    bool menuIsUp = false, holdsKeyboard = false;
    std::bitset<256> heldKeys;    // by code: those that were pressed since we have the keyboard
    bool focused = false;
    uint32_t focusBefore = 0;
};
