#pragma once

#include "CoreDspc.h"
#include "CoreSkin.h"
#include "CoreTevn.h"
#include "CoreTthh.h"
#include "CoreVdsp.h"
#include "PluginRooms.h"

#include <mutex>
#include <optional>

// A display without characters: it only carries out program changes and reloads, one after the other, on a
// thread of its own.
class PlainDisplay : public PanelDisplay, private CoreTthh {
public:
    explicit PlainDisplay(const PanelParts& panel);
    ~PlainDisplay() override;

    void updte(bool, bool) override;
    CoreSmph& stateLock() override { return engineLock; }

    void loadp(int program, short midiChannel) override;
    void setdr(const CoreAnsx& nextStep) override;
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

    short getfc() override { return 0; }
    bool thbtd() override { return true; }
    CoreSptr<CoreVdsp> getpd() override { return view; }

    void newdd(CoreCnst::DISPLAYDATA& data) override { data = {}; }
    void flldd(CoreCnst::DISPLAYDATA&) override {}
    int getre(int) override { return 1; }
    int getdx(int) override { return 0; }
    int getdy(int) override { return 0; }
    int getax(int) override { return 0; }
    int getay(int) override { return 0; }

private:
    struct Command {
        std::optional<int> program;
        short midiChannel = -1;
        CoreAnsx nextStep;
    };

    void Execute() override;
    void run(const Command& command);
    std::optional<Command> next();

    const CoreSptr<CoreVdsp> view;
    const CoreSptr<CoreDspc> messages;
    CoreSmph engineLock;    // a batch step and a restored session exclude each other
    CoreSmph noting;
    std::optional<Command> program, reload;    // the newest of each
    CoreTevn wake;
};
