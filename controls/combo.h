#pragma once
// The drop-down list of the palettes.

#include <QComboBox>

/// An entry can carry a number of its own, which is then reported in place of its index.
class CMB3DKV3 : public QComboBox
{
    Q_OBJECT
public:
    explicit CMB3DKV3(QWidget *parent = nullptr) : QComboBox(parent)
    {
        connect(this, &QComboBox::currentIndexChanged, this, [this](int index) {
            const QVariant id = itemData(index);
            emit Change(id.isValid() ? id.toInt() : index);
        });
    }

signals:
    /// Another entry is selected, by the user or from code: callers block the signals where they don't want it.
    void Change(int entry);
};
