/** The system's locale as a tag that date formatters accept: "nb-NO" for the environment's "nb_NO.UTF-8". */
export function getSystemLocale(env: NodeJS.ProcessEnv = process.env, platform: string = process.platform): string {
  if (platform === 'win32' || platform === 'darwin') return Intl.DateTimeFormat().resolvedOptions().locale
  return toLanguageTag(env.LC_ALL || env.LC_TIME || env.LANG || '')
}

const scripts: Record<string, string> = { latin: 'Latn', cyrillic: 'Cyrl', devanagari: 'Deva' }

function toLanguageTag(posixName: string): string {
  const [, language, region, modifier] =
    /^([a-z]{2,3})(?:_([A-Z]{2}|\d{3}))?(?:\.[^@]*)?(?:@(\w+))?$/.exec(posixName) ?? []
  if (!language) return 'en-US'
  return [language, scripts[modifier ?? ''], region].filter(Boolean).join('-')
}
