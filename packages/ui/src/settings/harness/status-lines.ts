// What each row of the section says about its tool.
import type { GraphState, HarnessStatus, ProviderState } from '@pelmoria/contract'
import { HARNESS_COPY as COPY } from './texts'

/**
 * Drops false, null, undefined and empty parts, so callers can write `condition && text` without
 * leaving a stray separator.
 */
const joined = (...parts: (string | false | null | undefined)[]) => parts.filter(Boolean).join(' · ')

export const harnessLine = ({ dir, enabled }: HarnessStatus) =>
  dir === null ? COPY.missing : enabled ? COPY.on : COPY.off

export const uvLine = ({ uv }: HarnessStatus) => (uv.installed ? COPY.installed(uv.version) : COPY.uvMissing)

/**
 * Version 1.2 with 1.3 pinned reads "설치됨 1.2 · 최신 1.3"; when both are equal the second part is
 * dropped.
 */
export const graphifyLine = ({ graphify: { installed, version, pinned } }: HarnessStatus) =>
  installed
    ? joined(COPY.installed(version), version !== pinned && COPY.graphifyPin(pinned))
    : COPY.graphifyMissing

/**
 * A provider that is not ready contributes its own note. With no provider known, the version
 * stands alone.
 */
export const codexLine = ({ codex }: HarnessStatus, provider?: ProviderState) =>
  codex.installed
    ? joined(COPY.installed(codex.version), provider?.state === 'ready' ? COPY.codexLoggedIn : provider?.note)
    : COPY.codexMissing

export const geminiChatLine = ({ state, version, runtime, note }: ProviderState) =>
  state === 'missing' ? (note ?? COPY.geminiChatMissing) : joined(COPY.installed(version), runtime, note)

/**
 * The order decides: a key from the environment is named before a stored one, and `keyEditable`
 * matters only when there is no key.
 */
export const geminiApiLine = ({ gemini }: HarnessStatus) => {
  if (!gemini.installed) return COPY.geminiMissing
  if (gemini.keyFromEnv) return COPY.geminiKeyEnv
  if (gemini.keySet) return COPY.geminiKey
  return gemini.keyEditable ? COPY.geminiNoKeyHere : COPY.geminiNoKey
}

/**
 * A null `updatedAt` leaves out the date, so a project with neither graph nor lessons reads "그래프
 * 없음 · 교훈 없음".
 */
export const graphLine = ({ state, updatedAt }: GraphState, lessons: number) =>
  joined(
    COPY.graph[state],
    updatedAt !== null && new Date(updatedAt).toLocaleDateString('ko-KR'),
    COPY.lessons(lessons),
  )
