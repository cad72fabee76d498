#!/usr/bin/env node
// The launcher of an installation. It starts the version named in the file `current`. Updates never replace this file,
// so everything else belongs in each version's own start script.
import { readFileSync } from 'node:fs'

const version = readFileSync(new URL('current', import.meta.url), 'utf8').trim()
await import(new URL(`versions/${version}/scripts/release/start.mjs`, import.meta.url).href)
