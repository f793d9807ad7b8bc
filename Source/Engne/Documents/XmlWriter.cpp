#include "XmlWriter.h"

#include "CoreButl.h"
#include "Latin1.h"
#include "NoValue.h"
#include "XmlReader.h"

#include <algorithm>
#include <span>

namespace {

std::string escaped(const CoreAnsx& text)
{
    std::string result;
    for (const char c : text.str()) {
        std::string_view written(&c, 1);
        for (const XmlEscape& known : xmlEscapes)
            if (c == known.character && known.written)
                written = known.escape;
        result += written;
    }
    return result;
}

// Returns whether an element has another value, be it in Latin-1 or UTF-8. Blanks around a value only matter
// if it is 0. Of two elements that contain others, neither has a value.
bool isChanged(const CoreNode& old, const CoreNode& wanted)
{
    const CoreAnsx &before = old.getvl(), &now = wanted.getvl();
    return old.leaf_() != wanted.leaf_() || hasValue(before) != hasValue(now) ||
           fromUtf8(before.Trim().str()) != fromUtf8(now.Trim().str());
}

// Takes the element that replaces `child` out of `wanted`. Returns nothing if `child` has to be removed.
// `end` is the end of the list that contains `child`.
std::optional<CoreNode> takeNext(CoreNode& wanted, CoreNode::Children::const_iterator child,
                                 CoreNode::Children::const_iterator end)
{
    const auto hasName = [name = fromUtf8(child->gettx().str())](const CoreNode& other) {
        return sameName(fromUtf8(other.gettx().str()), name);
    };
    const auto next = std::ranges::find_if(wanted.getcn(), hasName);
    if (next == wanted.getcn().end())
        return {};
    // Of several elements with the same name, the last one is read. So if some of them have to be removed,
    // the last ones get the new values.
    if (isChanged(*child, *next) &&
        std::count_if(child, end, hasName) > std::ranges::count_if(wanted.getcn(), hasName))
        return {};
    CoreNode taken = std::move(*next);
    wanted.getcn().erase(next);
    return taken;
}

// Appends what stands between the two tags of an element.
void writeContent(std::string& text, const CoreNode& element, int level, XmlLayout layout)
{
    if (element.leaf_()) {
        const std::string value = escaped(element.getvl().Trim());
        text += value.empty() ? "" : " " + value + " ";
        return;
    }
    text += layout.indent ? "\n" : "";
    for (const CoreNode& child : element.getcn())
        writeXml(text, child, level + 1, layout);
    text.append(layout.indent ? 2 * level : 0, ' ');
}

// Copies a text from its beginning to its end, and changes elements on the way.
class Rewriter {
public:
    Rewriter(std::string_view text, bool isUtf8, const char* lineEnd)
        : text(text), isUtf8(isUtf8), lineEnd(lineEnd), root(readXml(text, &places))
    {
    }

    std::string write(const CoreNode& wanted)
    {
        change(root, wanted, text.size(), 0);
        copyTo(text.size());
        return std::move(result);
    }

private:
    // Gives the element `old` the children of `wanted`. Those that `old` lacks come at `end`, the end of its
    // text.
    void change(const CoreNode& old, CoreNode wanted, size_t end, int level)
    {
        for (auto child = old.getcn().begin(); child != old.getcn().end(); ++child)
            if (const auto next = takeNext(wanted, child, old.getcn().end()))
                replace(*child, *next, level);
            else
                remove(*child);
        if (wanted.leaf_())
            return;

        copyTo(text.substr(0, end).find_last_not_of(" \t\r\n") + 1);
        for (const CoreNode& child : wanted.getcn()) {
            result += result.empty() ? "" : lineEnd;
            std::string added;
            writeXml(added, child, level, {.indent = true});
            added.pop_back();    // the text goes on with a line end of its own
            append(added);
        }
    }

    // Appends what is new, with the encoding and the line ends of the text.
    void append(const std::string& added)
    {
        result += CoreButl::rplce(CoreButl::rplce(isUtf8 ? toUtf8(added) : added, "\r", ""), "\n", lineEnd);
    }

    void replace(const CoreNode& old, const CoreNode& wanted, int level)
    {
        copyTo(beginOf(old));
        if (!old.leaf_() && !wanted.leaf_())
            change(old, wanted, text.rfind('<', endOf(old) - 1), level + 1);
        else if (isChanged(old, wanted))
            replaceContent(old, wanted);
        copyTo(endOf(old));
    }

    // Keeps the tags, as they can have attributes.
    void replaceContent(const CoreNode& old, const CoreNode& wanted)
    {
        const std::string_view element = places.elements.at(&old), tag = element.substr(0, element.find('>'));
        const bool hasEnd = !tag.ends_with('/');
        std::string content;
        writeContent(content, wanted, 0, {});

        result.append(hasEnd ? tag : trimmed(tag.substr(0, tag.size() - 1))).append(">");
        append(content);
        result += hasEnd ? element.substr(element.rfind('<')) : "</" + old.gettx().str() + ">";
        leaveOut(old);
    }

    // Leaves out what hasn't been copied of an element, but keeps its comments.
    void leaveOut(const CoreNode& old)
    {
        for (const std::string_view comment : commentsIn(old))
            result.append(" ").append(comment);
        done = endOf(old);
    }

    std::span<const std::string_view> commentsIn(const CoreNode& element) const
    {
        const auto from = [&](size_t place) {
            return std::ranges::lower_bound(places.comments, text.data() + place, {},
                                            [](std::string_view comment) { return comment.data(); });
        };
        return {from(beginOf(element)), from(endOf(element))};
    }

    // Also removes the element's line, unless something else is on it, or a comment is in the element.
    void remove(const CoreNode& old)
    {
        const size_t before = text.substr(0, beginOf(old)).find_last_not_of(" \t");
        const size_t behind = text.find_first_not_of(" \t\r", endOf(old));
        const bool alone = commentsIn(old).empty() && before != text.npos && text[before] == '\n' &&
                           (behind == text.npos || text[behind] == '\n');
        copyTo(alone ? before - text.substr(0, before).ends_with('\r') : beginOf(old));
        leaveOut(old);
    }

    void copyTo(size_t end)
    {
        result += text.substr(done, end - done);
        done = end;
    }
    size_t beginOf(const CoreNode& element) const
    {
        return places.elements.at(&element).data() - text.data();
    }
    size_t endOf(const CoreNode& element) const
    {
        return beginOf(element) + places.elements.at(&element).size();
    }

    const std::string_view text;
    const bool isUtf8;
    const char* const lineEnd;
    XmlPlaces places;
    const CoreNode root;
    std::string result;
    size_t done = 0;    // how much of the text has been copied or left out
};

}

void writeXml(std::string& text, const CoreNode& element, int level, XmlLayout layout)
{
    const std::string name = element.gettx().str();
    text.append(layout.indent ? 2 * level : 0, ' ');
    text += "<" + name + ">";
    writeContent(text, element, level, layout);
    text += "</" + name + ">" + (layout.indent ? "\n" : "");
    if (layout.indent && layout.spaced && level == 0)
        text += "\n";
}

std::string rewriteXml(std::string_view text, const CoreNode& root)
{
    if (text.starts_with(utf16Mark))
        return utf8ToUtf16(rewriteXml(utf16ToUtf8(text), root));

    const std::string mark(text.substr(0, text.starts_with(utf8Mark) ? utf8Mark.size() : 0));
    text = text.substr(mark.size(), text.find('\0') - mark.size());
    if (trimmed(text).empty())
        return mark + CoreButl::sCxmlheader + Rewriter("", !mark.empty(), "\n").write(root) + "\n";

    const std::string declaration = xmlDeclaration(text);
    const bool isAscii = std::ranges::none_of(text, [](char byte) { return byte & 0x80; });
    // Many editors write UTF-8 whatever the declaration says.
    const bool isUtf8 = !mark.empty() || declaration.find("utf-8") != declaration.npos ||
                        (isAscii ? declaration.find("encoding") == declaration.npos : toUtf8(text) == text);
    return mark + Rewriter(text, isUtf8, text.find("\r\n") == text.npos ? "\n" : "\r\n").write(root);
}
