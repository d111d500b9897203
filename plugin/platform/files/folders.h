#pragma once

#include <string>

// The program's folders. Each is made when it is missing and ends with '/'; an empty path means that it can't
// be had.

/// The maker's folder among the user's data.
std::string getMakerDataFolder();
/// The program's folder in it.
std::string getAppDataFolder();

std::string getPrefsFolder();
std::string getPreviewsFolder();
std::string getIptcFolder();
std::string getTemplatesFolder();
std::string getObvertaFolder();
std::string getProofingFolder();

/// The file that says where the albums are, for the next start and for the maker's other programs.
std::string albumNotePath();
/// The albums were in this folder when the program last ended, and now there is nothing in it: its disk may
/// be unmounted. Nothing is made in it then, since nobody would look for pictures there.
bool isAlbumDiskMissing(const std::string& albumRoot);

/// `albumRoot` is where the user wants albums to be kept.
std::string getAlbumBaseFolder(const std::string& albumRoot);
std::string createAlbumsFolder(const std::string& albumRoot);
std::string getCacheFolder(const std::string& albumRoot);
/// `albumRoot` itself when albums can be kept there, else the maker's folder.
std::string usableAlbumRoot(const std::string& albumRoot);
/// The name is empty unless the folder lies directly in `albumsFolder`.
std::string albumNameOfFolder(const std::string& albumsFolder, std::string folder);

/// The user's folder for pictures, or for documents when there is none.
std::string getSpecialFolder();
/// The user's folder for documents.
std::string getDocumentsFolder();
/// The user's desktop, or home folder when there is none.
std::string getDesktopFolder();

/// The library or program that this code was loaded from.
std::string getModulePath();
/// Its folder; installed data stands beside it. Never write there.
std::string getModuleFolder();
