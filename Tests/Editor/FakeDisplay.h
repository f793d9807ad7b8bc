/*
 * Stands in for a real display with fixed dimensions and no engine behind it. The constructor lays
 * out the cells in shown through newdd, a test then writes values there, and flldd hands them to
 * the reader. Most other calls do nothing or return a fixed answer.
 */
#pragma once

#include "PanelDisplay.h"

#include <algorithm>

// A display of fixed size that shows what a test writes into its cells.
class FakeDisplay : public PanelDisplay {
public:
    FakeDisplay() { FakeDisplay::newdd(shown); }

    CoreCnst::DISPLAYDATA shown;
    // Changes only when a test sets it, as setfc and ntfcl are ignored.
    short font = 0;

    int getre(int area) override { return area == 1 ? 94 : 108; }
    int getdx(int area) override { return area == 2 ? 29 : 58; }
    int getdy(int area) override { return area == 2 ? 7 : 14; }
    int getax(int area) override { return area == 2 ? 24 : 49; }
    int getay(int area) override { return area == 2 ? 1 : 3; }

    void newdd(CoreCnst::DISPLAYDATA& data) override
    {
        int count = 0;
        // The areas lie one after another in values. Areas 0, 1 and 3 take (14 + 3) * 58 = 986
        // cells each and area 2 takes (7 + 1) * 29 = 232, so they start at 0, 986, 1972 and 2204.
        for (int area = 0; area < 4; ++area) {
            data.areas[area] = {getdy(area) + getay(area), getdx(area), count};
            count += data.areas[area].rows * data.areas[area].columns;
        }
        data.values.assign(count, -1);
    }
    // Copies the values but not the areas, so data must have been through newdd first.
    void flldd(CoreCnst::DISPLAYDATA& data) override { data.values = shown.values; }

    void updte(bool, bool) override {}
    CoreSmph& stateLock() override { return state; }
    void loadp(int, short) override {}
    void setdr(const CoreAnsx&) override {}
    void setdp() override {}
    void npchg() override {}
    void setls() override {}
    void setmr(const CoreAnsx&, int) override {}
    void setmr(bool) override {}
    int getpm() override { return 0; }
    void setpd(CoreCnst::CorePmcd*, int) override {}
    CoreAnsx admit(int, int) override { return {}; }
    void setfc(bool) override {}
    void ntfcl(short) override {}
    short getfc() override { return font; }
    bool thbtd() override { return true; }
    CoreSptr<CoreVdsp> getpd() override { return {}; }

private:
    CoreSmph state;
};
