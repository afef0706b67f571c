#pragma once

class QWidget;

/// The dialog of the `ProxySettings`; true when they were saved.
bool editProxySettings(QWidget *owner);
