// The gallery's page of small views: each of them on a plate, a pipe and an asymmetric weld.
#pragma once

#include <functional>
#include <memory>

#include "ui/BaseDialog.h"

std::unique_ptr<CBaseDialog> MakePanelsDialog(CWnd& page);
// Opens each of them in turn above the page and hands over its picture with a name for the file.
void PictureEachPanel(CWnd& page, const std::function<void(const QImage& picture, const QString& name)>& save);
