/** Settings of the sensors, the aiding inputs, the network and the navigation output. */
import { interleaveIntervals, transmitPower } from '../common-parameters'
import { between, entry, flag, get, getLimits, num, oneOf, set, text } from '../notation'

/**
 * The values of `DS` wherever a table here has that keyword, from the altimeter to the navigation
 * output, so a word added or removed changes all of them at once. They are words and not a truth
 * value: a caller passes 'ON', neither true nor 1, unlike the `enable` parameters made with
 * `flag`. An instrument that accepts a word for one sensor only would need a list of its own
 * there.
 */
const dataStreams = ['OFF', 'ON', 'CMD', 'DATA']

/** In degrees. */
const rotation = between(-180, 180)

/**
 * An array although it holds one parameter, so that it can be spread into the longer list of
 * `SETAHRS` and also serve as the whole list of `APPLYAHRS` and its limits. Both commands thereby
 * accept the same two types. `APPLYAHRS` carries nothing else: the output frequency, the mode and
 * the data stream can be changed by `SETAHRS` alone.
 */
const ahrsType = [oneOf('type', 'TYPE', ['NORMAL', 'DR'])]

/**
 * Shared whole by the commands that set, read and update the water track and by both queries for
 * limits, so `SETWT` and `UPDATEWT` cannot drift apart in what they accept. Each component of the
 * current is checked by itself: 10 for all three passes, although together they make a current of
 * about 17.3, while 10.5 for a single one does not. Nothing here ties the components to the mode
 * either; a caller for whom only one mode makes sense with them has to see to that itself.
 */
const waterTrackParameters = [
  oneOf('mode', 'MODE', ['FIXED', 'ESTCUR']),
  num('currentX', 'CURX', between(-10, 10)),
  num('currentY', 'CURY', between(-10, 10)),
  num('currentZ', 'CURZ', between(-10, 10)),
]

/**
 * For `UPDATEPOS` and the query for its limits. The offsets and the geographic position stand side
 * by side, and none is marked as required, so the table does not insist that `x` comes with `y` or
 * a longitude with its latitude. Longitude and latitude have no extra value here: the 9999 that
 * `SETMISSION` and `SETUSBL` accept beside their ranges is out of range for `LONG` and `LAT` in
 * this list, so a position read from those settings may not be passed on unchecked. For `X` and
 * `Y`, 9999 is an ordinary number.
 */
const positionParameters = [
  num('x', 'X', between(-99999, 99999)),
  num('y', 'Y', between(-99999, 99999)),
  num('dx', 'DX', between(-99999, 99999)),
  num('dy', 'DY', between(-99999, 99999)),
  num('longitude', 'LONG', between(-180, 180)),
  num('latitude', 'LAT', between(-90, 90)),
]

/**
 * Spread into the list of `SETNAV` and used whole by `APPLYNAV` and its limits, so the choice has
 * the same name and the same two words in each. `APPLYNAV` changes this choice alone; frequency
 * and data stream need `SETNAV`. Not to be mixed up with `includeWaterTrackVelocity` of the bottom
 * track, which has the same words but goes out under the keyword `WT`.
 */
const waterTrackUse = [oneOf('useWaterTrack', 'USEWT', ['OFF', 'ON'])]

/**
 * In most entries setting, reading and limits share one parameter list, so a changed range holds
 * for all three. A range belongs to its command and not to its keyword: `RANGE` goes from 1 to 30
 * in `SETCURPROF` but from 2 to 50 in `SETMISSION`. Equal ends leave one value, as with the 100 of
 * `SETIMU` or the 75 of `SETMAG`. Shared lists can have gaps: `ALTI` takes 0 and 2 to 20 but not
 * 1, and `PL` takes -100 and -20 to 0 but not -50. Where `values` follows a spread parameter, it
 * replaces that field in a copy.
 */
export const settingsCommands = {
  /** Switched on by the trigger's interval, not by the data stream. */
  altimeterSettings: entry(
    [set('setAltimeter', 'SETALTI'), get('getAltimeter', 'GETALTI'), getLimits('getAltimeterLimits', 'GETALTILIM')],
    [num('powerLevel', 'PL', transmitPower), oneOf('dataStream', 'DS', dataStreams), oneOf('dataFormat', 'DF', [170])],
  ),
  AHRSSettings: entry(
    [set('setAhrs', 'SETAHRS'), get('getAhrs', 'GETAHRS'), getLimits('getAhrsLimits', 'GETAHRSLIM')],
    [num('outputFrequency', 'FREQ', between(1, 100)), oneOf('mode', 'MODE', [0, 1, 2]), oneOf('dataStream', 'DS', dataStreams), oneOf('dataFormat', 'DF', [210]), ...ahrsType],
  ),
  applyAHRS: entry([set('applyAhrs', 'APPLYAHRS')], ahrsType),
  getLimitsApplyAHRS: entry([get('applyAhrsLimits', 'APPLYAHRSLIM')], ahrsType),
  fieldCal: entry([set('setFieldCal', 'SETFIELDCAL'), get('getFieldCal', 'GETFIELDCAL'), getLimits('getFieldCalLimits', 'GETFIELDCALLIM')], [oneOf('mode', 'MODE', [1, 2])]),
  triggerSettings: entry(
    [set('setTrig', 'SETTRIG'), get('getTrig', 'GETTRIG'), getLimits('getTrigLimits', 'GETTRIGLIM')],
    [
      oneOf('triggerSrc', 'SRC', ['INTERNAL', 'EXTRISE', 'EXTFALL', 'EXTEDGES', 'COMMAND']),
      num('internalFrequency', 'FREQ', between(1, 8)),
      oneOf('altimeterInterval', 'ALTI', interleaveIntervals),
      oneOf('currentProfileInterval', 'CP', interleaveIntervals),
    ],
  ),
  /** Takes 0 and 1 for `enable` but reports a truth value, so what was read cannot be written back. */
  fastPressureSettings: entry(
    [set('setFastPressure', 'SETFASTPRESSURE'), get('getFastPressure', 'GETFASTPRESSURE'), getLimits('getFastPressureLimits', 'GETFASTPRESSURELIM')],
    [{ ...flag('enable', 'EN'), values: [0, 1] }, oneOf('samplingRate', 'SR', [10, 15, 30]), oneOf('dataStream', 'DS', dataStreams), oneOf('dataFormat', 'DF', [150])],
  ),
  IMUSettings: entry(
    [set('setImu', 'SETIMU'), get('getImu', 'GETIMU'), getLimits('getImuLimits', 'GETIMULIM')],
    [num('outputFrequency', 'FREQ', between(100, 100)), oneOf('dataStream', 'DS', dataStreams), oneOf('dataFormat', 'DF', [130])],
  ),
  magnetometerSettings: entry(
    [set('setMagnetometer', 'SETMAG'), get('getMagnetometer', 'GETMAG'), getLimits('getMagnetometerLimits', 'GETMAGLIM')],
    [num('sampleFrequency', 'FREQ', between(75, 75)), oneOf('method', 'METHOD', ['AUTO', 'OFF', 'WMM']), oneOf('dataStream', 'DS', dataStreams), oneOf('dataFormat', 'DF', [135])],
  ),
  magnetometerExtra: entry(
    [set('setMagnetometerExtra', 'SETMAGEXTRA'), get('getMagnetometerExtra', 'GETMAGEXTRA'), getLimits('getMagnetometerExtraLimits', 'GETMAGEXTRALIM')],
    [oneOf('coordinateSystem', 'CS', ['VEHICLE', 'MAG'])],
  ),
  magnetometerCalibration: entry(
    [set('setMagnetometerCalibration', 'SETMAGCAL'), get('getMagnetometerCalibration', 'GETMAGCAL'), getLimits('getMagnetometerCalibrationLimits', 'GETMAGCALLIM')],
    [
      num('hardIronX', 'HX', between(-1, 1)),
      num('hardIronY', 'HY', between(-1, 1)),
      num('hardIronZ', 'HZ', between(-1, 1)),
      num('magnetometerMatrix11', 'M11', between(-2, 2)),
      num('magnetometerMatrix12', 'M12', between(-2, 2)),
      num('magnetometerMatrix13', 'M13', between(-2, 2)),
      num('magnetometerMatrix21', 'M21', between(-2, 2)),
      num('magnetometerMatrix22', 'M22', between(-2, 2)),
      num('magnetometerMatrix23', 'M23', between(-2, 2)),
      num('magnetometerMatrix31', 'M31', between(-2, 2)),
      num('magnetometerMatrix32', 'M32', between(-2, 2)),
      num('magnetometerMatrix33', 'M33', between(-2, 2)),
    ],
  ),
  bottomTrackSettings: entry(
    [set('setBottomTrack', 'SETBT'), get('getBottomTrack', 'GETBT'), getLimits('getBottomTrackLimits', 'GETBTLIM')],
    [
      oneOf('mode', 'MODE', ['FAST_ACQ', 'CRAWLER', 'AUTO', 'NORMAL']),
      num('maxVelocity', 'VR', between(5, 5)),
      oneOf('includeWaterTrackVelocity', 'WT', ['ON', 'OFF']),
      num('powerLevel', 'PL', transmitPower),
      oneOf('powerLevelMode', 'PLMODE', ['MAX', 'USER']),
      oneOf('dataStream', 'DS', dataStreams),
      oneOf('dataFormat', 'DF', [180, 156]),
      oneOf('bandwidth', 'BW', ['BROAD', 'NARROW']),
      num('waterTrackFomThreshold', 'WTFOMTH', between(0.1, 0.1)),
    ],
  ),
  bottomTrackHardware: entry(
    [set('setBottomTrackHardware', 'SETBTHW'), get('getBottomTrackHardware', 'GETBTHW'), getLimits('getBottomTrackHardwareLimits', 'GETBTHWLIM')],
    [flag('enable', 'EN'), oneOf('bandwidth', 'BW', [6.25, 25])],
  ),
  waterTrackSettings: entry([set('setWaterTrack', 'SETWT'), get('getWaterTrack', 'GETWT'), getLimits('getWaterTrackLimits', 'GETWTLIM')], waterTrackParameters),
  updateWaterTrack: entry([set('updateWaterTrack', 'UPDATEWT')], waterTrackParameters),
  updateWaterTrackLimits: entry([getLimits('updateWaterTrackLimits', 'UPDATEWTLIM')], waterTrackParameters),
  spectrumSettings: entry([set('setSpectrum', 'SETSPECTRUM'), get('getSpectrum', 'GETSPECTRUM'), getLimits('getSpectrumLimits', 'GETSPECTRUMLIM')], [oneOf('bandwidth', 'BW', ['BROAD', 'NARROW'])]),
  setCurrentProfile: entry(
    [set('setCurrentProfile', 'SETCURPROF'), get('getCurrentProfile', 'GETCURPROF'), getLimits('getCurrentProfileLimits', 'GETCURPROFLIM')],
    [
      num('range', 'RANGE', between(1, 30)),
      num('cellSize', 'CS', between(0.2, 2)),
      num('blankingDistance', 'BD', between(0.1, 10)),
      oneOf('coordinateSystem', 'COORD', ['BEAM', 'VEHICLE']),
      oneOf('dataStream', 'DS', dataStreams),
      oneOf('dataFormat', 'DF', [192]),
      num('powerLevel', 'PL', transmitPower),
    ],
  ),
  ADCPSettings: entry(
    [set('setAdcp', 'SETADCP'), get('getAdcp', 'GETADCP'), getLimits('getAdcpLimits', 'GETADCPLIM')],
    [
      oneOf('coordinateSystem', 'COORD', ['BEAM', 'VEHICLE', 'ENU', 'NED']),
      oneOf('mode', 'MODE', [0, 1]),
      { ...num('mapBins', 'MAPBINS'), values: [0, 1] },
      oneOf('dataStream', 'DS', dataStreams),
      oneOf('dataFormat', 'DF', [193]),
    ],
  ),
  instrumentSettings: entry(
    [set('setInstrument', 'SETINST'), get('getInstrument', 'GETINST'), getLimits('getInstrumentLimits', 'GETINSTLIM')],
    [
      oneOf('mode', 'TYPE', ['SENSORS', 'NAV']),
      num('alignmentOffsetXY', 'ROTXY', rotation),
      num('alignmentOffsetYZ', 'ROTYZ', rotation),
      num('alignmentOffsetXZ', 'ROTXZ', rotation),
      oneOf('led', 'LED', ['ON', 'OFF']),
    ],
  ),
  missionSettings: entry(
    [set('setMission', 'SETMISSION'), get('getMission', 'GETMISSION'), getLimits('getMissionLimits', 'GETMISSIONLIM')],
    [
      num('pressureOffset', 'POFF', between(0, 11)),
      num('initialLongitude', 'LONG', between(-180, 180, 9999)),
      num('initialLatitude', 'LAT', between(-90, 90, 9999)),
      num('declination', 'DECL', between(-90, 90)),
      num('range', 'RANGE', between(2, 50)),
      num('blankingDistance', 'BD', between(0.1, 5)),
      num('soundVelocity', 'SV', between(0, 1700)),
      num('salinity', 'SA', between(0, 50)),
    ],
  ),
  gnssSettings: entry(
    [set('setGnss', 'SETGNSS'), get('getGnss', 'GETGNSS'), getLimits('getGnssLimits', 'GETGNSSLIM')],
    [num('leverArmX', 'LX', between(-20, 20)), num('leverArmY', 'LY', between(-20, 20)), num('leverArmZ', 'LZ', between(-20, 20)), num('alignmentHeadingOffset', 'ROTXY', rotation)],
  ),
  usblSettings: entry(
    [set('setUsbl', 'SETUSBL'), get('getUsbl', 'GETUSBL'), getLimits('getUsblLimits', 'GETUSBLLIM')],
    [
      num('leverArmX', 'LX', between(-20, 20)),
      num('leverArmY', 'LY', between(-20, 20)),
      num('leverArmZ', 'LZ', between(-20, 20)),
      num('longitude', 'LONG', between(-180, 180, 9999)),
      num('latitude', 'LAT', between(-90, 90, 9999)),
    ],
  ),
  updatePos: entry([set('updatePos', 'UPDATEPOS')], positionParameters),
  /** Read as values, not as limits, like those of `navigationSettings` and `applyAHRS`. */
  updatePosLimits: entry([get('updatePosLimits', 'UPDATEPOSLIM')], positionParameters),
  navigationSettings: entry(
    [set('setNav', 'SETNAV'), get('getNav', 'GETNAV'), get('getNavLimits', 'GETNAVLIM')],
    [num('outputFrequency', 'FREQ', between(1, 100)), oneOf('dataStream', 'DS', dataStreams), oneOf('dataFormat', 'DF', [220]), ...waterTrackUse],
  ),
  applyNAV: entry([set('applyNav', 'APPLYNAV')], waterTrackUse),
  applyNavLimits: entry([getLimits('applyNavLimits', 'APPLYNAVLIM')], waterTrackUse),
  applyTag: entry([set('applyTag', 'APPLYTAG')], [text('name', 'NAME')]),
  ethernetSettings: entry(
    [set('setEthernet', 'SETETH'), get('getEthernet', 'GETETH'), getLimits('getEthernetLimits', 'GETETHLIM')],
    [oneOf('ipMethod', 'IPMETHOD', ['DHCP', 'STATIC']), text('ip', 'IP'), text('subnetMask', 'NETMASK'), text('gateway', 'GATEWAY'), text('password', 'PASSWORD')],
  ),
  readIp: entry([get('readIp', 'READIP')], [text('ip', 'IP'), text('subnetMask', 'NETMASK'), text('gateway', 'GATEWAY'), num('leaseTime', 'LEASETIME')]),
  udpSettings: entry([set('setUdp', 'SETUDP'), get('getUdp', 'GETUDP'), getLimits('getUdpLimits', 'GETUDPLIM')], [text('ip', 'IP'), num('port', 'PORT', between(1, 65535)), flag('enable', 'EN')]),
}
