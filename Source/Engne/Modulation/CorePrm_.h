#pragma once

#include "CoreGfun.h"
#include "CoreParm.h"

// A displayed parameter of a program ("PRM1" to "PRM16"): computes a function of two inputs, and writes the
// result into the modulation source that has the parameter's name. The display shows the result as a value
// with texts, and as a bar. The parameter isn't thread-safe.
//
// A program always has all 16 parameters. If a parameter has no input, other units can write its source, and
// the parameter shows that value.
class CorePrm_ {
public:
    struct Display {
        bool visible = true;
        CoreAnsx label, prefixLabel, unit, prefixUnit, postfixUnit;
        double minimum = 0, maximum = 0;
        double barMinimum = 0, barMaximum = 0;    // the bar is reversed if its minimum is the larger one
        bool kernii = false;                      // whether the program file calls it "KERNIIPRM", not "PRM"

        bool operator==(const Display&) const = default;
    };

    CorePrm_(const CoreAnsx& name, const CoreSptr<DataSrce>& sources);

    const int number;    // number in the parameter's name, 1 to 16

    void setvl(const CoreAnsx& a, const CoreAnsx& b, const CoreAnsx& functionKey, const Display& display);
    void setvl(bool on);    // removes the inputs and texts, and shows (`on`) or hides the parameter
    void setds(bool on);    // shows or hides the parameter, and keeps its inputs
    void updte();           // writes the result into the output source; called every update period

    double getvl() const;    // returns the value, from minimum to maximum; 0 without a label
    // Returns the filled part of the bar, at most 1. If the bar is reversed (`barMinimum` is above
    // `barMaximum`), values above `barMinimum` give a negative result.
    double getbf() const;
    bool isdis() const;    // returns whether the parameter is visible and has a label
    bool iscr2() const { return display.kernii; }
    const Display& settings() const { return display; }

    const CoreParm& getfa() const { return a; }
    const CoreParm& getfb() const { return b; }
    CoreAnsx getfn() const { return function->getky(); }
    void setsa(const CoreAnsx& source);
    void setsb(const CoreAnsx& source);
    void setfn(const CoreAnsx& key);

    double getbd(short index) const;    // 0 to 3: minimum, maximum, minimum of the bar, maximum of the bar
    double getmn() const { return display.minimum; }
    double getmx() const { return display.maximum; }
    double getbn() const { return display.barMinimum; }
    double getbx() const { return display.barMaximum; }
    void setmn(double value) { set(&Display::minimum, value); }
    void setmx(double value) { set(&Display::maximum, value); }
    void setbn(double value) { set(&Display::barMinimum, value); }
    void setbx(double value) { set(&Display::barMaximum, value); }

    const CoreAnsx& getlb() const { return display.label; }
    const CoreAnsx& getpl() const { return display.prefixLabel; }
    const CoreAnsx& getun() const { return display.unit; }
    const CoreAnsx& getpu() const { return display.prefixUnit; }
    const CoreAnsx& getou() const { return display.postfixUnit; }
    void setlb(const CoreAnsx& text);    // sets the label without showing or hiding the parameter
    void setpl(const CoreAnsx& text) { set(&Display::prefixLabel, text); }
    void setun(const CoreAnsx& text) { set(&Display::unit, text); }
    void setpu(const CoreAnsx& text) { set(&Display::prefixUnit, text); }
    void setou(const CoreAnsx& text) { set(&Display::postfixUnit, text); }

private:
    template <class Value>
    void set(Value Display::*place, const Value& value)
    {
        display.*place = value;
        settle();
    }
    void settle();    // updates `follows` and `output` after a change

    Display display{.visible = false};
    CoreParm a, b;
    CoreSptr<CoreSrce> output;
    const CoreGfun* function = DataGfun().getgf(1, "");
    bool follows = false;    // whether updte writes `output`
};
