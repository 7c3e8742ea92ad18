// The converters beside a copy of the same text, and the searches beside the plain loop over its units.
#include <benchmark/benchmark.h>

#include <cstring>
#include <string>
#include <vector>

#include "Platform/Text/DString.h"
#include "Platform/Text/SString.h"
#include "Platform/Text/StrOps.h"

namespace {

// What passes through the edges: protocol text, German and Czech names, Cyrillic and Chinese ones.
const char* const kSamples[] = {"Main Street 12, Springfield; ", "Münchner Straße 5, Žižkov; ",
                                "улица Ленина, Москва; ", "北京市朝阳区建国路, 上海; "};

// Appends whole samples until there are at least 4096 bytes, so no character is cut in two. The
// first sample has 29 bytes and is taken 142 times, which gives 4118. The argument picks the
// sample and must be between 0 and 3.
std::string Utf8(const benchmark::State& state) {
    std::string text;
    while (text.size() < 4096) text += kSamples[state.range(0)];
    return text;
}

z48PWString Utf16(const benchmark::State& state) {
    return z48PWString(z48PATextRef(Utf8(state)));
}

void Utf8ToUtf16(benchmark::State& state) {
    const std::string from = Utf8(state);
    // As many units as there are bytes are enough: in UTF-8, one to three bytes make one unit and
    // four bytes make two.
    std::vector<char16_t> to(from.size() + 1);
    const uint32_t size = static_cast<uint32_t>(from.size());
    for (auto _ : state) benchmark::DoNotOptimize(z48Utf8ToUtf16(from.data(), size, to.data(), size));
    state.SetBytesProcessed(state.iterations() * size);
}

void Utf16ToUtf8(benchmark::State& state) {
    const z48PWString from = Utf16(state);
    const uint32_t size = static_cast<uint32_t>(from.GetLength());
    // A unit takes at most three bytes, and a surrogate pair takes four for its two units, so
    // three times the units always suffice.
    std::vector<char> to(size * 3 + 1);
    for (auto _ : state) benchmark::DoNotOptimize(z48Utf16ToUtf8(from.c_str(), size, to.data(), size * 3));
    // The rate counts the bytes that go in, two for each unit, just as Utf8ToUtf16 counts its own
    // input.
    state.SetBytesProcessed(state.iterations() * size * 2);
}

// The yardstick of the converters.
void Copy(benchmark::State& state) {
    const std::string from = Utf8(state);
    std::vector<char> to(from.size());
    for (auto _ : state) {
        std::memcpy(to.data(), from.data(), from.size());
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(from.size()));
}

void Find(benchmark::State& state) {
    const z48PWString text = Utf16(state);
    // The word does not occur, so the whole text is searched. "Street" in the first sample agrees
    // for three letters, which makes the search go beyond a first match.
    for (auto _ : state) benchmark::DoNotOptimize(text.Find(u"Strand"));
    state.SetBytesProcessed(state.iterations() * text.GetLength() * 2);
}

void FindNoCase(benchmark::State& state) {
    const z48PWString text = Utf16(state);
    // "Straße" in the second sample agrees for four letters when case is ignored and then differs,
    // so it is not a hit either.
    for (auto _ : state) benchmark::DoNotOptimize(text.FindNoCase(u"strand"));
    state.SetBytesProcessed(state.iterations() * text.GetLength() * 2);
}

void FindChar(benchmark::State& state) {
    const z48PWString text = Utf16(state);
    // None of the samples contains this sign, so the search runs to the end, as PlainLoop does.
    for (auto _ : state) benchmark::DoNotOptimize(text.FindChar(u'@'));
    state.SetBytesProcessed(state.iterations() * text.GetLength() * 2);
}

void CompareNoCase(benchmark::State& state) {
    const z48PWString text = Utf16(state);
    // The same text in capitals: as long as only the case differs, the comparison cannot stop
    // before the end.
    z48PWString other(text);
    other.MakeUpper();
    for (auto _ : state) benchmark::DoNotOptimize(text.CompareNoCase(other));
    state.SetBytesProcessed(state.iterations() * text.GetLength() * 2);
}

// The yardstick of the searches.
void PlainLoop(benchmark::State& state) {
    const z48PWString text = Utf16(state);
    for (auto _ : state) {
        const char16_t* at = text.c_str();
        while (*at && *at != u'@') ++at;
        // Keeps the result in use, without which the loop could be removed.
        benchmark::DoNotOptimize(at);
    }
    state.SetBytesProcessed(state.iterations() * text.GetLength() * 2);
}

BENCHMARK(Copy)->Arg(0);
BENCHMARK(Utf8ToUtf16)->DenseRange(0, 3);
BENCHMARK(Utf16ToUtf8)->DenseRange(0, 3);
BENCHMARK(PlainLoop)->Arg(0);
BENCHMARK(FindChar)->Arg(0);
BENCHMARK(Find)->Arg(0);
// The Chinese sample is left out here and below, as its characters have no upper and lower case.
BENCHMARK(FindNoCase)->DenseRange(0, 2);
BENCHMARK(CompareNoCase)->DenseRange(0, 2);

// A short name, as most are: copied, converted and compared.
void ShortNames(benchmark::State& state) {
    // 15 units, which become 17 bytes in UTF-8 because ü and ß take two each; both fit easily into
    // the 64 of the buffers.
    const z48PWString name(u"Münchner Straße");
    for (auto _ : state) {
        const z48PAText<64> utf8{z48PWTextRef(name)};
        const z48PWText<64> back{z48PATextRef(utf8)};
        // The comparison depends on both conversions, so using its result keeps all three steps
        // alive.
        benchmark::DoNotOptimize(back == name);
    }
}
BENCHMARK(ShortNames);

}  // namespace
