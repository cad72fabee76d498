// How much must be loaded before the browser starts, and before the main window can be used. Unlike the time, the size
// is the same on every machine.
import { readFileSync, statSync } from 'node:fs'
import path from 'node:path'

const build = String(process.env.PELMORIA_BUILD)
const pages = path.join(build, 'ui')
const assets = readFileSync(path.join(pages, 'index.html'), 'utf8').match(/assets\/[^"]+/g) ?? []
const bytes = assets.reduce((sum, asset) => sum + statSync(path.join(pages, asset)).size, 0)

/** The built file and all files that it imports statically. */
const withImports = (file: string, found = new Set<string>()): Set<string> => {
  if (found.has(file)) return found
  found.add(file)
  for (const [, name = ''] of readFileSync(file, 'utf8').matchAll(/^(?:import|\}) .*"(\..+)";$/gm))
    withImports(path.resolve(path.dirname(file), name), found)
  return found
}
const beforeBrowser = [...withImports(path.join(build, 'main.mjs'))]

export default {
  'code that is loaded before the browser starts': {
    aim: 40,
    unit: 'KB',
    run: () => beforeBrowser.reduce((sum, file) => sum + statSync(file).size, 0) / 1000,
  },
  'scripts and styles that the main window starts with': { aim: 590, unit: 'KB', run: () => bytes / 1000 },
  'their files': { aim: 7, unit: 'files', run: () => assets.length },
}
