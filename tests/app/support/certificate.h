// A self-signed certificate for 127.0.0.1, in a folder that holds cert.pem and key.pem.
#pragma once

#include "tests/app/support/picturefolder.h"
#include "tests/app/support/runs.h"

struct CertificateFolder : PictureFolder {
    CertificateFolder()
    {
        EXPECT_TRUE(runs("openssl", {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256",
                                     "-nodes", "-subj", "/CN=test", "-addext", "subjectAltName=IP:127.0.0.1",
                                     "-keyout", path("key.pem"), "-out", path("cert.pem")}));
    }
};
