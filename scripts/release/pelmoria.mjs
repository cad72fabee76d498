#!/usr/bin/env node
// The launcher of an installation: starts the version that the file `current` names. Updates never replace this file,
// so everything else belongs into the version's own start script.
import { readFileSync } from 'node:fs'

const version = readFileSync(new URL('current', import.meta.url), 'utf8').trim()
await import(new URL(`versions/${version}/scripts/release/start.mjs`, import.meta.url).href)
