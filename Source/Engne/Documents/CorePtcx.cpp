#include "CorePtcx.h"

#include "CoreButl.h"

void CorePtcx::init_(const CoreAnsx& newText)
{
    CoreXml_ document;
    const CoreNode* root = document.getfc(newText);
    patches = root ? std::optional(*root) : std::nullopt;
    text = newText;
}

const CoreNode* CorePtcx::patchFor(const CoreAnsx& name) const
{
    if (!patches)
        return nullptr;
    const CoreNode* exact = patches->getcd(CoreButl::getfn(name, false));
    return exact ? exact : patches->getcd(CoreButl::getfn(name, true));
}

void CorePtcx::patch(CoreXml_& document, const CoreAnsx& name) const
{
    CoreXml_::patch(patchFor(name), document.getrt());
}

void CorePtcx::patch(CoreAnsx& target, const CoreAnsx& name) const
{
    if (!patchFor(name))
        return;
    CoreXml_ document;
    document.getfc(target);
    patch(document, name);
    target = document.settc();
}

CoreAnsx CorePtcx::ptchr(const CoreAnsx& target, const CoreAnsx& patchText)
{
    CoreXml_ patch;
    const CoreNode* root = patch.getfc(patchText);
    if (const CoreNode* element = root ? root->getcd("PATCH") : nullptr)
        root = element;
    CoreXml_ document;
    document.getfc(target);
    CoreXml_::patch(root, document.getrt());
    return document.settc();
}
