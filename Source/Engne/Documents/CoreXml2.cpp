#include "CoreXml2.h"

#include "CoreButl.h"
#include "Deployment.h"
#include "StreamCipher.h"

#include <climits>

namespace {

const std::string mark = "$02";

std::string scrambled(std::string_view text, const std::string& number)
{
    return withKeyStream(text, Deployment::settings().archiveKey.str() + number);
}

}

CoreAnsx CoreXml2::settc(bool indent, bool spaced) const
{
    const std::string number = std::to_string(CoreButl::getrn(INT_MAX));
    return mark + number + "@" + scrambled(CoreXml_::settc(indent, spaced), number);
}

CoreNode* CoreXml2::getfc(const CoreAnsx& text)
{
    if (CoreXmlm::typeOf(text) != CoreXmlm::keyed)
        return CoreXml_::getfc(text);
    const std::string& whole = text.str();
    const size_t at = whole.find('@');
    if (at == std::string::npos)
        throw CoreAnsx("Malformed keyed document");
    return CoreXml_::getfc(
        scrambled(std::string_view(whole).substr(at + 1), whole.substr(mark.size(), at - mark.size())));
}

CoreSptr<CoreXml_> CoreXmlm::make(iCserializertypes type)
{
    return type == keyed ? std::make_shared<CoreXml2>() : std::make_shared<CoreXml_>();
}

CoreXmlm::iCserializertypes CoreXmlm::typeOf(const CoreAnsx& text)
{
    return text.str().starts_with(mark) ? keyed : plain;
}
