export { managedBin, networkHome } from './daemon-places'
export type { NetworkPlaces } from './network-daemon'
export type { TeamGate } from './team-gate'
