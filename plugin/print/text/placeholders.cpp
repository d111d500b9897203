#include "print/text/placeholders.h"

#include <algorithm>

namespace {

constexpr PlaceholderEntry generalPlaceholders[] = {{Text::metaFileName, "<%fileName>"},
                                                    {Text::metaFilePath, "<%filePath>"},
                                                    {Text::metaCurrentDate, "<%currDate>"}};

constexpr PlaceholderEntry cameraPlaceholders[] = {{Text::exifManufacturer, "<%make>"},
                                                   {Text::exifModel, "<%model>"},
                                                   {Text::exifXResolution, "<%resX>"},
                                                   {Text::exifYResolution, "<%resY>"},
                                                   {Text::exifResolutionUnit, "<%resUnit>"},
                                                   {Text::exifSoftware, "<%softw>"},
                                                   {Text::exifFileChangeDate, "<%fileChgDT>"},
                                                   {Text::exifArtist, "<%artist>"},
                                                   {Text::exifOecf, "<%oecf>"},
                                                   {Text::exifMakerNote, "<%makerNote>"},
                                                   {Text::exifFlashPixVersion, "<%flashPixVer>"},
                                                   {Text::exifPixelWidth, "<%pixelDimX>"},
                                                   {Text::exifPixelHeight, "<%pixelDimY>"},
                                                   {Text::exifFlashEnergy, "<%flashEnergy>"}};

constexpr PlaceholderEntry picturePlaceholders[] = {{Text::exifImageWidth, "<%width>"},
                                                    {Text::exifImageHeight, "<%height>"},
                                                    {Text::exifBitsPerSample, "<%bps>"},
                                                    {Text::exifCompression, "<%compr>"},
                                                    {Text::exifPhotometric, "<%phInt>"},
                                                    {Text::exifImageDescription, "<%descr>"},
                                                    {Text::exifSamplesPerPixel, "<%spp>"},
                                                    {Text::exifDocumentName, "<%docName>"},
                                                    {Text::exifExposureTime, "<%expTime>"},
                                                    {Text::exifFNumber, "<%fNum>"},
                                                    {Text::exifExposureProgram, "<%expProg>"},
                                                    {Text::exifSpectralSensitivity, "<%specSens>"},
                                                    {Text::exifIsoSpeed, "<%iso>"},
                                                    {Text::exifVersion, "<%exifVer>"},
                                                    {Text::exifDateOriginal, "<%orgDT>"},
                                                    {Text::exifDateDigitized, "<%digDT>"},
                                                    {Text::exifComponents, "<%compConf>"},
                                                    {Text::exifCompressedBits, "<%comprBpp>"},
                                                    {Text::exifShutterSpeedValue, "<%shutterSpeed>"},
                                                    {Text::exifApertureValue, "<%apertVal>"},
                                                    {Text::exifBrightnessValue, "<%brightVal>"},
                                                    {Text::exifExposureBias, "<%expBias>"},
                                                    {Text::exifMaxAperture, "<%maxApert>"},
                                                    {Text::exifSubjectDistance, "<%subjDist>"},
                                                    {Text::exifMeteringMode, "<%meterMode>"},
                                                    {Text::exifLightSource, "<%lightSrc>"},
                                                    {Text::exifFlash, "<%flash>"},
                                                    {Text::exifFocalLength, "<%focalLen>"},
                                                    {Text::exifUserComment, "<%usrCmt>"},
                                                    {Text::exifSubSecTime, "<%subSecTime>"},
                                                    {Text::exifSubSecTimeOriginal, "<%subSecTimeOrg>"},
                                                    {Text::exifSubSecTimeDigitized, "<%subSecTimeDig>"},
                                                    {Text::exifColorSpace, "<%colorSpace>"},
                                                    {Text::exifSoundFile, "<%relSndFile>"},
                                                    {Text::exifInteroperability, "<%interopIfd>"},
                                                    {Text::exifSpatialFrequency, "<%spatFreqResp>"},
                                                    {Text::exifFocalPlaneXResolution, "<%focPlaneResX>"},
                                                    {Text::exifFocalPlaneYResolution, "<%focPlaneResY>"},
                                                    {Text::exifFocalPlaneUnit, "<%focPlaneResUnit>"},
                                                    {Text::exifSubjectLocation, "<%subjLoc>"},
                                                    {Text::exifExposureIndex, "<%expInd>"},
                                                    {Text::exifSensingMethod, "<%sensMeth>"},
                                                    {Text::exifFileSource, "<%fileSrc>"},
                                                    {Text::exifSceneType, "<%sceneType>"},
                                                    {Text::exifCfaPattern, "<%cfPattern>"}};

constexpr PlaceholderEntry gpsPlaceholders[] = {{Text::gpsVersion, "<%gpsVer>"},
                                                {Text::gpsLatitudeRef, "<%gpsLatRef>"},
                                                {Text::gpsLatitude, "<%gpsLat>"},
                                                {Text::gpsLongitudeRef, "<%gpsLonRef>"},
                                                {Text::gpsLongitude, "<%gpsLon>"},
                                                {Text::gpsAltitudeRef, "<%gpsAltRef>"},
                                                {Text::gpsAltitude, "<%gpsAlt>"},
                                                {Text::gpsTimeStamp, "<%gpsTimeStamp>"},
                                                {Text::gpsSatellites, "<%gpsSat>"},
                                                {Text::gpsStatus, "<%gpsStat>"},
                                                {Text::gpsMeasureMode, "<%gpsMeasMode>"},
                                                {Text::gpsPrecision, "<%gpsDop>"},
                                                {Text::gpsSpeedRef, "<%gpsSpeedRef>"},
                                                {Text::gpsSpeed, "<%gpsSpeed>"},
                                                {Text::gpsTrackRef, "<%gpsTrackRef>"},
                                                {Text::gpsTrack, "<%gpsTrack>"},
                                                {Text::gpsImageDirectionRef, "<%gpsImgDirRef>"},
                                                {Text::gpsImageDirection, "<%gpsImgDir>"},
                                                {Text::gpsMapDatum, "<%gpsMapDat>"},
                                                {Text::gpsDestLatitudeRef, "<%gpsDstLatRef>"},
                                                {Text::gpsDestLatitude, "<%gpsDstLat>"},
                                                {Text::gpsDestLongitudeRef, "<%gpsDstLonRef>"},
                                                {Text::gpsDestLongitude, "<%gpsDstLon>"},
                                                {Text::gpsDestBearingRef, "<%gpsDstBearRef>"},
                                                {Text::gpsDestBearing, "<%gpsDstBear>"},
                                                {Text::gpsDestDistanceRef, "<%gpsDstDistRef>"},
                                                {Text::gpsDestDistance, "<%gpsDstDist>"}};

constexpr PlaceholderEntry iptcPlaceholders[] = {{Text::iptcCaption, "<%iCapt>"},
                                                 {Text::iptcCaptionWriter, "<%iCaptWr>"},
                                                 {Text::iptcHeadline, "<%iHeadLine>"},
                                                 {Text::iptcInstructions, "<%iSpecIns>"},
                                                 {Text::iptcKeywords, "<%iKeyword>"},
                                                 {Text::iptcCategory, "<%iCat>"},
                                                 {Text::iptcSupplementalCategories, "<%iSuppCat>"},
                                                 {Text::iptcUrgency, "<%iUrg>"},
                                                 {Text::iptcByline, "<%iByline>"},
                                                 {Text::iptcBylineTitle, "<%iBylineTitle>"},
                                                 {Text::iptcCredit, "<%iCredits>"},
                                                 {Text::iptcSource, "<%iSrc>"},
                                                 {Text::iptcObjectName, "<%iObjName>"},
                                                 {Text::iptcDateCreated, "<%iCrDate>"},
                                                 {Text::iptcCity, "<%iCity>"},
                                                 {Text::iptcProvince, "<%iProv>"},
                                                 {Text::iptcCountry, "<%iCountry>"},
                                                 {Text::iptcTransmissionReference, "<%iOrgTR>"},
                                                 {Text::iptcCopyrightNotice, "<%iCopyright>"}};

constexpr PlaceholderGroup allPlaceholderGroups[] = {{Text::none, generalPlaceholders},
                                                     {Text::metaExifCamera, cameraPlaceholders},
                                                     {Text::metaExifPicture, picturePlaceholders},
                                                     {Text::metaGps, gpsPlaceholders},
                                                     {Text::metaIptc, iptcPlaceholders}};

}  // namespace

std::span<const PlaceholderGroup> placeholderGroups() {
  return allPlaceholderGroups;
}

const PlaceholderEntry* findPlaceholder(std::string_view token) {
  for (const PlaceholderGroup& group : allPlaceholderGroups) {
    const auto found = std::ranges::find(group.entries, token, &PlaceholderEntry::token);
    if (found != group.entries.end()) return &*found;
  }
  return nullptr;
}
