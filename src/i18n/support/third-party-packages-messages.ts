/*
 * Builds a flat table in the five languages of the component library. General names such as
 * `version` become top-level global keys when merged, so no other merged table may use them.
 */
import { defineTvMessages } from '../messages'

export const thirdPartyPackagesMessages = defineTvMessages({
  thirdPartyPackages: { en: 'Third Party Packages', es: 'Paquetes de terceros', ja: 'サードパーティのパッケージ', pt: 'Pacotes de terceiros', zh: '第三方软件包' },
  license: { en: 'License', es: 'Licencia', ja: 'ライセンス', pt: 'Licença', zh: '许可证' },
  version: { en: 'Version', es: 'Versión', ja: 'バージョン', pt: 'Versão', zh: '版本' },
  author: { en: 'Author', es: 'Autor', ja: '作者', pt: 'Autor', zh: '作者' },
  website: { en: 'Website', es: 'Sitio web', ja: 'ウェブサイト', pt: 'Site', zh: '网站' },
})
