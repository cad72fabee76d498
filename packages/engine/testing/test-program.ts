/*
 * Bundles a TypeScript program into a temporary folder, so that a test can run it with plain
 * Node.js.
 */
import { symlinkSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { tempFolder } from './temp-db'

const here = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))

/** Builds a file of this folder as a Node.js script; returns the script's path. */
export const testProgram = async (name: string): Promise<string> => {
  const folder = tempFolder()
  const outfile = path.join(folder, 'program.mjs')
  // Packages stay external, so Node.js looks for them in a node_modules folder beside the script.
  // On Windows, a junction needs no special rights.
  symlinkSync(here('../../../node_modules'), path.join(folder, 'node_modules'), 'junction')
  await build({
    entryPoints: [here(name)],
    outfile,
    bundle: true,
    format: 'esm',
    platform: 'node',
    packages: 'external',
    alias: { '@pelmoria/contract': here('../../contract/src/index.ts') },
  })
  return outfile
}
