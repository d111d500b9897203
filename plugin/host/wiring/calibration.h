#pragma once

class MainWorkbench;

void wireCalibration(MainWorkbench& workbench);
