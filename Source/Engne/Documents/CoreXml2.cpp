/*
 * Adds a cipher around the plain document's text: settc enciphers what the base class writes, and
 * getfc deciphers before the base class parses. Both use scrambled, which undoes itself when it
 * gets the same key and number. CoreXmlm chooses the class for a type and tells the two kinds of
 * text apart.
 */
#include "CoreXml2.h"

#include "CoreButl.h"
#include "Deployment.h"
#include "StreamCipher.h"

#include <climits>

namespace {

const std::string mark = "$02";

// Returns the text of a keyed (enciphered) document without a file's header lines; empty for other texts.
std::string_view keyedPart(std::string_view text)
{
    const std::string_view header = CoreButl::sCxmlheader;
    if (text.starts_with(header)) {
        text.remove_prefix(header.size());
        // Drops the file's final line break, which would otherwise be deciphered as part of the
        // document.
        text.remove_suffix(text.ends_with('\n'));
    }
    return text.starts_with(mark) ? text : std::string_view();
}

std::string scrambled(std::string_view text, const std::string& number)
{
    return withKeyStream(text, Deployment::settings().archiveKey.str() + number);
}

}

CoreAnsx CoreXml2::settc(bool indent, bool spaced) const
{
    const std::string number = std::to_string(CoreButl::getrn(INT_MAX));
    // The number stays readable, because plainText needs it to form the same key stream.
    return mark + number + "@" + scrambled(CoreXml_::settc(indent, spaced), number);
}

CoreNode* CoreXml2::getfc(const CoreAnsx& text)
{
    return CoreXml_::getfc(CoreXmlm::plainText(text));
}

CoreSptr<CoreXml_> CoreXmlm::make(iCserializertypes type)
{
    return type == keyed ? std::make_shared<CoreXml2>() : std::make_shared<CoreXml_>();
}

CoreXmlm::iCserializertypes CoreXmlm::typeOf(const CoreAnsx& text)
{
    return keyedPart(text).empty() ? plain : keyed;
}

CoreAnsx CoreXmlm::plainText(const CoreAnsx& text)
{
    const std::string_view whole = keyedPart(text);
    if (whole.empty())
        return text;
    const size_t at = whole.find('@');
    if (at == whole.npos)
        throw CoreAnsx("Malformed keyed document");
    // In "$02417@...", '@' is at 6, so the number is "417" and the cipher text starts at 7.
    return scrambled(whole.substr(at + 1), std::string(whole.substr(mark.size(), at - mark.size())));
}
