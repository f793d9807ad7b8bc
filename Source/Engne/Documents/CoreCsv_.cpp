#include "CoreCsv_.h"

#include "CoreButl.h"
#include "Files.h"

#include <algorithm>
#include <mutex>

void CoreCsvb::set__(int index, const CoreAnsx& field)
{
    if (index < 0)
        return;
    if (index >= count())
        fields.resize(index + 1);
    fields[index] = field;
}

CoreAnsx CoreCsvb::get__(int index) const
{
    return index >= 0 && index < count() ? fields[index] : CoreAnsx();
}

CoreAnsx CoreCsvb::settc() const
{
    CoreAnsx text;
    for (const CoreAnsx& field : fields)
        text += field + separator;
    return text;
}

bool CoreCsvb::getfc(const CoreAnsx& text)
{
    if (text == "0")
        return false;
    fields.clear();
    CoreButl::spltb(text, separator, fields);
    if (fields.back() == "")
        fields.pop_back();
    return true;
}

bool CoreCsvb::settf(const CoreAnsx& path) const
{
    return CoreButl::setas(path, settc());
}

bool CoreCsvb::getff(const CoreAnsx& path)
{
    return getfc(CoreButl::getas(path));
}

bool CoreCsv_::getff(const CoreAnsx& path, bool skipFirst)
{
    const auto content = readFile(path);
    std::lock_guard hold(lock);
    rows.clear();
    cursor = 0;
    if (!content)
        return false;
    for (size_t start = 0, end; (end = content->find(separator, start)) != std::string::npos; start = end + 1)
        rows.emplace_back(content->substr(start, end + 1 - start));
    if (skipFirst && !rows.empty())
        rows.erase(rows.begin());
    return true;
}

bool CoreCsv_::pop__(CoreCsvb& row)
{
    std::lock_guard hold(lock);
    if (cursor >= rows.size())
        return false;
    std::string text = rows[cursor++].str();
    if (text.ends_with(separator))
        text.pop_back();
    row.getfc(text);
    return true;
}

void CoreCsv_::push_(const CoreCsvb& row)
{
    std::lock_guard hold(lock);
    rows.push_back(row.settc());
}

bool CoreCsv_::append(const CoreAnsx& path, const std::string& added) const
{
    GrowingFile file(path);
    return file.append(file.endsWith(separator) ? added : separator + added);
}

bool CoreCsv_::settf(const CoreAnsx& path)
{
    std::lock_guard hold(lock);
    std::string added;
    for (size_t row = cursor; row < rows.size(); ++row)
        added += rows[row].str() + separator;
    const bool written = cursor == 0 ? replaceFile(path, added) : append(path, added);
    if (written)
        cursor = rows.size();
    return written;
}
