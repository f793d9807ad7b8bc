#include "XmlWriter.h"

#include "XmlReader.h"

#include <deque>
#include <map>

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

// Copies a text from its beginning to its end, and changes elements on the way.
class Rewriter {
public:
    explicit Rewriter(std::string_view text) : text(text), root(readXml(text, &places)) {}

    std::string write(const CoreNode& wanted)
    {
        change(root, wanted, 0);
        copyTo(text.size());
        return std::move(result);
    }

private:
    // Gives the element `old` the children of `wanted`. Among children with the same name, the first one
    // takes the place of the first one, and so on.
    void change(const CoreNode& old, const CoreNode& wanted, int level)
    {
        std::map<std::string, int> following;    // how many old children of a name are still to come
        for (const CoreNode& child : old.getcn())
            ++following[child.key()];
        std::map<std::string, std::deque<const CoreNode*>> left;
        for (const CoreNode& child : wanted.getcn())
            left[child.key()].push_back(&child);

        for (const CoreNode& child : old.getcn()) {
            const std::string name = child.key();
            std::deque<const CoreNode*>& next = left[name];
            if (next.empty()) {
                remove(child);
            } else {
                replace(child, *next.front(), level);
                next.pop_front();
            }
            if (--following[name] == 0)
                for (; !next.empty(); next.pop_front())
                    add(*next.front(), level);
        }
        for (const CoreNode& child : wanted.getcn())
            if (!following.contains(child.key()))
                add(child, level);
    }

    void replace(const CoreNode& old, const CoreNode& wanted, int level)
    {
        copyTo(beginOf(old));
        if (!old.leaf_() && !wanted.leaf_()) {
            change(old, wanted, level + 1);
        } else if (!old.leaf_() || !wanted.leaf_() || old.getvl() != wanted.getvl()) {
            writeXml(result, wanted, 0, {});
            done = endOf(old);
        }
        copyTo(endOf(old));
    }

    void remove(const CoreNode& old)
    {
        const size_t before = text.substr(0, beginOf(old)).find_last_not_of(" \t");
        copyTo(before != text.npos && text[before] == '\n' ? before : beginOf(old));
        done = endOf(old);
    }

    void add(const CoreNode& wanted, int level)
    {
        std::string lines;
        writeXml(lines, wanted, level, {.indent = true});
        lines.pop_back();    // the text goes on with a line end of its own
        result += (result.empty() ? "" : "\n") + lines;
    }

    void copyTo(size_t end)
    {
        result += text.substr(done, end - done);
        done = end;
    }
    size_t beginOf(const CoreNode& element) const { return places.at(&element).data() - text.data(); }
    size_t endOf(const CoreNode& element) const { return beginOf(element) + places.at(&element).size(); }

    const std::string_view text;
    XmlPlaces places;
    const CoreNode root;
    std::string result;
    size_t done = 0;    // how much of the text has been copied or left out
};

}

void writeXml(std::string& text, const CoreNode& element, int level, XmlLayout layout)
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
            writeXml(text, child, level + 1, layout);
        text += margin;
    }
    text += "</" + name + ">" + lineEnd;
    if (layout.indent && layout.spaced && level == 0)
        text += "\n";
}

std::string rewriteXml(std::string_view text, const CoreNode& root)
{
    std::string converted;
    text = trimmed(latin1Xml(text, converted));
    while (text.starts_with("<?"))
        text = trimmed(text.substr(std::min(text.size(), text.find('>') + 1)));
    return Rewriter(text).write(root);
}
