import type { FileHandle } from 'node:fs/promises'
import { fields, parseJson } from '@pelmoria/contract'
import { isAtLeast } from '../versions'
import { claudeTexts } from './texts'
import { openTranscript } from './transcript'

/** Environment variable that turns on the program's code mode. */
export const CODE_MODE_ENV = 'CLAUDE_CODE_EXPERIMENTAL_CODE_MODE'
const CODE_MODE_MIN_CLI = '2.1.330'
/** How much of a transcript is searched for its code-mode mark, which is near the beginning. */
const HEAD_BYTES = 64 * 1024

/** Why the installed program cannot run in code mode, or null. */
export const codeModeBlock = (version: string | null): string | null => {
  const release = /^[\d.]+/.exec(version ?? '')?.[0] // A pre-release of the required version is enough.
  return version && isAtLeast(release, CODE_MODE_MIN_CLI) === false
    ? claudeTexts.codeModeTooOld(version, CODE_MODE_MIN_CLI)
    : null
}

/** Claude's transcripts call code mode "repl-mode". */
const marksCodeMode = (line: string): boolean => {
  if (!line.startsWith('{"type":"repl-mode"')) return false
  const entry = fields(parseJson(line)) // The last line may be incomplete.
  return entry.type === 'repl-mode' && entry.replMode === true
}

const readHead = async (file: FileHandle): Promise<string> => {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
  return buffer.toString('utf8', 0, bytesRead)
}

/** Whether a stored conversation ran in code mode; null if it has no transcript. */
export const transcriptCodeMode = async (
  configDir: string,
  conversationId: string,
): Promise<boolean | null> => {
  const file = await openTranscript(configDir, conversationId)
  if (!file) return null
  try {
    return (await readHead(file)).split('\n').some(marksCodeMode)
  } finally {
    await file.close()
  }
}
