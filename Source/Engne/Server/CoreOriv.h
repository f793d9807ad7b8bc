#pragma once

#include "CoreAnsx.h"

// A mixing console that a program may attach to a server, so that the server's clients reach it. Without one
// every question is answered by the defaults here.
class CoreOriv {
public:
    static constexpr const char* sCnovalue = "";
    static constexpr int iCnovalue = -1;
    static constexpr double dCnovalue = -1;

    using iCo3channeltypes = int;
    using iCo3applytypes = int;
    using iCo3mpactiontypes = int;
    using iCo3vpactiontypes = int;

    struct CoreVclc {    // where a value is, and the value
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
        const ColumnState* attached = nullptr;    // the console's own record, once it has answered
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

    // Those that fill a record answer whether they did.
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

// The transport beside the console.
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

// What a server knows of other servers. Without discovery it knows none.
class CoreDrnv {
public:
    struct CoreRdlc {    // what a server says of itself
        CoreAnsx name = "0";
        CoreAnsx suffix = "0";
        CoreAnsx address = "0";
        CoreAnsx payload = "0";    // address and port: it tells servers apart, whatever their names
        int port = 0;
        int alive = -1;    // in a directory: the longest time that it wasn't heard of, in microseconds
    };

    virtual ~CoreDrnv() = default;

    virtual CoreAnsx getdr(bool /*own*/) { return {}; }    // the directory
    virtual bool setdr(const CoreAnsx&) { return false; }
    virtual bool brddr() { return false; }    // tells all linked servers
    virtual bool isdr_() { return false; }
    virtual int getrc() { return 0; }    // how many are linked
    // The next server, for clients that this one sends on.
    virtual bool getdn(CoreAnsx& address, int& port)
    {
        address = "";
        port = -1;
        return true;
    }
    virtual void setdn(const CoreAnsx&) {}
    virtual void setdn(int) {}
    virtual void debug() {}
};
