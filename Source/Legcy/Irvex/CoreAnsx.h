#pragma once

#include <string>
#include <string_view>

// Characters and pieces of text, as in the C locale.
constexpr bool isWhiteSpace(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}
constexpr char upperCase(char c)
{
    return c >= 'a' && c <= 'z' ? c - ('a' - 'A') : c;
}
std::string_view trimmed(std::string_view text);    // without white space at both ends

// The string type: 8-bit text, passed by value. It may hold zero bytes when it is made from bytes and a
// count. Numbers become text and text numbers as in the C locale, whatever the host has set. It is also what
// is thrown: an error is its message.
class CoreAnsx {
public:
    CoreAnsx() = default;
    CoreAnsx(const char* text);    // null gives the empty text
    CoreAnsx(const char* bytes, long count);
    CoreAnsx(std::string text) : text(std::move(text)) {}
    CoreAnsx(std::string_view text) : text(text) {}
    CoreAnsx(char character) : text(1, character) {}
    CoreAnsx(int number);       // "%i"
    CoreAnsx(long number);      // "%li"; 0 gives "0", the house's "no value"
    CoreAnsx(double number);    // "%G"

    const char* c_str() const { return text.c_str(); }
    int Length() const { return static_cast<int>(text.size()); }
    const std::string& str() const { return text; }
    operator std::string_view() const { return text; }

    CoreAnsx Trim() const { return trimmed(text); }
    CoreAnsx UpperCase() const;    // ASCII letters only
    CoreAnsx LowerCase() const;
    CoreAnsx SubString(int start, int count) const;    // 1-based; a start of 0 or less counts as 1
    int AnsiPos(const CoreAnsx& part) const;           // 1-based place of the first occurrence, 0 when absent

    int ToInt() const;          // the leading whole number, saturating; 0 when there is none
    double ToDouble() const;    // the leading number; 0.0 when there is none
    CoreAnsx& sprintf(const char* format, double value);    // becomes the value in a printf format
    // Only the decimals count, not format and precision.
    static CoreAnsx _FloatToStrF(double value, int format, int precision, int decimals);

    int scmp_(const CoreAnsx& other) const { return text.compare(other.text); }    // byte by byte
    CoreAnsx& operator+=(const CoreAnsx& more)
    {
        text += more.text;
        return *this;
    }
    friend CoreAnsx operator+(CoreAnsx a, const CoreAnsx& b) { return a += b; }
    friend bool operator==(const CoreAnsx& a, const CoreAnsx& b) { return a.text == b.text; }
    friend auto operator<=>(const CoreAnsx& a, const CoreAnsx& b) { return a.text <=> b.text; }

private:
    std::string text;
};
