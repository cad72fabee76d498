// Opens the application among stand-ins, without a login or a network: see packages/stand-ins/src/demo.
import path from 'node:path'
import { findBrowser } from './find-browser.mjs'
import { root } from './first-run/run.mjs'
import { applicationScript, launch, prepare } from './launch.mjs'

await prepare()
const { buildDemo } = await import('./build.mjs') // needs the packages, which are there only now
// From the demo's home a browser that is installed in the person's would not be found.
process.env.PELMORIA_BROWSER = findBrowser()
launch(await buildDemo(path.join(root, '.cache')), [applicationScript])
