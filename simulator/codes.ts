/** What the instruments were "built with". The application's settings must hold the same. */
export const codes = {
  breakString: 'QV!7r%',
  confirmCode: '4716',
  saveBaudRateCode: 'QVSV',
  user: 'tavrel',
  pellixUser: 'user',
  password: '',
  ftpPassword: 'wexpon',
}
