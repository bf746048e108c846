/**
 * Everything that an installation may have to change: codes that instruments expect, accounts and addresses.
 * Instruments answer only to the values that their firmware was built with.
 */
export const settings = {
  /** Interrupts an Orvex instrument and wakes its bootloader: six printable ASCII characters. */
  breakString: 'QV!7r%',
  /** Demanded by instruments with destructive commands; a number, so that it travels without quotes. */
  confirmCode: 4716,
  /** Demanded by first-generation instruments before they store a baud rate. */
  saveBaudRateCode: 'QVSV',
  /** Network login of instruments, by kind. */
  network: {
    user: 'tavrel',
    pellixUser: 'user',
    password: '',
  },
  /** The maker's pages about its instruments; empty: none. */
  productUrl: '',
  supportUrl: '',
  /** XML list of available software and firmware versions; empty: no check. */
  updateListUrl: '',
  /** Connection string of the telemetry service; empty: nothing is sent. */
  telemetryConnectionString: '',
} as const
