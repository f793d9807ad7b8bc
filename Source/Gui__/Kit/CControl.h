#pragma once

#include "CView.h"

class CControl;

// Is notified of every change that the user makes to a control. The operations are called with the UI lock
// held.
class CControlListener {
public:
    virtual ~CControlListener() = default;

    virtual void valueChanged(CControl* control) = 0;

    virtual long controlModifierClicked(CControl*, long) { return 0; }    // never called
    virtual void controlBeginEdit(CControl*) {}
    virtual void controlEndEdit(CControl*) {}
    virtual void controlTagWillChange(CControl*) {}    // never called
    virtual void controlTagDidChange(CControl*) {}     // never called
};

// A view with a value from 0 to 1. Any thread may set and read the value. The listener is only notified of
// changes by the user.
class CControl : public CView {
public:
    CControl(const CRect& size, CControlListener* listener, long tag, CBitmap* background = nullptr);
    CControl(const CControl& other);
    ~CControl() override { endEdit(); }

    long getTag() const { return tag; }
    CControlListener* getListener() const { return listener; }

    float getValue() const { return value; }
    virtual void setValue(float value);    // clamps the value; a new value marks the control for painting
    float getDefaultValue() const { return defaultValue; }
    void setDefaultValue(float value) { defaultValue = value; }

    // Begin and end an edit by the user, such as a drag. The listener is notified once when the edit begins,
    // and once when it ends. Deleting the control ends the edit.
    void beginEdit();
    void endEdit();

    bool isTypeOf(std::string_view name) const override
    {
        return name == "CControl" || CView::isTypeOf(name);
    }

    // Modifier keys, for all editors of the process. A click with kDefaultValueModifier sets the default
    // value. With kZoomModifier, drags and the wheel are ten times finer.
    static std::atomic<long> kDefaultValueModifier;    // the Control key, unless changed
    static std::atomic<long> kZoomModifier;            // the Shift key, unless changed

protected:
    // Sets a value that the user has chosen. Notifies the listener if the value has changed.
    void changeTo(double value);
    static bool holdsModifier(long buttons, long modifier);

private:
    CControlListener* listener;
    long tag;
    std::atomic<float> value = 0, defaultValue = 0;
    bool isEdited = false;
};
