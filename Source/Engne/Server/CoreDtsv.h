#pragma once

#include "CoreDrng.h"
#include "CoreDsrv.h"
#include "ProcessorSetup.h"

// The server of one engine: it listens where its setup says, and starts a connection for each client that it
// serves. Without a readable setup, or a port, it doesn't listen; the log says so.
class CoreDtsv : public ServerContainer, private CoreTthh {
public:
    CoreDtsv(const CoreAnsx& folder, const CoreAnsx& setupName, MakeInstance makeInstance);
    ~CoreDtsv() override;

    void addrf(int slot) override { registry->addrf(slot); }
    void subrf(int slot) override { registry->subrf(slot); }
    CoreSptr<ServedInstance> getnb(int slot) override { return registry->getnb(slot); }
    const CoreSptr<CoreDsga>& getsg() const { return registry; }
    bool listens() const { return listening; }

private:
    void Execute() override;
    void readSetup(const CoreAnsx& folder, const CoreAnsx& setupName);
    void indexSetups(const CoreAnsx& folder);
    bool isLocal() const { return CoreSckt::trsla(settings.engineServerAddress) == CoreSckt::local; }
    bool listen();
    void startDiscovery();

    const CoreSptr<CorePool> pool = std::make_shared<CorePool>();
    ProcessorSetup settings;
    ServedSetup served;
    Doorkeeper door;
    CoreSptr<CoreDsga> registry;
    std::unique_ptr<CoreSckt> socket;    // that it listens on
    CoreAnsx hostAddress;                // as others reach it
    bool listening = false;
    std::vector<std::unique_ptr<CoreDsrv>> connections;
    std::unique_ptr<CoreDrng> ring;
};
