export { type AgentDesktop, startAgentDesktop } from './program'
export type { ScriptedApp, ScriptedElement, ScriptedWindow } from './scripted-desktop'
