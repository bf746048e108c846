/** Made by the build (`scripts/bill-of-materials.mjs`): a CycloneDX document. */
declare module 'virtual:bill-of-materials' {
  const billOfMaterials: object
  export default billOfMaterials
}
