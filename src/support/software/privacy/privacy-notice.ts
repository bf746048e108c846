import { marked } from 'marked'
import template from './privacy-notice.md?raw'

/** The settings that the notice tells of; an empty one is left unsaid. */
interface PrivacySettings {
  updateListUrl: string
  telemetryConnectionString: string
  privacy: Record<
    'company' | 'address' | 'telephone' | 'email' | 'webPage' | 'termsUrl' | 'telemetryPlace' | 'telemetryRetention',
    string
  >
}

const telemetryText = `For the same purposes, and on the same basis, these reports are sent to our monitoring service:

- the pages and features that are used, and the settings of a conversion
- connections, with their kind and rate, and the instrument's model, serial number, firmware and hardware
- the log's messages and errors, with their place in the program and the command that failed
- the addresses and durations of the application's own web requests, and the kind of browser and system

The service also learns your network address.`

const updatesText =
  'The list of updates is fetched at each start, after each connect unless you switch that off, and when you ask for it; ' +
  'an update itself only when you ask. As with any request, the server then learns your network address.'

/** The notice as HTML. It says what this installation really sends. */
export function writePrivacyNotice({ updateListUrl, telemetryConnectionString, privacy }: PrivacySettings): string {
  const { company, address, telephone, email, webPage, termsUrl, telemetryPlace, telemetryRetention } = privacy
  const isReporting = telemetryConnectionString !== ''
  const place = telemetryPlace && ` It stores them in ${telemetryPlace}.`
  const contact = [
    address,
    telephone && `Telephone: ${telephone}`,
    email && `E-mail: [${email}](mailto:${email})`,
    webPage && `Web: [${webPage}](${webPage})`,
  ].filter(Boolean)

  const parts: Record<string, string> = {
    company: company || 'Tavrel',
    generalTerms: termsUrl && ` For everything else see our [general terms and privacy policy](${termsUrl}).`,
    telemetry: isReporting ? telemetryText : 'This installation sends no reports of usage or errors.',
    retention:
      isReporting && telemetryRetention ? `\n- The monitoring service keeps reports for ${telemetryRetention}.` : '',
    sharing: isReporting
      ? `An outside cloud provider receives the reports on our behalf, for error monitoring and hosting.${place}`
      : 'This installation shares no data with a provider of error monitoring or hosting.',
    updates: updateListUrl ? updatesText : 'It does not look for updates on the internet.',
    contact:
      contact.length > 0
        ? [company, ...contact].filter(Boolean).join('<br>')
        : 'No contact details were given for this installation. Please ask whoever supplied it to you.',
  }
  const markdown = template.replace(/\{(\w+)\}/g, (_, name: string) => parts[name])
  return marked.parse(markdown, { async: false })
}
