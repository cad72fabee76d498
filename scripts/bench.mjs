// Runs every `*.bench.ts` and prints how long a task takes as a share of another one in the same run: absolute times
// differ from machine to machine, ratios hardly do. A bench file exports its comparisons by name:
//
//   export default {
//     'newest page of a long conversation': { aim: 0.1, run: () => store.page(50), against: () => store.all() },
//   }
//
// Without `against`, `run` gives the milliseconds that are printed, or with `unit` whatever else that names.
//
// A measurement fails after five minutes, or after its own `limitMs`.
//
// What must end in good order does so in an exported function `close`.
//
// Words after `npm run bench --` choose the files whose path holds one of them. `PELMORIA_BUILD` names the built
// application, for those that need it.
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
    // A process for each file, so that none is slowed by what another left behind.
    const built = path.join(folder, file.replace(/\.tsx?$/, '.mjs'))
    const { status } = spawnSync(process.execPath, [compare, built], { stdio: 'inherit' })
    if (status !== 0) process.exitCode = 1
  }
} finally {
  removeBuild()
}
