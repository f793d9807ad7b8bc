#include "CoreDcry.h"

#include "CoreXml_.h"
#include "NoValue.h"

CoreDcry::CoreDcry(const CoreAnsx& file)
{
    CoreXml_ document;
    const CoreNode* root = document.getff(file);
    const CoreNode* content = root ? root->getcd("DICTIONARY") : nullptr;
    if (!content)
        return;
    for (const CoreNode& dictionary : content->getcn()) {
        Texts& texts = dictionaries[dictionary.gettx().UpperCase().Trim()];
        for (const CoreNode& entry : dictionary.getcn()) {
            const CoreAnsx text = entry.getvl().Trim();
            if (hasValue(text))
                texts.try_emplace(entry.gettx().UpperCase().Trim(), text);
        }
    }
}

CoreAnsx CoreDcry::getvl(const CoreAnsx& dictionary, const CoreAnsx& key) const
{
    const auto texts = dictionaries.find(dictionary);
    if (texts == dictionaries.end())
        return key;
    const auto found = texts->second.find(key);
    return found == texts->second.end() ? key : found->second;
}
