import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const moduleName = 'virtual:bill-of-materials'

/**
 * Gives the pages the list of outside packages as a CycloneDX document. It holds all that the lock file doesn't mark as
 * for development: so whatever reaches the pages or the host must be among the `dependencies`.
 */
export function billOfMaterials() {
  let root = ''
  return {
    name: 'bill-of-materials',
    configResolved: config => void (root = config.root),
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load(id) {
      if (id !== `\0${moduleName}`) return undefined
      const components = readShippedPackages(root).map(toComponent)
      return `export default ${JSON.stringify({ bomFormat: 'CycloneDX', specVersion: '1.6', version: 1, components })}`
    },
  }
}

function readShippedPackages(root) {
  const { packages } = readJson(join(root, 'package-lock.json'))
  // The entry without a folder is the application itself.
  const shipped = Object.entries(packages).filter(([folder, { dev, devOptional }]) => folder && !dev && !devOptional)
  const manifests = shipped.map(([folder]) => join(root, folder, 'package.json'))
  // Packages for other platforms are locked but not installed.
  return manifests.filter(existsSync).map(readJson)
}

function toComponent({ name, version, description, author, license, homepage }) {
  const [bareName, group] = name.split('/').reverse()
  return {
    type: 'library',
    group,
    name: bareName,
    version,
    // A text reads "name <e-mail> (web page)".
    author: typeof author === 'string' ? author.replace(/\s*[<(].*/, '') : author?.name,
    description,
    licenses: license ? [license.includes(' ') ? { expression: license } : { license: { id: license } }] : [],
    externalReferences: homepage ? [{ type: 'website', url: homepage }] : [],
  }
}

const readJson = path => JSON.parse(readFileSync(path, 'utf8'))
