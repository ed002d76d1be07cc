// The browser of stored files: folders at the left, their files at the right, each opened in its viewer (Viewers.h)
// beside the others. The main dialog shows it as a screen; the viewers close with it.
#pragma once

#include "postproc/StoredFileList.h"
#include "ui/ChildDialog.h"
#include "ui/FSTree.h"
#include "ui/SmallButton.h"
#include "ui/Splitter.h"

class CDLG_Postprocessing : public CChildDialog {
 public:
    enum ControlId { IdFiles = 1015, IdSplitter = 1019, IdBack = 1021, IdOpen = 1034, IdFolders = 1055 };

    explicit CDLG_Postprocessing(CWnd* parent);
    ~CDLG_Postprocessing() override { DestroyWindow(); }

    void LoadTexts() override;
    void LayOut() override;
    void SetActive(bool active) override;

 protected:
    void DoDataExchange() override;
    bool OnInitDialog() override;
    void OnCommand(int id, int code, CWnd* control) override;
    void OnKey(int key) override;
    LResult OnMessage(int message, WParam wParam, LParam lParam) override;
    void OnTimer(int id) override;
    void OnDestroy() override;

 private:
    void PlaceControls(int treeWidth);
    void LoadFolder();
    void SaveFolder() const;
    void ListFiles();
    void RefreshList();
    bool MayOpen() const;
    void UpdateOpenButton() { m_open.EnableWindow(MayOpen()); }
    void OnOpen();
    void OnBack();

    CFSTree m_folders;
    CSplitter m_splitter;
    StoredFileList m_files;
    CSmallButton m_back, m_open;
};
