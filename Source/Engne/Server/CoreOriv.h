#pragma once

#include "CoreAnsx.h"

// Interface of a mixing console that an application may attach to a server, for the server's clients. Without
// a console, clients get the default results below.
class CoreOriv {
public:
    static constexpr const char* sCnovalue = "";
    static constexpr int iCnovalue = -1;
    static constexpr double dCnovalue = -1;

    using iCo3channeltypes = int;
    using iCo3applytypes = int;
    using iCo3mpactiontypes = int;
    using iCo3vpactiontypes = int;

    struct CoreVclc {    // values that the console keeps under the number `index`
        int index = -1;
        int subindex = 0;
        int value = 0;
        int value2 = 0;
        CoreAnsx text;
        int value3 = -1;
        double double1 = -1;
        double double2 = -1;
        int value4 = 0;
        int value5 = 0;
        int selector = -1;
        CoreAnsx text2, text3;
    };
    struct ColumnState {
        int value = 0;
        bool flag = false;
        int value2 = -1;
        int value3 = -1;
        int value4 = -1;
        double gain = 1;
    };
    struct CoreColc : ColumnState {    // a column of the console
        CoreAnsx name;
        int index = -1;
        const ColumnState* attached = nullptr;    // the console's values for this column; set by o3gc_
        CoreAnsx label;
        CoreVclc locator1, locator2;
        double level = -1;
    };
    struct CoreBulc {    // a bus
        CoreAnsx text;
        int value = -1;
        int value2 = -1;
        int value3 = 0;
        CoreAnsx text2;
    };
    struct CoreMxlc {    // an entry of a mix
        int index = -1;
        int value = -1;
        bool flag = true;
    };

    virtual ~CoreOriv() = default;

    // Operations that take a non-const record return whether they have filled it.
    virtual int o3gcs(iCo3channeltypes) { return iCnovalue; }
    virtual void* geti_() { return nullptr; }
    virtual void* geto_() { return nullptr; }
    virtual void run__(int) {}
    virtual CoreAnsx o3gmp(int) { return sCnovalue; }
    virtual CoreAnsx o3gne() { return sCnovalue; }
    virtual bool o3sv_(const CoreVclc&) { return false; }
    virtual bool o3gv_(CoreVclc&) { return false; }
    virtual bool o3svd(const CoreVclc&, const CoreVclc&, bool, int) { return false; }
    virtual bool o3svb(const CoreBulc&) { return false; }
    virtual bool o3svc(iCo3applytypes) { return false; }
    virtual bool o3gvt(CoreVclc&, int) { return false; }
    virtual bool o3gc_(CoreColc&) { return false; }
    virtual bool o3sc_(const CoreColc&) { return false; }
    virtual CoreAnsx o3gdc(bool, bool) { return sCnovalue; }
    virtual bool o3sdc(const CoreAnsx&) { return false; }
    virtual bool o3svk(const CoreVclc&, int /*key*/, int /*value*/) { return false; }
    virtual int o3gvk(const CoreVclc&, int /*key*/) { return iCnovalue; }
    virtual bool o3svk(int /*key*/, int /*value*/) { return false; }
    virtual int o3gvk(int /*key*/, int /*otherwise*/) { return iCnovalue; }
    virtual bool o3svs(const CoreVclc&, int /*key*/, const CoreAnsx&) { return false; }
    virtual CoreAnsx o3gvs(const CoreVclc&, int /*key*/) { return sCnovalue; }
    virtual bool o3gvb(CoreVclc&, CoreBulc&) { return false; }
    virtual bool o3gvb(CoreVclc&, CoreBulc&, int) { return false; }
    virtual bool o3dp_(const CoreVclc&, iCo3mpactiontypes) { return false; }
    virtual bool o3dps(int /*index*/, iCo3vpactiontypes) { return false; }
    virtual bool o3svm(const CoreVclc&, const CoreMxlc&) { return false; }
    virtual bool o3gvm(const CoreVclc&, CoreMxlc&) { return false; }
    virtual bool o3gvc(CoreVclc&) { return false; }
};

// Interface of the transport of a mixing console.
class CoreOrav {
public:
    virtual ~CoreOrav() = default;

    virtual bool setog(CoreOriv*) { return false; }
    virtual bool o3loa(int, int) { return false; }
    virtual bool o3sta() { return false; }
    virtual bool o3stp() { return false; }
    virtual CoreAnsx o3gad(int) { return {}; }
    virtual int o3gvk(int /*key*/, int /*otherwise*/) { return CoreOriv::iCnovalue; }
};

// Interface of the directory of servers (CoreDrng). Without a CoreDrng, clients get the default results
// below.
class CoreDrnv {
public:
    struct CoreRdlc {    // the record by which a server is announced
        CoreAnsx name = "0";
        CoreAnsx suffix = "0";
        CoreAnsx address = "0";
        CoreAnsx payload = "0";    // address and port, which still identify a server after a change of name
        int port = 0;
        int alive = -1;    // longest measured gap between the server's records, in microseconds; -1: none
    };

    virtual ~CoreDrnv() = default;

    virtual CoreAnsx getdr(bool /*own*/) { return {}; }      // returns all records, or only this server's own
    virtual bool setdr(const CoreAnsx&) { return false; }    // adds another server's directory
    virtual bool brddr() { return false; }                   // sends the directory to all linked servers
    virtual bool isdr_() { return false; }                   // returns whether any server is linked
    virtual int getrc() { return 0; }                        // returns how many servers are linked
    // getdn and setdn read and set the next server, to which this server redirects its clients.
    virtual bool getdn(CoreAnsx& address, int& port)
    {
        address = "";
        port = -1;
        return true;
    }
    virtual void setdn(const CoreAnsx&) {}
    virtual void setdn(int) {}
    virtual void debug() {}    // prints the directory of servers
};
