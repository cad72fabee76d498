export type { AgentDesktopUpstream } from './agent-desktop-upstream'
export { startDesktopControl } from './start-desktop-control'
export { boundsOf, type DesktopWindow, envelopeOf, failed, isOwnApp, windowsIn } from './upstream-results'
