// The rules by which texts, pictures and tables are added to a list of blocks, with a current font and alignment.
// CPrinter owns one typewriter for the body and one for the page header; each cell of a table has settings of its own.
#pragma once

#include "report/ReportContent.h"

namespace report {

// The settings for what comes next in one list of blocks.
struct Carriage {
    float points = 12;
    int style = FontRegular;
    int alignment = PrintLeft;
    bool paragraphPending = false;  // the next text starts a paragraph
};

class Typewriter {
 public:
    explicit Typewriter(std::vector<Block>& blocks) : m_blocks(blocks) {}

    void Clear();
    bool IsBetweenParagraphs() const { return m_carriage.paragraphPending && !m_inTable; }
    bool IsInTable() const { return m_inTable; }

    void AddText(const QString& line);
    void NewParagraph();
    void AddPicture(const Picture& picture);
    void AddPageBreak(int orientation);

    // These reach back to the last block: to a paragraph, or to the current cell of a table, even after its end.
    void SetFontSize(float points);
    void SetFontStyle(int style);
    void SetAlignment(int alignment);
    void SetNextAlignment(int alignment) { m_carriage.alignment = alignment; }  // doesn't reach back

    void BeginTable(Table table);  // its cells are made here
    void SelectCell(int row, int column);
    void EndTable();

 private:
    template <class Action>
    void AtCursor(Action action);
    template <class Action>
    void InCurrentCell(Action action);
    template <class Value>
    void Set(Value Carriage::*setting, Value Paragraph::*ofParagraph, Value value);

    std::vector<Block>& m_blocks;
    Carriage m_carriage;
    bool m_inTable = false;
    std::vector<Carriage> m_cellCarriages;  // of the last table
    std::optional<size_t> m_cell;           // none: a cell outside the table was selected
};

}  // namespace report
