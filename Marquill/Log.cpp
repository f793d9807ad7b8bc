#include "Log.h"

#include <cstdarg>
#include <cstdio>
#include <syslog.h>

void report(const char* format, ...)
{
    char line[1024];
    va_list values;
    va_start(values, format);
    vsnprintf(line, sizeof line, format, values);
    va_end(values);
    syslog(LOG_NOTICE, "%s", line);
    std::fprintf(stderr, "%s\n", line);
}
