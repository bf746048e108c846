import { expect, it } from 'vitest'
import { settings } from '@/base/settings'
import { writePrivacyNotice } from './privacy-notice'

it('tells of reports and updates just when the installation has them', () => {
  const quiet = writePrivacyNotice({ ...settings, updateListUrl: '', telemetryConnectionString: '' })
  expect(quiet).toContain('sends no reports')
  expect(quiet).not.toMatch(/cloud provider|list of updates|undefined|[{}]/)

  const privacy = { ...settings.privacy, email: 'data@example.org', telemetryRetention: '90 days' }
  const reporting = writePrivacyNotice({
    privacy,
    updateListUrl: 'https://example.org',
    telemetryConnectionString: 'a',
  })
  expect(reporting).toMatch(
    /reports are sent.*for 90 days.*cloud provider.*list of updates.*"mailto:data@example.org"/s,
  )
  expect(reporting).not.toMatch(/sends no reports|shares no data|No contact details/)
})
