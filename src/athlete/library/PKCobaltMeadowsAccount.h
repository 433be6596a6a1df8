#pragma once

#include "core/objects/PKObject.h"

// One login of the online service and what the service said of its user.
class PKCobaltMeadowsAccount : public PKObject {
public:
    int userId = 0;
    std::string userName;
    std::string password; // scrambled when it is encoded
    std::string firstName;
    std::string lastName;
    int userType = 0;

    void encode(PKEncoder&) const override;
    bool decode(std::string_view bytes) override; // false when it cannot log in
};
