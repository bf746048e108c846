export interface ConfigurationNode {
  /** The path: labels repeat, and nodes of one key would open and close together. */
  key: string
  label: string
  children?: ConfigurationNode[]
}

export function toConfigurationNode(name: string, value: unknown, parentKey = ''): ConfigurationNode {
  const key = `${parentKey}/${name}`
  if (typeof value !== 'object' || value === null) return { key, label: `${name}: ${String(value)}` }
  const children = Object.entries(value).map(([member, inner]) => toConfigurationNode(member, inner, key))
  return { key, label: name, children }
}
