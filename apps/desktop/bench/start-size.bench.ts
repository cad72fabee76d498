// How much the main window must load before it can be used. Unlike the time, the size is the same on every machine.
import { readFileSync, statSync } from 'node:fs'
import path from 'node:path'

const pages = path.join(String(process.env.PELMORIA_BUILD), 'ui')
const assets = readFileSync(path.join(pages, 'index.html'), 'utf8').match(/assets\/[^"]+/g) ?? []
const bytes = assets.reduce((sum, asset) => sum + statSync(path.join(pages, asset)).size, 0)

export default {
  'scripts and styles that the main window starts with': { aim: 590, unit: 'KB', run: () => bytes / 1000 },
  'their files': { aim: 7, unit: 'files', run: () => assets.length },
}
