/*
 * Checks that a package is known by name at once, runs its definition only when a class is first
 * needed, and takes its classes and enumerations with it when it is destroyed.
 */
#include "ownNames.h"

#include <ktplatform/exception.h>
#include <ktplatform/hostClasses.h>

#include <gtest/gtest.h>

using foundation::core::except::IException;

TEST(HostClasses, PackageIsDefinedOnFirstUseAndListedWhileItLives)
{
    int definitions = 0;
    {
        const HostPackage package("Paint", [&] {
            ++definitions;
            return HostPackage::Definition{{{"Colour", {"red", "green"}}},
                                           {{"Paint.Pot", [] { return std::make_shared<int>(); }, {}}}};
        });
        EXPECT_TRUE(HostPackage::exists("Paint"));
        // "Painter" merely begins with "Paint": the whole name before the dot has to match, and a
        // miss must not run the definition.
        EXPECT_THROW(constructHostObject("Painter.Pot"), IException);
        EXPECT_EQ(definitions, 0);

        EXPECT_NE(constructHostObject("Paint.Pot")->object, constructHostObject("Paint.Pot")->object);
        EXPECT_EQ(definitions, 1);
        EXPECT_EQ(createHostEnumerator("Colour", 1)->text, u"green");
        // Positions count from zero, so two names allow 0 and 1.
        EXPECT_THROW(createHostEnumerator("Colour", 2), IException);
    }
    EXPECT_THROW(constructHostObject("Paint.Pot"), IException);
    EXPECT_THROW(createHostEnumerator("Colour", 0), IException);
}
