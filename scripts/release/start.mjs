// Starts one version of an installation, after installing what is missing.
import path from 'node:path'
import { bootstrap } from '../bootstrap.mjs'
import { giveUp, root } from '../first-run/run.mjs'
import { launch } from '../launch.mjs'

// After an update, the search path still contains the Claude program of the previous version.
const ofAVersion = /[/\\]versions[/\\][\d.]+[/\\]node_modules[/\\]@anthropic-ai[/\\]/
const searchPath = process.env.PATH?.split(path.delimiter) ?? []
process.env.PATH = searchPath.filter((entry) => !ofAVersion.test(entry)).join(path.delimiter)

await launch(path.join(root, 'resources/main.mjs'), process.argv.slice(2), () =>
  bootstrap(['browser']).catch(giveUp),
)
