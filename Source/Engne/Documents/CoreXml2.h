#pragma once

#include "CoreSptr.h"
#include "CoreXml_.h"

// The keyed document: "$", its type in two digits, a key in decimals, "@", then the text of a plain one,
// scrambled with the deployment's key and that number. It reads plain text as well.
class CoreXml2 : public CoreXml_ {
public:
    using CoreXml_::CoreXml_;
    CoreAnsx settc(bool indent = false, bool spaced = false) const override;
    CoreNode* getfc(const CoreAnsx& text) override;
};

// The kinds of documents by their number.
class CoreXmlm {
public:
    enum iCserializertypes { plain = 1, keyed = 2 };
    static CoreSptr<CoreXml_> make(iCserializertypes type);
    static iCserializertypes typeOf(const CoreAnsx& text);
    static CoreAnsx plainText(const CoreAnsx& text);    // what a plain document would hold
};
