/*
 * Serves as a reference for a WaveNet implementation: it makes up a small model, writes it as JSON
 * and computes its output slowly but plainly in double precision. The constructor draws all
 * weights into one map, keyed by layer and name, and both json and run read that map, so the text
 * and the calculation describe the same network. Layer -1 holds the input convolution, and the
 * index after the last layer holds the output mix. The generator has a fixed seed, so equal
 * constructor arguments give equal weights within a build.
 */
#pragma once

#include <cmath>
#include <map>
#include <random>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

// A model with random weights. `json` returns the model's text, and `run` calculates its output by the
// textbook's formula.
class TestModel {
public:
    using Channels = std::vector<std::vector<double>>;

    // Needs at least one dilation, because run mixes the outputs of the layers at its end. Any
    // name ending in "gated", so also "softgated", doubles the output channels of the layers'
    // convolutions: the second half drives the gates.
    TestModel(int residualChannels, int filterWidth, std::string activationName,
              std::vector<int> dilationFrames)
        : channels(residualChannels), width(filterWidth), activation(std::move(activationName)),
          dilations(std::move(dilationFrames)), gated(activation.ends_with("gated"))
    {
        const int layers = dilations.size(), convChannels = gated ? 2 * channels : channels;
        randomise(-1, "W", channels);
        randomise(-1, "b", channels);
        for (int layer = 0; layer < layers; ++layer) {
            randomise(layer, "W_conv", width * channels * convChannels);
            randomise(layer, "b_conv", convChannels);
            randomise(layer, "W_out", channels * channels);
            randomise(layer, "b_out", channels);
        }
        // The output mix sees the channels of all layers side by side: 3 layers of 4 channels need
        // 12 weights and one bias.
        randomise(layers, "W", layers * channels);
        randomise(layers, "b", 1);
    }

    std::string json() const
    {
        std::ostringstream text;
        // Nine significant digits are enough to tell any two floats apart. run uses the unrounded
        // doubles, so a comparison with it needs a small tolerance.
        text.precision(9);
        text << R"({"input_channels": 1, "output_channels": 1, "residual_channels": )" << channels
             << R"(, "filter_width": )" << width << R"(, "activation": ")" << activation
             << R"(", "dilations": [)";
        // exchange returns the old separator and stores the new one, so the first element gets
        // nothing before it and the later ones get a comma.
        for (const char* comma = ""; int dilation : dilations)
            text << std::exchange(comma, ", ") << dilation;
        text << R"(], "variables": [)";
        for (const char* comma = ""; const auto& [place, values] : weights) {
            text << std::exchange(comma, ", ") << R"({"layer_idx": )" << place.first << R"(, "name": ")"
                 << place.second << R"(", "data": [)";
            for (const char* inner = ""; double value : values)
                text << std::exchange(inner, ", ") << value;
            text << "]}";
        }
        text << "]}";
        return text.str();
    }

    // Returns one output sample for each input sample, with silence assumed before the first.
    // Nothing is kept between calls, so a sound must be passed whole and not in blocks.
    std::vector<double> run(const std::vector<double>& sound) const
    {
        const int layers = dilations.size();
        Channels block = convolve({sound}, weights.at({-1, "W"}), weights.at({-1, "b"}), 1, 1);
        Channels skip;
        for (int layer = 0; layer < layers; ++layer) {
            Channels result = activate(convolve(block, weights.at({layer, "W_conv"}),
                                                weights.at({layer, "b_conv"}), width, dilations[layer]));
            // The skip path takes the activated signal before W_out is applied. The layers are
            // appended in order, which is the order that the weights of the output mix expect.
            skip.insert(skip.end(), result.begin(), result.end());
            result = convolve(result, weights.at({layer, "W_out"}), weights.at({layer, "b_out"}), 1, 1);
            // The residual connection: the next layer gets this layer's input plus its mixed
            // output.
            for (int channel = 0; channel < channels; ++channel)
                for (std::size_t frame = 0; frame < sound.size(); ++frame)
                    block[channel][frame] += result[channel][frame];
        }
        return convolve(skip, weights.at({layers, "W"}), weights.at({layers, "b"}), 1, 1)[0];
    }

    // The kernel is ordered by tap, from the oldest on, then by input channel, then by output channel.
    static Channels convolve(const Channels& input, const std::vector<double>& kernel,
                             const std::vector<double>& bias, int taps, int dilation)
    {
        const int frames = input[0].size(), ins = input.size(), outs = bias.size();
        Channels output(outs, std::vector<double>(frames));
        for (int out = 0; out < outs; ++out)
            for (int frame = 0; frame < frames; ++frame) {
                output[out][frame] = bias[out];
                for (int tap = 0; tap < taps; ++tap)
                    for (int in = 0, from = frame - (taps - 1 - tap) * dilation; in < ins && from >= 0; ++in)
                        output[out][frame] += input[in][from] * kernel[(tap * ins + in) * outs + out];
            }
        return output;
    }

private:
    // Appends to the entry, so each pair of layer and name may be drawn only once. The order of
    // the calls decides which weight gets which random number.
    void randomise(int layer, const char* name, int count)
    {
        std::vector<double>& values = weights[{layer, name}];
        for (int i = 0; i < count; ++i)
            values.push_back(std::uniform_real_distribution(-0.7, 0.7)(random));
    }

    Channels activate(Channels block) const
    {
        const auto sigmoid = [](double x) { return 1 / (1 + std::exp(-x)); };
        const auto softsign = [](double x) { return x / (1 + std::abs(x)); };
        for (int channel = 0; channel < channels; ++channel)
            for (std::size_t frame = 0; frame < block[0].size(); ++frame) {
                double& x = block[channel][frame];
                // The gate comes from the second half of the channels, which this loop never
                // overwrites.
                const double gate = gated ? block[channels + channel][frame] : 0;
                x = activation == "tanh"        ? std::tanh(x)
                    : activation == "sigmoid"   ? sigmoid(x)
                    : activation == "relu"      ? std::max(x, 0.0)
                    : activation == "softsign"  ? softsign(x)
                    : activation == "gated"     ? std::tanh(x) * sigmoid(gate)
                    : activation == "softgated" ? softsign(x) * softsign(gate)
                                                : x;
            }
        // Drops the gate channels once they are used. Without gates the size is already right.
        block.resize(channels);
        return block;
    }

    int channels;
    int width;
    std::string activation;
    std::vector<int> dilations;
    // Must be declared after activation, since its initialiser reads that member.
    bool gated;
    std::map<std::pair<int, std::string>, std::vector<double>> weights;
    std::mt19937 random{1};
};
