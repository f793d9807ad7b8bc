#pragma once

#include "CoreSptr.h"
#include "CoreXml_.h"

// The keyed document, whose text is enciphered: "$", the type in two digits, a random number, "@", then the
// text of the plain document, enciphered with the deployment's key and that number. getfc reads plain text as
// well.
class CoreXml2 : public CoreXml_ {
public:
    using CoreXml_::CoreXml_;
    CoreAnsx settc(bool indent = false, bool spaced = false) const override;
    CoreNode* getfc(const CoreAnsx& text) override;
};

// Makes documents by the number of their type, and recognises the type of a text.
class CoreXmlm {
public:
    enum iCserializertypes { plain = 1, keyed = 2 };
    static CoreSptr<CoreXml_> make(iCserializertypes type);
    static iCserializertypes typeOf(const CoreAnsx& text);
    static CoreAnsx plainText(const CoreAnsx& text);    // deciphers keyed documents; returns others unchanged
};
