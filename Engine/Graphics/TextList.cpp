#include "Engine/Graphics/TextList.h"

#include "Platform/Unbuilt.h"

int32_t TTextList::Count() const {
    Z48_UNBUILT(0);
}
const char16_t* TTextList::Get(int32_t) const {
    Z48_UNBUILT(nullptr);
}
const char16_t* TTextList::First() const {
    Z48_UNBUILT(nullptr);
}
const char16_t* TTextList::Last() const {
    Z48_UNBUILT(nullptr);
}
char16_t* TTextList::GetText() {
    Z48_UNBUILT(nullptr);
}

void TTextList::Clear() {
    Z48_UNBUILT();
}
bool TTextList::SetText(z48PWTextRef) {
    Z48_UNBUILT(false);
}
bool TTextList::Append(z48PWTextRef) {
    Z48_UNBUILT(false);
}
void TTextList::AddStart(const char16_t*) {
    Z48_UNBUILT();
}
void TTextList::Reverse() {
    Z48_UNBUILT();
}
