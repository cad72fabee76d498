export type { AgentDesktopUpstream } from './agent-desktop-upstream'
export { startDesktopControl } from './start-desktop-control'
export { type DesktopWindow, envelopeOf, failed, isOwnApp, windowsIn } from './upstream-results'
