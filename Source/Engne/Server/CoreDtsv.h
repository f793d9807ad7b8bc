#pragma once

#include "CoreDrng.h"
#include "CoreDsrv.h"
#include "ProcessorSetup.h"

// A server: listens at the address that its setup names, and starts a CoreDsrv for each connection that it
// admits. If the setup can't be read, or the port can't be used, the server logs this and doesn't listen.
class CoreDtsv : public ServerContainer, private CoreTthh {
public:
    CoreDtsv(const CoreAnsx& folder, const CoreAnsx& setupName, MakeInstance makeInstance);
    ~CoreDtsv() override;

    void addrf(int number) override { registry->addrf(number); }
    void subrf(int number) override { registry->subrf(number); }
    CoreSptr<ServedInstance> getnb(int number) override { return registry->getnb(number); }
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
    std::unique_ptr<CoreSckt> socket;    // the socket that listens
    CoreAnsx hostAddress;                // address by which other machines reach the server
    bool listening = false;
    std::vector<std::unique_ptr<CoreDsrv>> connections;
    std::unique_ptr<CoreDrng> ring;
};
