// The small helpers that the desktop shell shares with the engine. Importing them does not load the engine.
export { readJson } from './core/read-json'
export { cut, oneLine } from './core/short-text'
export { managedBin, networkHome } from './network/daemon-places'
export { readLines } from './process/read-lines'
export { runProcess } from './process/run-process'
export { spawnProcess } from './process/spawn-process'
export { machineName } from './remote/machine-name'
