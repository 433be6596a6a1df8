/*
 * Writes a login of the online service to a record and reads it back. The password passes through
 * scrambleText on both ways, and decode also judges whether the account has what a login needs.
 */
#include "athlete/library/PKCobaltMeadowsAccount.h"

#include "core/encoding/fieldNumbers.h"
#include "core/encoding/PKDecoder.h"
#include "core/encoding/scramble.h"

void PKCobaltMeadowsAccount::encode(PKEncoder& encoder) const
{
    encoder.encodeString(Field::accountUserName, userName);
    encoder.encodeInt(Field::accountUserId, userId);
    encoder.encodeInt(Field::accountUserType, userType);
    encoder.encodeString(Field::accountPassword, scrambleText(password));
    encoder.encodeString(Field::accountFirstName, firstName);
    encoder.encodeString(Field::accountLastName, lastName);
}

bool PKCobaltMeadowsAccount::decode(std::string_view bytes)
{
    // Clears every member, since one object may be decoded more than once and a record may lack
    // fields.
    userId = userType = 0;
    userName.clear();
    password.clear();
    firstName.clear();
    lastName.clear();

    PKDecoder record(bytes);
    while (record.readNext()) {
        switch (record.fieldNumber()) {
        case Field::accountUserName:
            userName = record.stringValue();
            break;
        case Field::accountUserId:
            userId = record.intValue();
            break;
        case Field::accountUserType:
            userType = record.intValue();
            break;
        case Field::accountPassword:
            // The same function as in encode, so scrambling twice has to give back the text.
            password = scrambleText(record.valueSpan());
            break;
        case Field::accountFirstName:
            firstName = record.stringValue();
            break;
        case Field::accountLastName:
            lastName = record.stringValue();
            break;
        }
    }
    // The ids and the person's names may be missing; without a user name or a password the answer
    // is false.
    return !userName.empty() && !password.empty();
}
