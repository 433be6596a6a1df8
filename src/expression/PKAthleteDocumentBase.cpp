/*
 * Finds the athlete of a document, looking at the document itself and then one parent up.
 */
#include "expression/PKAthleteDocumentBase.h"

PKAthleteDocumentBase* athleteOf(PKDocumentBase* document)
{
    if (!document)
        return nullptr;
    if (auto* athlete = dynamic_cast<PKAthleteDocumentBase*>(document))
        return athlete;
    return dynamic_cast<PKAthleteDocumentBase*>(document->parentDocument());
}
