import { settings } from '@/base/settings'

interface Link {
  title: string
  caption: string
  /** Empty where the installation has no such page. */
  link: string
  icon: string
}

const { supportUrl, codeHostingUrl, documentUrls, socialMedia } = settings

const withoutScheme = (address: string) => address.replace(/^https?:\/\//, '')

function documentLink(title: string, link: string): Link {
  return { title, caption: link && withoutScheme(supportUrl), link, icon: 'fa-thin fa-file-lines' }
}

function accountLink(title: string, icon: string, { account, url }: { account: string; url: string }): Link {
  return { title, caption: account, link: url, icon }
}

export const resourceLinks: Link[] = [
  {
    title: 'Tavrel Support Center',
    caption: withoutScheme(supportUrl),
    link: supportUrl,
    icon: 'fa-thin fa-circle-info',
  },
  { title: 'Github', caption: withoutScheme(codeHostingUrl), link: codeHostingUrl, icon: 'fak fa-github' },
  documentLink('Principles of Operation Currents', documentUrls.currents),
  documentLink('Principle of Operation Waves', documentUrls.waves),
  documentLink('Principle of Operation High Resolution', documentUrls.highResolution),
  documentLink('Integrators Guides', documentUrls.integration),
]

export const socialMediaLinks: Link[] = [
  accountLink('X / Twitter', 'fak fa-x-twitter', socialMedia.x),
  accountLink('Facebook', 'fak fa-facebook', socialMedia.facebook),
  accountLink('YouTube', 'fak fa-youtube', socialMedia.youTube),
]
