#include "SearchSys/src/Traffic/Tmc.h"

#include "Platform/Core/Unbuilt.h"

CTmc::~CTmc() = default;

bool CTmc::Init(ITmcGuidance* guidance, IReader*, IUIString*) {
    m_guidance = guidance;
    Z48_UNBUILT(true);
}
int32_t CTmc::GetMapId() const {
    Z48_UNBUILT(-1);
}
void CTmc::SetProvider(ITrafficDLL* provider) {
    m_pTrafficDLL = provider;
}
void CTmc::SetObserver(ITmcObserver* observer) {
    m_observer = observer;
}
void CTmc::DoTMCDownload(const vec2i&, bool) {
    Z48_UNBUILT();
}
void CTmc::CancelDownload() {
    Z48_UNBUILT();
}
int32_t CTmc::GetShownCount(ESet) const {
    Z48_UNBUILT(0);
}
CTmc::TMessage CTmc::GetShownMessage(ESet, int32_t) const {
    Z48_UNBUILT({});
}
bool CTmc::GetMessageLinks(ESet, int32_t, z48std::vector<TRoadBlockItem>&) const {
    Z48_UNBUILT(true);
}
void CTmc::ClearTmcData() {
    Z48_UNBUILT();
}
TAffectResults CTmc::AddUserRoadBlock(int32_t, int32_t, CRoutingEngine*) {
    Z48_UNBUILT(TAffectResults::NothingDone);
}
void CTmc::ClearUserRoadBlocks() {
    Z48_UNBUILT();
}
bool CTmc::Load(z48PStream&) {
    Z48_UNBUILT(true);
}
bool CTmc::Save(z48PStream&) const {
    Z48_UNBUILT(true);
}
bool CTmc::SaveUserLinks(z48PStream&) const {
    Z48_UNBUILT(true);
}
bool CTmc::LoadUserLinks(z48PStream&) {
    Z48_UNBUILT(true);
}
void CTmc::ClearUserChanges() {
    m_userChanges = {};
}
void CTmc::OnExtrasAttach() {
    Z48_UNBUILT();
}
void CTmc::OnExtrasMessage(int32_t) {
    Z48_UNBUILT();
}
void CTmc::OnExtrasError(int32_t) {
    Z48_UNBUILT();
}
void CTmc::OnExtrasComplete(int32_t) {
    Z48_UNBUILT();
}
