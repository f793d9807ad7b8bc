#pragma once

#include <string>
#include <string_view>

// Classify and convert characters as in the C locale.
constexpr bool isWhiteSpace(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r');
}
constexpr char upperCase(char c)
{
    return c >= 'a' && c <= 'z' ? c - ('a' - 'A') : c;
}
std::string_view trimmed(std::string_view text);    // returns the text without white space at both ends

// The string type: 8-bit text, which may contain zero bytes. Numbers are converted as in the C locale, even
// if the host has set another. Our code throws errors as a CoreAnsx with the message. By convention, the text
// "0" means "no value".
class CoreAnsx {
public:
    CoreAnsx() = default;
    CoreAnsx(const char* text);    // null gives the empty text
    CoreAnsx(const char* bytes, long count);
    CoreAnsx(std::string text) : text(std::move(text)) {}
    CoreAnsx(std::string_view text) : text(text) {}
    CoreAnsx(char character) : text(1, character) {}
    CoreAnsx(int number);
    CoreAnsx(long number);
    CoreAnsx(double number);    // formatted as by printf's "%G"

    const char* c_str() const { return text.c_str(); }
    int Length() const { return static_cast<int>(text.size()); }
    const std::string& str() const { return text; }
    operator std::string_view() const { return text; }

    CoreAnsx Trim() const { return trimmed(text); }
    CoreAnsx UpperCase() const;    // changes ASCII letters only
    CoreAnsx LowerCase() const;
    CoreAnsx SubString(int start, int count) const;    // `start` is 1-based; values below 1 mean 1
    int AnsiPos(const CoreAnsx& part) const;           // returns the 1-based position of `part`; 0 if absent

    int ToInt() const;          // returns the leading number, limited to the range of int; 0 if there is none
    double ToDouble() const;    // returns the leading number; 0.0 if there is none
    // Replaces the text with `value`, formatted as by printf.
    CoreAnsx& sprintf(const char* format, double value);
    // Returns the value with `decimals` decimal places; ignores `format` and `precision`.
    static CoreAnsx _FloatToStrF(double value, int format, int precision, int decimals);

    // Compares byte by byte. Returns a negative number, 0 or a positive number.
    int scmp_(const CoreAnsx& other) const { return text.compare(other.text); }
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
