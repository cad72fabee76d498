// Runs every `*.bench.ts` and prints how long a task takes as a share of another one in the same run: absolute times
// differ from machine to machine, ratios hardly do. A bench file exports its comparisons by name:
//
//   export default {
//     'newest page of a long conversation': { aim: 0.1, run: () => store.page(50), against: () => store.all() },
//   }
//
// Without `against`, the number that `run` returns is printed: milliseconds, or the unit in `unit`.
//
// A measurement fails after five minutes, or after its own `limitMs`.
//
// An exported function `close` runs at the end, for cleanup.
//
// Words after `npm run bench --` select the files whose path contains one of them. `PELMORIA_BUILD` is the folder of the
// built application, for bench files that need it.
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import { forNode } from './build.mjs'
import { testBuild } from './testing/test-build.mjs'

const root = fileURLToPath(new URL('..', import.meta.url))
const words = process.argv.slice(2)

const files = ['packages', 'apps']
  .flatMap((folder) =>
    readdirSync(path.join(root, folder), { recursive: true }).map((file) => path.join(folder, String(file))),
  )
  .filter((file) => /\.bench\.tsx?$/.test(file) && !file.includes('node_modules'))
  .filter((file) => words.length === 0 || words.some((word) => file.includes(word)))

if (files.length === 0) {
  console.error(
    words.length === 0 ? 'There is no bench file yet.' : `No bench file matches ${words.join(' or ')}.`,
  )
  process.exit(1)
}

const removeBuild = await testBuild()
try {
  const folder = path.join(String(process.env.PELMORIA_BUILD), 'bench')
  await build({
    ...forNode,
    entryPoints: files,
    outbase: root,
    outdir: folder,
    jsx: 'automatic',
  })
  const compare = fileURLToPath(new URL('testing/compare.mjs', import.meta.url))
  for (const file of files) {
    // Each file runs in its own process, so that none is slowed down by leftovers of another.
    const built = path.join(folder, file.replace(/\.tsx?$/, '.mjs'))
    const { status } = spawnSync(process.execPath, [compare, built], { stdio: 'inherit' })
    if (status !== 0) process.exitCode = 1
  }
} finally {
  removeBuild()
}
