#pragma once

#include "CoreButl.h"
#include "CoreSrce.h"
#include "DisplayPage.h"
#include "PropertyCalls.h"

#include <functional>
#include <span>

// A page of fields. Each field is a value selector that shows a property of the engine.
//
// Only fields that the user has changed are written, as another program or chain may have been selected since
// the page read the fields. If the user changes a field back, the property gets exactly its old value,
// without rounding errors.
class EditPage : public DisplayPage {
protected:
    using DisplayPage::DisplayPage;

    struct Place {
        int column, row, width;
        const char* unit = "";
        bool wholeNumbers = false;
        int decimals = -1;
    };
    // The property that a field shows and changes
    template <class Value>
    struct Bound {
        PropertyOf<Value> id;
        At at = At(-1);
        PropertyOf<Value> written = id;    // property for writing, if it isn't `id`
    };
    struct Range {
        double low, high;
    };
    // Converts a number of the engine to the number that a field shows, and back
    template <class Value>
    struct Scale {
        std::function<double(Value)> show;
        std::function<Value(double)> take;
    };
    template <class Value>
    static Scale<Value> plain();
    static Scale<double> percent();         // shows 1 as 100
    static Scale<double> decibels();        // shows a gain in dB
    static Scale<long> milliseconds();      // shows microseconds in ms
    Scale<long> millisecondsOfSamples();    // shows samples in ms, at the engine's rate

    class Field {
    public:
        CoreDstx& operator*() const { return *selector; }
        CoreDstx* operator->() const { return selector.get(); }

        void load();    // reads the property
        bool send();    // writes the property if the field has changed; returns false if it hasn't
        bool isEdited() const { return shown() != loaded; }

    private:
        friend EditPage;
        // What the selector shows: true and a number, or false and the index of a text.
        using Shown = std::pair<bool, double>;
        Shown shown() const;

        CoreSptr<CoreDstx> selector;
        std::function<void()> read, sendBack, sendNew;
        Shown loaded, sent;
    };
    std::vector<Field> fields;

    // Makes new fields, which the operations below define. `field` is the field's number, from 0.
    void begin(int count);
    template <class Value>
    void number(int field, const Place& place, Range range, const Bound<Value>& property,
                Scale<Value> scale = plain<Value>());
    template <class Value>
    void choice(int field, const Place& place, std::span<const CoreAnsx> texts, const Bound<Value>& property,
                Scale<Value> scale = plain<Value>());    // the property holds the text's index
    void choice(int field, const Place& place, std::span<const CoreAnsx> texts,
                std::span<const CoreAnsx> keys, const Bound<CoreAnsx>& property);
    // Makes a field for a modulation source. If the program has a constant instead, the field shows the
    // constant. If the program has neither, the field shows `unbound`.
    void source(int field, const Place& place, const Bound<CoreAnsx>& property,
                const CoreAnsx& unbound = DataSrce::sCoff);
    void function(int field, const Place& place, const Bound<CoreAnsx>& property);
    // Makes a field for a modulation source or a constant from −1 to 1. The property `isConstant` is true if
    // the program has a constant.
    void input(int field, const Place& place, const Bound<CoreAnsx>& property, Property::Flag isConstant,
               Property::Number constant);
    // Makes any other field: `show` puts a value into the selector, `take` reads the value from the selector.
    template <class Value>
    void add(int field, const Place& place, std::span<const CoreAnsx> texts, const Bound<Value>& property,
             std::function<void(CoreDstx&, const Value&)> show, std::function<Value(const CoreDstx&)> take);

    // Writes the properties of changed fields. Returns whether any field had changed.
    static bool send(std::span<Field> some);
    std::span<Field> some(int first, int count) { return std::span(fields).subspan(first, count); }

    void drawFields(const DisplayPass& pass);
    // Draws the buttons that select `unit`, the envelope or follower to edit, from 0 to `last`.
    void drawUnits(const DisplayPass& pass, int& unit, int last);
};

template <class Value>
EditPage::Scale<Value> EditPage::plain()
{
    return {[](Value value) { return static_cast<double>(value); },
            [](double shown) { return static_cast<Value>(shown); }};
}

template <class Value>
void EditPage::add(int field, const Place& place, std::span<const CoreAnsx> texts,
                   const Bound<Value>& property, std::function<void(CoreDstx&, const Value&)> show,
                   std::function<Value(const CoreDstx&)> take)
{
    const auto selector = selectors.gettx(field);
    selector->defne(0, place.column, place.row, place.width, place.unit, place.wholeNumbers, place.decimals);
    for (const CoreAnsx& text : texts)
        selector->addel(text);

    const auto asRead = std::make_shared<Value>();
    Field& made = fields[field];
    made.selector = selector;
    made.read = [=, this] { show(*selector, *asRead = readProperty(engine, property.id, property.at)); };
    made.sendBack = [=, this] { writeProperty(engine, property.written, *asRead, property.at); };
    made.sendNew = [=, this] { writeProperty(engine, property.written, take(*selector), property.at); };
    made.load();
}

template <class Value>
void EditPage::number(int field, const Place& place, Range range, const Bound<Value>& property,
                      Scale<Value> scale)
{
    add<Value>(
        field, place, {}, property,
        [=](CoreDstx& selector, Value value) {
            const double shown = scale.show(value);    // the program's value may be out of range
            selector.setrg(std::min(range.low, shown), std::max(range.high, shown), shown);
        },
        [=](const CoreDstx& selector) { return scale.take(selector.getvl()); });
}

template <class Value>
void EditPage::choice(int field, const Place& place, std::span<const CoreAnsx> texts,
                      const Bound<Value>& property, Scale<Value> scale)
{
    add<Value>(
        field, place, texts, property,
        [=](CoreDstx& selector, Value value) { selector.setel(CoreButl::toint(scale.show(value))); },
        [=](const CoreDstx& selector) { return scale.take(selector.getel()); });
}
