#include "CoreXml_.h"

#include "CoreButl.h"
#include "Files.h"

#include <cstring>
#include <pugixml.hpp>

namespace {

// What the writer escapes is all that the reader decodes: texts of files written without escapes stay as they
// are.
constexpr struct {
    char character;
    std::string_view escape;
} escapes[] = {{'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}};

std::string escaped(const CoreAnsx& text)
{
    std::string result;
    for (const char c : text.str()) {
        std::string_view written(&c, 1);
        for (const auto& [character, escape] : escapes)
            if (c == character)
                written = escape;
        result += written;
    }
    return result;
}

CoreAnsx decoded(const char* text)
{
    std::string result;
    while (const char* ampersand = std::strchr(text, '&')) {
        result.append(text, ampersand);
        text = ampersand + 1;
        char character = '&';
        for (const auto& [meant, escape] : escapes)
            if (std::strncmp(ampersand, escape.data(), escape.size()) == 0) {
                character = meant;
                text = ampersand + escape.size();
            }
        result += character;
    }
    return result += text;
}

// Text in two-byte characters, as some editors save it, is reduced to one byte each.
std::string inOneByteCharacters(std::string_view text)
{
    constexpr std::string_view twoByteMark = "\xff\xfe";
    if (!text.starts_with(twoByteMark))
        return std::string(text);
    std::string reduced;
    for (size_t i = twoByteMark.size(); i + 1 < text.size(); i += 2)
        reduced += text[i + 1] ? '?' : text[i];
    return reduced;
}

// Everything below an element, or its value. Blanks in a value count, those between elements don't.
void fill(CoreNode& target, const pugi::xml_node& source, int depth = 0)
{
    constexpr int deepest = 256;
    if (depth > deepest)
        throw CoreAnsx("Malformed XML: nested too deeply");
    for (pugi::xml_node child = source.first_child(); child; child = child.next_sibling())
        if (child.type() == pugi::node_element)
            fill(target.getcn().emplace_back(child.name()), child, depth + 1);
    if (target.leaf_() && depth > 0)
        target.setvl(decoded(source.child_value()));
}

struct Layout {
    bool indent;
    bool spaced;
};

void write(std::string& text, const CoreNode& element, int level, Layout layout)
{
    const std::string margin(layout.indent ? 2 * level : 0, ' ');
    const std::string lineEnd = layout.indent ? "\n" : "";
    const std::string name = element.gettx().str();

    text += margin + "<" + name + ">";
    if (element.leaf_()) {
        const std::string value = escaped(element.getvl().Trim());
        text += value.empty() ? "" : " " + value + " ";
    } else {
        text += lineEnd;
        for (const CoreNode& child : element.getcn())
            write(text, child, level + 1, layout);
        text += margin;
    }
    text += "</" + name + ">" + lineEnd;
    if (layout.indent && layout.spaced && level == 0)
        text += "\n";
}

}

CoreNode* CoreXml_::getfc(const CoreAnsx& text)
{
    if (text == "0") {
        root.reset();
        return nullptr;
    }
    std::string source = inOneByteCharacters(text);
    source.resize(std::strlen(source.c_str()));    // stored texts may end with a zero byte

    pugi::xml_document parsed;
    constexpr unsigned options =
        pugi::parse_cdata | pugi::parse_ws_pcdata_single | pugi::parse_fragment | pugi::parse_embed_pcdata;
    const auto result =
        parsed.load_buffer_inplace(source.data(), source.size(), options, pugi::encoding_utf8);
    if (!result)
        throw CoreAnsx("Malformed XML: ") + result.description();
    for (const pugi::xml_node& top : parsed)
        if (top.type() == pugi::node_pcdata && CoreAnsx(top.value()).Trim() != "")
            throw CoreAnsx("Malformed XML: text outside of elements");

    CoreNode tree("ROOT");
    fill(tree, parsed);
    return &root.emplace(std::move(tree));
}

CoreNode* CoreXml_::getff(const CoreAnsx& path, bool)
{
    const auto content = readFile(path);
    return content ? getfc(*content) : nullptr;
}

CoreAnsx CoreXml_::settc(bool indent, bool spaced) const
{
    if (!root)
        return "0";
    std::string text;
    for (const CoreNode& top : root->getcn())
        write(text, top, 0, {indent, spaced});
    return text;
}

bool CoreXml_::settf(const CoreAnsx& path, bool indent, bool spaced, bool) const
{
    return CoreButl::svatx(path, settc(indent, spaced));
}

void CoreXml_::bldrt(const CoreAnsx& name)
{
    root.emplace("ROOT").addcd(CoreNode(name));
}

void CoreXml_::pappd(const CoreNode::Path& path, CoreNode node)
{
    if (!root)
        root.emplace("ROOT");
    root->make(path).addcd(std::move(node));
}

void CoreXml_::pappr(const CoreNode::Path& path, const CoreAnsx& value, bool replace)
{
    if (path.empty())
        return;
    if (!root)
        root.emplace("ROOT");
    root->prplc(path, CoreNode(path.back(), value), replace);
}

void CoreXml_::pdlte(const CoreNode::Path& path)
{
    if (root)
        root->pdlte(path);
}

void CoreXml_::pmove(const CoreNode::Path& from, CoreXml_& source, const CoreNode::Path& to)
{
    if (from.empty() || !source.root)
        return;
    CoreNode* parent = source.root->find(CoreNode::Path(from.begin(), from.end() - 1));
    if (auto moved = parent ? parent->getdc(from.back()) : std::nullopt)
        pappd(to, std::move(*moved));
}

void CoreXml_::merge(CoreXml_& other)
{
    CoreNode* target = root ? root->getcd() : nullptr;
    CoreNode* source = other.root ? other.root->getcd() : nullptr;
    if (!target || !source)
        return;
    for (const CoreNode& child : source->getcn())
        target->delcn(child.gettx());
    target->getcn().splice(target->getcn().end(), source->getcn());
}

void CoreXml_::merge(CoreNode& sourceRoot, CoreNode& targetRoot, const CoreAnsx& key)
{
    const CoreAnsx sequence = "SEQUENCE";
    CoreNode* source = sourceRoot.getcd(key);
    CoreNode* target = targetRoot.getcd(key);
    if (!source || !target)
        return;
    for (auto next = source->getcn().begin(); next != source->getcn().end();) {
        const auto child = next++;
        if (!child->getcd(sequence))
            continue;
        const double place = child->getld(sequence);
        target->getcn().remove_if(
            [&](auto& old) { return old.getcd(sequence) && old.getld(sequence) == place; });
        target->getcn().splice(target->getcn().end(), source->getcn(), child);
    }
}

void CoreXml_::patch(const CoreNode* source, CoreNode* target)
{
    if (source && target)
        CoreNode::merge(*source, *target);
}
