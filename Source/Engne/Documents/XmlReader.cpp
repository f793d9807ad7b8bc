#include "XmlReader.h"

#include <algorithm>

namespace {

// A tag's text up to its first white space: attributes and the like don't count. A "<" ends it too.
std::string_view nameOf(std::string_view tag)
{
    const auto end = std::ranges::find_if(tag, [](char c) { return isWhiteSpace(c) || c == '<'; });
    return tag.substr(0, end - tag.begin());
}

[[noreturn]] void fail(const char* why)
{
    throw CoreAnsx("Malformed XML: ") + why;
}

CoreAnsx decoded(std::string_view text)
{
    size_t ampersand = text.find('&');
    if (ampersand == text.npos)
        return text;

    std::string result;
    for (; ampersand != text.npos; ampersand = text.find('&')) {
        result += text.substr(0, ampersand);
        text.remove_prefix(ampersand);
        const auto known = std::ranges::find_if(
            xmlEscapes, [&](const XmlEscape& known) { return text.starts_with(known.escape); });
        const bool escaped = known != std::end(xmlEscapes);
        result += escaped ? known->character : '&';
        text.remove_prefix(escaped ? known->escape.size() : 1);
    }
    return result += text;
}

class Reader {
public:
    explicit Reader(std::string_view text) : rest(text) {}

    CoreNode read()
    {
        CoreNode root("ROOT");
        open = {&root};
        while (readTag())
            ;
        if (open.size() > 1)
            fail("an element has no end");
        return root;
    }

private:
    // Takes what comes before the next tag, and the tag. False at the end of the text.
    bool readTag()
    {
        const size_t start = rest.find('<');
        const std::string_view between = rest.substr(0, start);
        if (open.size() == 1 && !std::ranges::all_of(between, isWhiteSpace))
            fail("text outside of elements");
        if (start == rest.npos)
            return false;

        rest.remove_prefix(start + 1);
        if (rest.starts_with("!--")) {
            take("-->");
            return true;
        }
        const std::string_view tag = take(">");
        if (tag.starts_with('/'))
            close(tag.substr(1), between);
        else if (!tag.starts_with('?') && !tag.starts_with('!'))
            begin(tag);
        return true;
    }

    std::string_view take(std::string_view end)
    {
        const size_t size = rest.find(end);
        if (size == rest.npos)
            fail("a tag has no end");
        const std::string_view taken = rest.substr(0, size);
        rest.remove_prefix(size + end.size());
        return taken;
    }

    void begin(std::string_view tag)
    {
        constexpr size_t deepest = 256;
        const bool empty = tag.ends_with('/');
        if (empty)
            tag.remove_suffix(1);
        const std::string_view name = nameOf(tag);
        if (name.empty() || tag.substr(name.size()).starts_with('<'))
            fail("a tag has no name");
        if (open.size() > deepest)
            fail("nested too deeply");
        CoreNode& element = open.back()->getcn().emplace_back(CoreAnsx(name));
        if (!empty)
            open.push_back(&element);
    }

    void close(std::string_view name, std::string_view value)
    {
        CoreNode& element = *open.back();
        const std::string_view begun = element.gettx();
        if (open.size() == 1 || (name != begun && nameOf(name) != begun))
            fail("an end without its element");
        if (element.leaf_())
            element.setvl(decoded(value));
        open.pop_back();
    }

    std::string_view rest;
    std::vector<CoreNode*> open;    // the element that is being read, after all that hold it
};

}

CoreNode readXml(std::string_view text)
{
    return Reader(text).read();
}
