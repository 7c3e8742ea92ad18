/*
 * Translates nodes to and from the bytes of their slots, with one description for both directions.
 * Read passes a reader and Write a writer to the same templates, so the order of the calls on the
 * fields is the format itself, and each value goes through a variable that is either filled or
 * stored. The templates return no result: errors gather in the fields object, which is asked at
 * the end.
 */
#include "Platform/Db/db_node.h"

#include <cstring>

#include "Platform/Db/db_format.h"

bool z48PDbNodeForm::Read(std::span<const uint8_t> bytes, z48PDbNode& node) const {
    z48PDbFieldReader fields(bytes, positionWidth);
    isCompact ? DescribeCompact(fields, node) : Describe(fields, node);
    return fields.Ok();
}

size_t z48PDbNodeForm::Write(z48PDbNode& node, std::span<uint8_t> bytes) const {
    z48PDbFieldWriter fields(bytes, positionWidth);
    isCompact ? DescribeCompact(fields, node) : Describe(fields, node);
    // 0 can't be mistaken for a length, as even an empty leaf has its header.
    return fields.Ok() ? fields.GetSize() : 0;
}

template <class Fields>
void z48PDbNodeForm::DescribeKeys(Fields& fields, z48PDbNode& node) const {
    for (uint32_t i = 0; i < node.count; ++i) {
        fields.Bytes(node.keyBytes + i * keySize, keySize);
        fields.Position(node.keys[i].field);
    }
}

template <class Fields>
void z48PDbNodeForm::Describe(Fields& fields, z48PDbNode& node) const {
    constexpr uint16_t kLeaf = 0x100;
    // The count is in the low byte and the leaf mark in bit 8: a leaf with 5 keys has 0x105. When
    // reading, the value computed here is replaced by the next call.
    auto header = static_cast<uint16_t>(node.count | (node.leaf ? kLeaf : 0));
    fields.Value(header);
    // Must come before the loops: the count may come from the stream, and the arrays have room for
    // maxKeys keys.
    if (!SetHeader(node, header & 0xFF, (header & kLeaf) != 0)) return fields.Fail();
    DescribeKeys(fields, node);
    if (node.leaf) return;
    for (uint32_t i = 0; i <= node.count; ++i) fields.Position(node.children[i].position);
}

template <class Fields>
void z48PDbNodeForm::DescribeCompact(Fields& fields, z48PDbNode& node) const {
    constexpr uint8_t kLeaf = 0x80;
    auto header = static_cast<uint8_t>(node.count | (node.leaf ? kLeaf : 0));
    fields.Value(header);
    if (!SetHeader(node, header & 0x7F, (header & kLeaf) != 0)) return fields.Fail();

    if (hasUniqueKeys) {
        int64_t previousKey = 0;
        int64_t previousField = node.position;
        for (uint32_t i = 0; i < node.count; ++i) {
            // This branch needs keys of 4 bytes, whatever keySize says. Keys 10, 13 and 20 are
            // stored as 10, 3 and 7.
            uint8_t* const place = node.keyBytes + i * sizeof(uint32_t);
            int64_t key = z48LoadUnaligned<uint32_t>(place);
            fields.Distance(key, previousKey);
            std::memcpy(place, &key, sizeof(uint32_t));
            int64_t& field = node.keys[i].field;
            // The first record may lie before the node.
            i ? fields.Distance(field, previousField) : fields.SignedDistance(field, previousField);
            previousKey = key;
            previousField = field;
        }
    } else {
        DescribeKeys(fields, node);
    }

    if (node.leaf) return;
    // The first child lies before the node, each further one behind the one before it.
    int64_t down = node.position - node.children[0].position;
    fields.Distance(down, 0);
    node.children[0].position = node.position - down;
    for (uint32_t i = 1; i <= node.count; ++i) {
        const int64_t previous = node.children[i - 1].position;
        fields.Distance(node.children[i].position, previous);
        if (node.children[i].position == previous) return fields.Fail();
    }
    // At distance 0 the node would be its own child, and a way down would not end.
    if (!down) fields.Fail();
}

// An inner node has children, and a key between each two.
bool z48PDbNodeForm::SetHeader(z48PDbNode& node, uint32_t count, bool leaf) const {
    node.count = static_cast<uint8_t>(count);
    node.leaf = leaf;
    return count <= maxKeys && (leaf || count > 0);
}
