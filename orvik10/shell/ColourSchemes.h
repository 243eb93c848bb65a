#pragma once
#include "RibbonScheme.h"

namespace orvik {

struct ColourScheme {
    const char* name;
    QRgb band;
    bool classicFileMenu = false; // in place of the File view
};

constexpr int kStartScheme = 15, kSystemScheme = 3; // the latter is the first under another name
constexpr ColourScheme kColourSchemes[] = {{"Office 2007 Aqua", 0x2E7D8C, true},
                                           {"Office 2007 Black", 0x3A3D42, true},
                                           {"Office 2007 Blue", 0x3E6DB0, true},
                                           {"Office 2007 System", 0x2E7D8C, true},
                                           {"Office 2007 Silver", 0x6C7480, true},
                                           {"Office 2010 Black", 0x2E3033},
                                           {"Office 2010 Blue", 0x46709E},
                                           {"Office 2010 Silver", 0x707984},
                                           {"Office 2013 Access", 0x96403E},
                                           {"Office 2013 Excel", 0x166F49},
                                           {"Office 2013 OneNote", 0x73447F},
                                           {"Office 2013 Outlook", 0x1A6DAE},
                                           {"Office 2013 Publisher", 0x14766C},
                                           {"Office 2013 PowerPoint", 0xB9532F},
                                           {"Office 2013 Word", 0x30518C},
                                           {"Visual Studio2015 Blue", 0x1F5A94},
                                           {"Visual Studio2015 Dark", 0x26282C},
                                           {"Visual Studio2015 Light", 0x66758C},
                                           {"Windows 7", 0x4A76A8}};

RibbonScheme RibbonSchemeOf(const ColourScheme& scheme);

} // namespace orvik
