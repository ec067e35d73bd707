// A figure is a measurement beside its baseline from the same run: machines differ, ratios much less.
//
//     FIGURE(serialization, typicalBody)
//     {
//         const Times times = timeBoth([] { keep(throughArgList()); }, [] { keep(copiedDirectly()); });
//         report("write and read a typical body", times, atMost(2.5));
//     }
#pragma once

#include <QString>

#include <benchmark/benchmark.h>

#include <functional>
#include <optional>

#define FIGURE(layer, name)                                                                                  \
    static void layer##_##name();                                                                            \
    static const bool layer##_##name##_isRegistered = registerFigure(#layer "." #name, layer##_##name);      \
    static void layer##_##name()

bool registerFigure(const char* name, void (*measure)());

// Keeps the compiler from dropping the work that made a value.
template<class T>
void keep(const T& value)
{
    benchmark::DoNotOptimize(value);
}

struct Times
{
    double seconds = 0;
    double baselineSeconds = 0;
};

// The time of a single call, for work that cannot be repeated.
double secondsOf(const std::function<void()>& work);

// The time of one call of each: they are repeated in turns, and the quickest round of each counts.
Times timeBoth(const std::function<void()>& work, const std::function<void()>& baseline);

// What the ratio of a figure to its baseline must be.
struct Goal
{
    double ratio = 0;
    bool isUpperBound = true;
};

inline Goal atMost(double ratio)
{
    return {ratio, true};
}

inline Goal atLeast(double ratio)
{
    return {ratio, false};
}

// Prints one line. A missed goal makes the program's exit code 1.
void report(const QString& title, double value, double baseline, const char* unit,
            std::optional<Goal> goal = {});
void report(const QString& title, const Times& times, std::optional<Goal> goal = {});
