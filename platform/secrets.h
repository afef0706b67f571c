#pragma once
// Passwords as the settings keep them: enciphered with a key that is made for each user and that only this user can
// read. Settings that are copied or sent to the support tell nobody a password.

#include <QString>

/// Different at each call. Empty for an empty text, and when the key cannot be stored.
QString ScrambleText(const QString &text);
/// Empty for what this user's key did not make.
QString UnscrambleText(const QString &scrambled);
