#include "app/Screens.h"

#include <iterator>

#include "app/LargeMenu.h"
#include "postproc/Browser.h"
#include "screens/AddScan.h"
#include "screens/BScanPreview.h"
#include "screens/ConnectScreen.h"
#include "screens/LiveBScan.h"
#include "screens/LiveCScan.h"

namespace {

template <class Screen>
OwnedWindow<CChildDialog> Make(const NextScreen&, CWnd* parent) {
    return MakeWindow<Screen>(parent);
}

OwnedWindow<CChildDialog> MakePreview(const NextScreen& screen, CWnd* parent) {
    return MakeWindow<CDLG_BScanPreview>(parent, screen.fromSet, screen.fromLive);
}

using Maker = OwnedWindow<CChildDialog> (*)(const NextScreen&, CWnd*);
// By screen number.
constexpr Maker Makers[] = {
    nullptr,                    // numbers begin at 1
    Make<CDLG_Connect>,         // connect
    Make<CDLG_LargeMenu>,       // large menu
    Make<CDLG_AddScan>,         // scan set-up picker
    MakePreview,                // preview
    Make<CDLG_BScan>,           // live B-scan
    Make<CDLG_CScan>,           // live C-scan
    Make<CDLG_Postprocessing>,  // post-processing browser
};

}  // namespace

bool IsScreen(int number) {
    return number > 0 && number < std::ssize(Makers);
}

bool NeedsLink(int screen) {
    return screen == ScreenLiveBScan || screen == ScreenLiveCScan;
}

OwnedWindow<CChildDialog> MakeScreen(const NextScreen& screen, CWnd* parent) {
    return Makers[screen.number](screen, parent);
}
