#pragma once

#include "CView.h"

class CControl;

// Hears of every change that the hand makes, under the UI lock and no other lock of the kit.
class CControlListener {
public:
    virtual ~CControlListener() = default;

    virtual void valueChanged(CControl* control) = 0;

    virtual long controlModifierClicked(CControl*, long) { return 0; }
    virtual void controlBeginEdit(CControl*) {}
    virtual void controlEndEdit(CControl*) {}
    virtual void controlTagWillChange(CControl*) {}
    virtual void controlTagDidChange(CControl*) {}
};

// A view with a value from 0 to 1. Any thread may set and read it; the listener hears of the hand alone.
class CControl : public CView {
public:
    CControl(const CRect& size, CControlListener* listener, long tag, CBitmap* background = nullptr);
    CControl(const CControl& other);
    ~CControl() override { endEdit(); }

    long getTag() const { return tag; }
    CControlListener* getListener() const { return listener; }

    float getValue() const { return value; }
    virtual void setValue(float value);    // clamped; a new one marks the control for painting
    float getDefaultValue() const { return defaultValue; }
    void setDefaultValue(float value) { defaultValue = value; }

    // The hand takes it, and lets go. The listener hears of each once, also when the control goes before.
    void beginEdit();
    void endEdit();

    bool isTypeOf(std::string_view name) const override
    {
        return name == "CControl" || CView::isTypeOf(name);
    }

    // For all editors of the process: a click with the first sets the default value; with the second, drags
    // and the wheel are ten times finer.
    static std::atomic<long> kDefaultValueModifier;    // control
    static std::atomic<long> kZoomModifier;            // shift

protected:
    void changeTo(double value);    // by hand: tells the listener when it is a new one
    static bool holdsModifier(long buttons, long modifier);

private:
    CControlListener* listener;
    long tag;
    std::atomic<float> value = 0, defaultValue = 0;
    bool isEdited = false;
};
