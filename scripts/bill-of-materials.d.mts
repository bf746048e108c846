/*
 * Types the plugin factory for TypeScript code that imports the script.
 */
import type { Plugin } from 'vite'

export function billOfMaterials(): Plugin
