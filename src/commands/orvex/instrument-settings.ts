/** Settings of the instrument itself: serial line, time-outs, clock, identity. */
import { largestSignedNumber } from '../common-parameters'
import { atLeast, bare, between, entry, get, getLimits, maxLength, num, oneOf, required, set, text, variant } from '../notation'

/** Found by the instrument (AUTO), or fixed. */
export const orientations = ['AUTOXUPDOWN', 'AUTOYUPDOWN', 'AUTOZUPDOWN', 'ZUP', 'ZDOWN', 'XUP', 'XDOWN', 'YUP', 'YDOWN']

/**
 * A function because the permitted orientations vary with the caller; the other parameters are the
 * same for every table built from it. Value types matter here: the baud rate is a number, so 9600
 * matches and '9600' does not, while the serial protocol is a text, so '232' matches and 232 does
 * not. The time-outs accept 0 and have no upper bound here; the instrument reports its own through
 * the limits command.
 */
export const instrumentParameters = (allowedOrientations: readonly string[]) => [
  oneOf('baudRate', 'BR', [300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200, 230400, 460800, 625000, 1250000]),
  oneOf('serialProtocol', 'RS', ['232', '422']),
  oneOf('led', 'LED', ['OFF', 'ON', 'ON24H']),
  oneOf('orientation', 'ORIENT', allowedOrientations),
  num('commandTimeout', 'CMTOUT', atLeast(0)),
  num('dataRetrievalTimeout', 'DMTOUT', atLeast(0)),
  num('confirmationTimeout', 'CFMTOUT', atLeast(0)),
]

/**
 * The stock entry allows the nine shared orientations plus 'AHRS3D', ten in all. The clock fields
 * are all required, so a single field cannot be set by itself, and each is limited independently
 * with both ends included: hour 23 is accepted, 24 is not. The time sync choices are bare
 * parameters, so one is selected by being present, even as false. The enable of the precision time
 * protocol is a number from 0 to 2 and not a flag, so true is no valid value. The name and number
 * entry has only a set command, so it cannot be read back through this entry.
 */
export const instrumentSettingsCommands = {
  instrumentMainSettings: entry([set('setInstrument', 'SETINST'), get('getInstrument', 'GETINST'), getLimits('getInstrumentLimits', 'GETINSTLIM')], instrumentParameters([...orientations, 'AHRS3D'])),
  /** In dbar and degrees; kept only after 'SAVE,USER'. */
  instrumentUserSettings: entry(
    [set('setUser', 'SETUSER'), get('getUser', 'GETUSER'), getLimits('getUserLimits', 'GETUSERLIM')],
    [num('pressureOffset', 'POFF', between(0, 11)), num('magneticDeclination', 'DECL'), num('hardIronX', 'HX'), num('hardIronY', 'HY'), num('hardIronZ', 'HZ')],
  ),
  clockSettings: entry(
    [set('setClock', 'SETCLOCK'), get('getClock', 'GETCLOCK')],
    [
      required(num('year', 'YEAR', between(0, 9999))),
      required(num('month', 'MONTH', between(1, 12))),
      required(num('day', 'DAY', between(1, 31))),
      required(num('hour', 'HOUR', between(0, 23))),
      required(num('minute', 'MINUTE', between(0, 59))),
      required(num('second', 'SECOND', between(0, 59))),
    ],
  ),
  clockAsString: entry([set('setClockAsString', 'SETCLOCKSTR'), get('getClockAsString', 'GETCLOCKSTR')], [text('time', 'TIME')]),
  networkTimeSync: entry(
    [set('setNetworkTimeSync', 'NETSETTIMESYNC'), get('getNetworkTimeSync', 'NETGETTIMESYNC')],
    [bare('none', 'NONE'), bare('precisionTimeProtocol', 'PTP'), bare('networkTimeProtocol', 'NTP')],
  ),
  precisionTimeProtocol: entry(
    [set('setPrecisionTimeProtocol', 'PTPSET'), get('getPrecisionTimeProtocol', 'PTPGET')],
    [oneOf('enable', 'EN', [0, 1, 2]), num('offset', 'OFFSET', atLeast(0)), num('unixTime', 'CL'), text('ip', 'IP')],
  ),
  /** Kept in non-volatile memory. */
  customSWParameters: entry([set('setSwParams', 'STORENVOL'), get('getSwParams', 'LOADNVOL')], [required(num('fileCounter', 'FC', between(0, largestSignedNumber)))]),
  /** The software that configured the instrument. The limits lack their s, so their reply is read as configuration. */
  softwareMetaData: entry(
    [set('setSoftwareMetaData', 'SETSWMETA'), get('getSoftwareMetaData', 'GETSWMETA'), getLimits('getSoftwareMetaDataLimit', 'GETSWMETALIM')],
    [text('softwareVersion', 'SWVER')],
  ),
  instrumentNameAndNumber: entry([set('setId', 'WBSN')], [num('serialNumber', 'SN', between(0, largestSignedNumber)), text('instrumentName', 'STR', maxLength(32))]),
}

/** With the zone: a record of texts, where the plain entry takes one bare text. */
export const clockWithZone = variant(instrumentSettingsCommands.clockAsString, [text('time', 'TIME'), text('offset', 'OFFSET'), text('timeZone', 'TZ')])
