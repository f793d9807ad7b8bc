#include "ModelText.h"

#include <algorithm>
#include <juce_core/juce_core.h>
#include <new>

namespace {

constexpr std::size_t longestText = 32 << 20;    // bytes: models that run in real time need far less
constexpr int deepestNesting = 64;

// The parser is recursive, so a text with too many levels would overflow the stack.
bool nestsTooDeep(std::string_view json)
{
    int depth = 0;
    char quote = 0;
    for (std::size_t i = 0; i < json.size() && depth <= deepestNesting; ++i) {
        const char c = json[i];
        if (quote) {
            if (c == '\\')
                ++i;
            else if (c == quote)
                quote = 0;
        } else if (c == '"' || c == '\'') {
            quote = c;
        } else {
            depth += (c == '[' || c == '{') - (c == ']' || c == '}');
        }
    }
    return depth > deepestNesting;
}

juce::var parse(std::string_view json)
{
    if (json.size() > longestText || nestsTooDeep(json))
        return {};

    // The parser's containers don't check whether their allocations succeed. This allocation is meant to
    // throw first, if there is less memory than the parser can need. It calls the operators by their names,
    // as compilers may remove a `new` whose memory isn't used.
    ::operator delete(::operator new(64 * json.size()));

    std::string utf8;
    utf8.reserve(2 * json.size());
    for (unsigned char c : json) {
        if (c >= 0x80)
            utf8 += static_cast<char>(0xC0 | c >> 6);
        utf8 += static_cast<char>(c >= 0x80 ? 0x80 | (c & 0x3F) : c);
    }
    return juce::JSON::parse(juce::String::fromUTF8(utf8.data(), static_cast<int>(utf8.size())));
}

int wholeNumber(const juce::var& value)
{
    constexpr double limit = std::numeric_limits<int>::max();
    const double number = value;
    return number == number ? static_cast<int>(std::clamp(number, -limit, limit)) : 0;
}

template <typename Value>
std::vector<Value> list(const juce::var& value, auto convert)
{
    std::vector<Value> values;
    if (const juce::Array<juce::var>* array = value.getArray())
        std::ranges::transform(*array, std::back_inserter(values), convert);
    return values;
}

}

std::optional<WaveNet> readModel(std::string_view json)
{
    const juce::var model = parse(json);
    const WaveNetShape shape{.inputChannels = wholeNumber(model["input_channels"]),
                             .outputChannels = wholeNumber(model["output_channels"]),
                             .residualChannels = wholeNumber(model["residual_channels"]),
                             .filterWidth = wholeNumber(model["filter_width"]),
                             .activation = model["activation"].toString().toStdString(),
                             .dilations = list<int>(model["dilations"], wholeNumber)};
    if (model.isVoid() || !shape.valid())
        return {};

    std::optional<WaveNet> network(shape);
    for (const juce::var& record : list<juce::var>(model["variables"], std::identity())) {
        const auto values = list<float>(
            record["data"], [](const juce::var& value) { return static_cast<float>(double(value)); });
        if (!network->setWeight(wholeNumber(record["layer_idx"]), values,
                                record["name"].toString().toStdString()))
            return {};
    }
    return network;
}
