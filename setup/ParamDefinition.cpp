#include "setup/ParamDefinition.h"

#include "base/LDBReader.h"

QString ParamLabel::Get() const {
    return m_text ? LangText(*m_text) : m_fixed;
}

ParamRow ChoiceRow(int index, int id, QString name, ParamLabel label, std::vector<QString> choices, unsigned traits,
                   int defaultChoice) {
    const ParamScale scale{0, static_cast<float>(choices.size()) - 1, static_cast<float>(defaultChoice)};
    return {index, id, std::move(name), std::move(label), {}, scale, {}, traits, std::move(choices)};
}
