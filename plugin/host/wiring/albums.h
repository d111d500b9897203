#pragma once

class AlbumShelf;
class MainWorkbench;

/// Makes the shelf, which lives as long as the workbench, and gives the save dialogs their albums.
AlbumShelf& wireAlbums(MainWorkbench& workbench);
