// Names the streets of the flat map, after all other labels: the links of a street are gathered and joined, and its
// name is fitted along them. Larger roads come first.
//
// A street gets its name on one of its lines, and then, when all have had their turn, on others that lie far enough
// from that. So what a frame shows is complete, and the next one adds nothing unless the map has moved. Engine thread
// only.
#pragma once

#include "Engine/Managers/Labels/Fitting/StreetNameFitter.h"
#include "Engine/Managers/Labels/Geometry/ViewClipper.h"
#include "Engine/Managers/Labels/Streets/LinkChain.h"
#include "Engine/Managers/Labels/Words/StreetNameAlternatives.h"

class CStreetNamePass {
public:
    CStreetNamePass(CStreetNameFitter& fitter, CNameVariants& variants) : m_fitter(fitter), m_variants(variants) {}

    void PrepareFrame() { m_filed.clear(); }
    // The label must stay until the names are drawn.
    void AddRoadToClass(CRoadLabel& label);
    void DrawStreetNames(CLabelFrame& frame);

private:
    struct TFiled {
        CRoadLabel* label;
        uint32_t roadClass;
        uint32_t order;
    };
    // The labels of one street.
    struct TGroup {
        std::span<const TFiled> labels;  // the smallest link first
        uint32_t order;                  // of the one that was filed first
    };

    void FormGroups();
    bool DrawGroup(CLabelFrame& frame, const TGroup& group);
    void PrepareName(const CRoadLabel& label);
    bool IsStreetNameRepeated(const CLabelFrame& frame, const CRoadLabel& label, uint32_t hash) const;
    int32_t BeginFitting(CLabelFrame& frame);

    CStreetNameFitter& m_fitter;
    CNameVariants& m_variants;

    z48std::vector<TFiled> m_filed;
    z48std::vector<TGroup> m_groups;

    // Of the present group.
    z48PWString m_name;
    z48std::vector<CRoadLabel*> m_unnamed;
    CLinkChain m_chain;
    CViewClipper m_clipper;
};
