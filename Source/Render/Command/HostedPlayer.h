#pragma once

#include "HostedEffect.h"
#include "Player.h"

// Plays through the plug-in, as a host does.
class HostedPlayer : public Player {
public:
    HostedPlayer(const CoreAnsx& bundle, int rate);    // throws a text when its engine doesn't start
    ~HostedPlayer() override;

    void choose(int program);    // by its place in the library
    long latency() override { return host.delay(); }

private:
    void process(const Block& input, short channels, const Block& output) override;

    const PluginBundle bundle;
    HostedEffect host;
    void* engine = nullptr;    // as the bundle's calls reach it
};
