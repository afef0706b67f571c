#pragma once
// What the two texture dialogs share: the picture, the mapping page, and the commands below it.

#include "controls/fielddialog.h"
#include "main/materials/materialstep.h"
#include "main/materials/productinfo.h"
#include "main/materials/texturedraft.h"

class QLabel;

class TextureDialog : public FieldDialog
{
public:
    void done(int result) override;

protected:
    /// The two dialogs call the same things differently. Without a caption, the seal is not offered.
    struct Captions {
        QString method, direction, rotation, reverse, shaded, blackIsClear, seal, bySize;
    };

    TextureDialog(const char *name, const MaterialTarget &target, const DressedAlong &along);

    /// `targetRow` chooses the face, with its caption or without; `withOffsets` adds the picture's position.
    QWidget *mappingPage(const Captions &captions, const QString &targetCaption, QWidget *targetRow, bool withOffsets);
    QStringList faceNames() const;
    /// -1: no face has a texture of its own.
    int firstWornFace() const;
    QPushButton *productPageButton();
    /// The last step of building.
    void layOut(QVBoxLayout *content, bool enterCloses);

    TextureDraft m_draft;
    TextureProductInfo m_product; // of the draft's file

private:
    QWidget *fileRow();
    QWidget *tileFrame(const QString &bySize);
    QWidget *offsetFrame();
    QComboBox *methodList();
    void showFile();
    void refer();
    bool takeFile(const QString &path);
    bool takeTypedFile(bool quietly);

    QLineEdit *m_fileBox;
    QLabel *m_picture, *m_pictureName;
    std::optional<QString> m_shownFile;
    QString m_lastFolder; // for names that are typed without one
};

/// Of both dialogs.
inline const QString TextureStep = QStringLiteral("テクスチャ設定");
inline UndoType typeOfStep(const MaterialTarget &target)
{
    return target.isPart() ? QME_UNDO_PARTS_TEXTURE : QME_UNDO_SHAPE_TEXTURE;
}
