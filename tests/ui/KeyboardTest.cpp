#include <gtest/gtest.h>

#include "platform/Keys.h"
#include "tests/ui/Host.h"
#include "ui/VKBTarget.h"
#include "ui/VirtualKB.h"

namespace {

TEST(OnScreenKeyboard, TypesExactlyWhatIsTouched) {
    Host host;
    CVKBTarget edit;
    edit.Create("", WndVisible, QRect(10, 5, 600, 20), &host);
    CVirtualKB keyboard;
    keyboard.Create("", WndVisible, QRect(QPoint(5, 26), CVirtualKB::Size), &host);
    keyboard.SetTarget(edit);
    edit.SetKeyboard(keyboard);
    EXPECT_EQ(keyboard.GetChildren().size(), 53u);

    const int keys[] = {KeyShift, 'W',     'E', 'L',     'D',      KeySpace, KeyCaps,  'A', KeyShift, 'B',
                        'C',      KeyCaps, 'X', KeyBack, KeyShift, KeyMinus, KeyMinus, '4', KeyPeriod};
    for (const int key : keys) Host::Touch(*keyboard.GetChild(key));
    EXPECT_EQ(edit.GetText(), "Weld AbC_-4.");
    edit.DestroyWindow();
    keyboard.DestroyWindow();
}

}  // namespace
