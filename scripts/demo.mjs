// Runs the application with stand-ins for all services, without a login or network: see packages/stand-ins/src/demo.
import path from 'node:path'
import { findBrowser } from './find-browser.mjs'
import { root } from './first-run/run.mjs'
import { applicationScript, launch, prepare } from './launch.mjs'

await prepare()
const { buildDemo } = await import('./build.mjs') // imported here, since the packages may only just have been installed
// The demo changes the home folder, where a browser installed for this person would not be found.
process.env.PELMORIA_BROWSER = findBrowser()
await launch(await buildDemo(path.join(root, '.cache')), [applicationScript])
