// Screen 1: the operator chooses language, measure unit and printer, picks an instrument from the list and connects,
// goes to post-processing, or leaves the program. Made and closed by the main dialog.
#pragma once

#include <memory>

#include "base/AppState.h"
#include "base/ChildDialog.h"
#include "link/InstrumentFinder.h"
#include "link/InstrumentSession.h"
#include "platform/ComboBox.h"
#include "ui/SmallButton.h"
#include "ui/TouchList.h"

class CDLG_Connect : public CChildDialog, private CLinkScreen {
 public:
    explicit CDLG_Connect(CWnd* parent);

    // "3.1.0.12"
    static QString GetProgramVersion();

    void LoadTexts() override;
    void LayOut() override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnDestroy() override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnTimer(int id) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;

 private:
    void OnLinkState(bool up) override;

    void FillLanguages();
    void FillUnits();
    void FillPrinters();
    void StoreSettings(const QString* instrumentName);
    MeasureUnit GetChosenUnit() const { return static_cast<MeasureUnit>(m_units.GetSelectedData()); }
    void ChangeLanguage();

    void ShowInstruments();
    void SelectInstrument(int row);
    void TellPortTaken();
    void SearchAgain();
    const InstrumentEntry* GetSelectedEntry() const;
    void UpdateConnectButton();

    void Connect();
    void ConnectionEnded();  // failed: the screen can be used again
    void OnAcknowledged();
    void OnTimeOut();

    CComboBox m_languages;
    CComboBox m_units;
    CComboBox m_printers;
    CTouchList m_instruments;
    CSmallButton m_connect;
    CSmallButton m_postprocessing;
    CSmallButton m_exit;

    std::unique_ptr<InstrumentFinder> m_finder;
    int m_selectedId = 0;  // the list is refilled by the search; the choice stays with its instrument; 0: none
    QString m_lastInstrument;
    bool m_connecting = false;
    bool m_waitsForInstrument = false;
};
