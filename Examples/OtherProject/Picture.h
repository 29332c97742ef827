#pragma once

// Saves a picture as PNG in the current folder and opens it again. Returns whether that worked.
bool pictureComesBack();
