import { applicationScript, launch, prepare } from './launch.mjs'

await prepare()
launch(applicationScript, process.argv.slice(2))
