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
  /** Login at the file server of network instruments; a Pellix2 wants none. */
  ftpUserName: 'tavrel',
  ftpPassword: 'wexpon',
  /** Offered for an update image while no instrument's name or address is known. */
  defaultHostName: 'tavrel-500000.local',
  /** The maker's pages about its instruments; empty: none. */
  productUrl: '',
  supportUrl: '',
  /** Where users send their support files; empty: not named. */
  supportEmail: '',
  /** The further links of the support page; one without an address is disabled. */
  codeHostingUrl: '',
  documentUrls: { currents: '', waves: '', highResolution: '', integration: '' },
  socialMedia: {
    x: { account: '', url: '' },
    facebook: { account: '', url: '' },
    youTube: { account: '', url: '' },
  },
  /** For the privacy notice, from whoever ships the application; what is empty is left unsaid. */
  privacy: {
    company: '',
    address: '',
    telephone: '',
    email: '',
    webPage: '',
    termsUrl: '',
    /** Of the telemetry service, as in "stores them in …" and "keeps reports for …". */
    telemetryPlace: '',
    telemetryRetention: '',
  },
  /** XML list of available software and firmware versions; empty: no check. */
  updateListUrl: '',
  /** Connection string of the telemetry service; empty: nothing is sent. */
  telemetryConnectionString: '',
} as const
