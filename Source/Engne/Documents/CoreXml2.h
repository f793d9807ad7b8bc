#pragma once

#include "CoreSptr.h"
#include "CoreXml_.h"

// A keyed document: its text is enciphered with the deployment's key and a random number. The text consists
// of "$02", the random number, "@" and the enciphered document. getfc also reads plain text.
class CoreXml2 : public CoreXml_ {
public:
    using CoreXml_::CoreXml_;
    CoreAnsx settc(bool indent = false, bool spaced = false) const override;
    CoreNode* getfc(const CoreAnsx& text) override;
};

// Creates plain and keyed documents, and recognises which of them a text is.
class CoreXmlm {
public:
    enum iCserializertypes { plain = 1, keyed = 2 };
    static CoreSptr<CoreXml_> make(iCserializertypes type);
    static iCserializertypes typeOf(const CoreAnsx& text);
    static CoreAnsx plainText(const CoreAnsx& text);    // deciphers keyed documents; returns others unchanged
};
