// The user's choices for one mail.
#pragma once

#include <QString>

struct EmailOptions {
    enum Size { Original, Large, Normal, Medium, Small, Custom };

    bool useClient = false;  // the desktop's mail client in place of SMTP
    QString recipient, subject, text;
    int size = Original;
    bool useJPEG = false;
    bool delMeta = false;
    int width = 1024, height = 768;  // used if size is Custom
    int quality = 80;
    bool zip = false;
};
