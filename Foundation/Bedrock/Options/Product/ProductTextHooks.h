// Texts about the product that the application may give through functions of its own. They go into the
// command line of the crash report.
#pragma once

class AString;

using ProductTextFunction = void (*)(AString& text);

// Null takes the function away.
void setUIIFunInst_getProductAppName(ProductTextFunction function);
void setUIIFunInst_getProductIcon(ProductTextFunction function);
void setUIIFunInst_getProductName(ProductTextFunction function);

// Without an installed function, or when the default is asked for: one that leaves the application's name as
// it is, writes the switches for the program's own icon, or appends "Ostin" for the name.
ProductTextFunction getUIIFunInst_getProductAppName(bool useDefault = false);
ProductTextFunction getUIIFunInst_getProductIcon(bool useDefault = false);
ProductTextFunction getUIIFunInst_getProductName(bool useDefault = false);
