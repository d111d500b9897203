#pragma once

#include <regex>
#include <span>

#include "batch/job_folder.h"
#include "batch/job_run.h"
#include "colormanagement/profiles/standard_profiles.h"
#include "session/test_session.h"

/// What a file holds, but for the time of its writing.
inline std::string contentsButTime(const std::string& path) {
  static const std::regex time(R"(\d{4}:\d\d:\d\d \d\d:\d\d:\d\d)");
  return std::regex_replace(readTextFile(path).value_or(""), time, "");
}

/// The base of tests with a job that writes JPEG files into the folder "out".
class JobTest : public SessionTest {
 protected:
  JobTest() {
    EXPECT_TRUE(createFolderTree(at("out")));
    job.output = {at("out/Bild"), EblSaveType::jpeg};
  }

  /// Draws a small picture and adds it as a dropped file.
  JobEntry& drop(const std::string& name) {
    job.append({FileEntryMaker(session.document(), {.autoFirst = false}).entryOfFile(putPicture(name, 60))});
    return job.entries.back();
  }

  /// "photograph.jpg" has a profile of its own, "scan.jpg" none. The settings name a scanner's.
  void putPhotographAndScan() {
    session.editPreferences([](PreferencesRecord& preferences) {
      preferences.CMS_Input_to_Internal = InputMatching::profile;
      preferences.CMS_Profile_Scan_R = standardProfilePath(StandardProfile::wideGamut);
    });
    std::string scan = readTextFile(putPicture("photograph.jpg")).value();
    scan.at(scan.find("ICC_PROFILE")) = 'X';
    put("scan.jpg", scan);
  }

  static RunFindings check(std::span<JobPlan> plans) {
    Progress progress;
    return preRunCheck(plans, progress);
  }
  /// The user has agreed to replace what is there.
  JobPlan planOf(const JobList& list, const std::vector<int>& positions) const {
    JobPlan plan = planJob(list, positions, {session.preferences()});
    check({&plan, 1});
    return plan;
  }
  JobPlan planOf(const JobList& list) const { return planOf(list, list.allPositions()); }

  void run() { JobRun(job, planOf(job), {session.settings(), session.image().path}, {}).finish(); }

  std::vector<JobEntryStatus> statuses() const {
    std::vector<JobEntryStatus> all;
    for (const JobEntry& entry : job.entries) all.push_back(entry.status);
    return all;
  }

  JobList job{"Job"};
};
