#pragma once

#include "HostedEffect.h"
#include "Player.h"

// Plays sounds through the plug-in, as a host does.
class HostedPlayer : public Player {
public:
    HostedPlayer(const CoreAnsx& bundle, int rate);    // throws if the engine doesn't start
    ~HostedPlayer() override;

    void choose(int program);    // loads the program in slot `program` of the library
    long latency() override { return host.delay(); }

private:
    void process(const Block& input, short channels, const Block& output) override;

    const PluginBundle bundle;
    HostedEffect host;
    void* engine = nullptr;    // handle that the functions in `bundle.calls` take
};
