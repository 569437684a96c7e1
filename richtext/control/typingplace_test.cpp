#include "richtext/control/typingplace.h"

#include <gtest/gtest.h>

namespace richtext::control {

TEST(TypingPlace, RefusesKeysUntilAPlaceIsChosen) {
  TypingPlace place(/*isInVantile=*/true);
  EXPECT_FALSE(place.refusesKeys());

  place.functionRemovesPlace();
  EXPECT_TRUE(place.refusesKeys());
  place.userChoosesPlace();
  EXPECT_FALSE(place.refusesKeys());

  place.functionRemovesPlace();
  place.functionSelectsPlace();
  EXPECT_FALSE(place.refusesKeys());
}

TEST(TypingPlace, RefusesNothingOutsideAVantile) {
  TypingPlace place(/*isInVantile=*/false);
  place.functionRemovesPlace();
  EXPECT_FALSE(place.refusesKeys());
}

TEST(TypingPlace, IsAsBeforeIfItIsGivenBack) {
  for (const bool refusedBefore : {false, true}) {
    TypingPlace place(/*isInVantile=*/true);
    place.functionRemovesPlace();
    place.functionRestoresPlace(refusedBefore);
    EXPECT_EQ(place.refusesKeys(), refusedBefore);
  }

  // What a function has selected meanwhile stays selected.
  TypingPlace place(/*isInVantile=*/true);
  place.functionRemovesPlace();
  place.functionSelectsPlace();
  place.functionRestoresPlace(/*refusedKeysBefore=*/true);
  EXPECT_FALSE(place.refusesKeys());
}

TEST(TypingPlace, RefusesTheRestOfATextIfTheOwnerMovesTheUser) {
  TypingPlace place(/*isInVantile=*/true);
  place.ownerMovesUser();
  EXPECT_FALSE(place.refusesKeys());

  place.userTypes();
  place.ownerMovesUser();
  EXPECT_TRUE(place.refusesKeys());

  place.userEndsText();
  place.ownerMovesUser();
  EXPECT_FALSE(place.refusesKeys());
}

}  // namespace richtext::control
