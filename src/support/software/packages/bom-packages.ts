/** As much of a CycloneDX document as the list reads. */
export interface BillOfMaterials {
  components?: BomComponent[]
}

interface BomComponent {
  /** The package's scope. */
  group?: string
  name?: string
  version?: string
  author?: string
  description?: string
  licenses?: { license?: { id?: string; name?: string }; expression?: string }[]
  externalReferences?: { type: string; url?: string }[]
}

export type BomPackage = Record<'name' | 'version' | 'author' | 'description' | 'license' | 'websiteUrl', string>

/** Our own packages, and those that hold only type declarations. */
const hiddenScopes = ['@tavrel/', '@types/']

/** The outside packages in the document's order, each name and version once. */
export function listBomPackages({ components = [] }: BillOfMaterials): BomPackage[] {
  const packages = new Map<string, BomPackage>()
  for (const found of components.map(toPackage)) {
    const key = `${found.name} ${found.version}`
    if (!found.name || hiddenScopes.some(scope => found.name.startsWith(scope)) || packages.has(key)) continue
    packages.set(key, found)
  }
  return [...packages.values()]
}

function toPackage(component: BomComponent): BomPackage {
  const { group, name = '', version = '', author = '', description = '', licenses = [] } = component
  const licenseNames = licenses.map(({ license, expression }) => license?.id || license?.name || expression)
  const website = component.externalReferences?.find(({ type }) => type === 'website')?.url ?? ''
  return {
    name: name && group ? `${group}/${name}` : name,
    version,
    author,
    description,
    license: licenseNames.filter(Boolean).join(', '),
    websiteUrl: website.replace(/^git\+/, '').replace(/\.git$/, ''),
  }
}
