#pragma once

#include "CoreButl.h"
#include "CoreSrce.h"
#include "DisplayPage.h"

#include <functional>
#include <span>

// A page of value selectors, each of which shows a property of the engine's.
//
// Only what the user changes is written: what else there is may be another program's by now, or another
// chain's. A display shows less than a program holds, such as no time to the sample. So what he changes back
// goes back exactly as it was read.
class EditPage : public DisplayPage {
protected:
    using DisplayPage::DisplayPage;

    struct Place {
        int column, row, width;
        const char* unit = "";
        bool wholeNumbers = false;
        int decimals = -1;
    };
    // What a field shows and changes.
    template <class Value>
    struct Bound {
        PropertyOf<Value> id;
        At at = At(-1);
        PropertyOf<Value> written = id;    // by another id
    };
    struct Range {
        double low, high;
    };
    // How a number of the engine's shows, and what a shown one means.
    template <class Value>
    struct Scale {
        std::function<double(Value)> show;
        std::function<Value(double)> take;
    };
    template <class Value>
    static Scale<Value> plain();
    static Scale<double> percent();
    static Scale<double> decibels();        // of a gain
    static Scale<long> milliseconds();      // of microseconds
    Scale<long> millisecondsOfSamples();    // at the engine's rate

    class Field {
    public:
        CoreDstx& operator*() const { return *selector; }
        CoreDstx* operator->() const { return selector.get(); }

        void load();    // from the engine
        bool send();    // to the engine, when it shows something else than that has; did it?
        bool isEdited() const { return shown() != loaded; }

    private:
        friend EditPage;
        using Shown = std::pair<bool, double>;    // a number, or an entry's
        Shown shown() const;

        CoreSptr<CoreDstx> selector;
        std::function<void()> read, sendBack, sendNew;
        Shown loaded, sent;
    };
    std::vector<Field> fields;

    // New fields. The first number says which one it is: selectors stand in that order, too.
    void begin(int count);
    template <class Value>
    void number(int field, const Place& place, Range range, const Bound<Value>& property,
                Scale<Value> scale = plain<Value>());
    template <class Value>
    void choice(int field, const Place& place, std::span<const CoreAnsx> texts, const Bound<Value>& property,
                Scale<Value> scale = plain<Value>());    // by number
    void choice(int field, const Place& place, std::span<const CoreAnsx> texts,
                std::span<const CoreAnsx> keys, const Bound<CoreAnsx>& property);
    // Shows a constant in place of a source, too, and `unbound` where the program names none.
    void source(int field, const Place& place, const Bound<CoreAnsx>& property,
                const CoreAnsx& unbound = DataSrce::sCoff);
    void function(int field, const Place& place, const Bound<CoreAnsx>& property);
    // A source, or a constant from -1 to 1. A flag of the engine's tells which, a double the constant.
    void input(int field, const Place& place, const Bound<CoreAnsx>& property, Property::Flag isConstant,
               Property::Number constant);
    template <class Value>
    void add(int field, const Place& place, std::span<const CoreAnsx> texts, const Bound<Value>& property,
             std::function<void(CoreDstx&, const Value&)> show, std::function<Value(const CoreDstx&)> take);

    static bool send(std::span<Field> some);    // what the user has changed of them; was there anything?
    std::span<Field> some(int first, int count) { return std::span(fields).subspan(first, count); }

    void drawFields(const DisplayPass& pass);
    void drawUnits(const DisplayPass& pass, int& unit, int last);    // steps to another one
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
            const double shown = scale.show(value);    // a program may go beyond the range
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
