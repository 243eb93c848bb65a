#pragma once
#include <functional>
#include <QComboBox>

// A combo box that tells when its list closes, with a choice or without.
class TComboUp : public QComboBox {
public:
    using QComboBox::QComboBox;
    std::function<void()> OnCloseUp;

    void hidePopup() override;
};
