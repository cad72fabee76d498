// Workarounds for the `gemini` program name the versions that need them. We checked 0.59 (the oldest that we start),
// 0.61 and 0.72, but not `agy`, the other program for Gemini.

export { type AcpChildDeps, startAcpChild } from './acp-child'
export { writeAskingPolicy } from './asking-policy'
export { chooseGeminiLaunch } from './choose-launch'
export { geminiTrusts } from './folder-trust'
export { FreshSessions } from './fresh-sessions'
export { hideLentKey, lentKeyEnv } from './lent-key'
export { acpSpawnEnv } from './program'
export { ACP_COPY } from './texts'
