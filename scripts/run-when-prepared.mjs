// Runs the script in its first argument as soon as `launch` (launch.mjs) writes to the pipe. Until then only Node.js
// itself has started, and nothing of the application.
import { closeSync, readSync } from 'node:fs'
import { pathToFileURL } from 'node:url'

const PIPE = 3

const isPrepared = readSync(PIPE, Buffer.alloc(1)) === 1 // otherwise the pipe was closed: the preparation failed
if (!isPrepared) process.exit(1)
closeSync(PIPE)

process.argv.splice(1, 1)
await import(pathToFileURL(String(process.argv[1])).href)
