#include "sample/map/SymbolCoder.h"

#include <cstdlib>
#include <queue>

void SymbolCoder::Write(BitWriter& to, uint16_t symbol) {
    if (!m_learned) {
        ++m_codes[symbol].uses;
        return to.Write(symbol, 16);
    }
    const auto code = m_codes.find(symbol);
    if (code == m_codes.end()) std::abort();  // it was not written the first time
    for (const bool bit : code->second.bits) to.Write(bit, 1);
}

void SymbolCoder::WriteLong(BitWriter& to, uint32_t value) {
    constexpr uint32_t kLowBits = 14;
    const uint32_t high = value >> kLowBits;
    Write(to, static_cast<uint16_t>((value & ((1 << kLowBits) - 1)) << 1 | (high != 0)));
    if (high != 0) Write(to, static_cast<uint16_t>(high));
}

void SymbolCoder::MakeCodes() {
    using Group = std::pair<uint64_t, std::vector<uint16_t>>;  // of symbols that share their first bits
    std::priority_queue<Group, std::vector<Group>, std::greater<>> groups;
    for (const auto& [symbol, code] : m_codes) groups.push({code.uses, {symbol}});
    // A tree of one symbol has no code for it.
    if (groups.size() == 1) groups.push({0, {static_cast<uint16_t>(m_codes.begin()->first ^ 1)}});
    while (groups.size() > 1) {
        Group joined;
        for (const bool bit : {false, true}) {
            for (const uint16_t symbol : groups.top().second) {
                std::vector<bool>& bits = m_codes[symbol].bits;
                bits.insert(bits.begin(), bit);
                joined.second.push_back(symbol);
            }
            joined.first += groups.top().first;
            groups.pop();
        }
        groups.push(std::move(joined));
    }
    m_learned = true;
}

std::string SymbolCoder::GetRecord() const {
    ByteWriter codes;
    for (const auto& [symbol, code] : m_codes) {
        BitWriter bits;
        for (const bool bit : code.bits) bits.Write(bit, 1);
        codes.Write<uint16_t>(symbol)
            .Write<uint8_t>(static_cast<uint8_t>(code.bits.size()))
            .WriteBytes(bits.GetBytes());
    }
    // The leaves, and one node less to join them.
    const auto nodes = static_cast<uint32_t>(m_codes.empty() ? 0 : 2 * m_codes.size() - 1);
    const auto size = static_cast<uint32_t>(8 + codes.bytes.size());
    return ByteWriter().Write<uint32_t>(size).Write<uint32_t>(nodes).WriteBytes(codes.bytes).bytes;
}
