/*
 * Connects the terminal calls to the shells. `open` and `run` start from a conversation and look
 * up its folder first, so an unknown conversation fails before any shell is touched. The other
 * calls address a running terminal by its id.
 */
import type { TerminalMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { TerminalShells } from './terminal-shells'
import { TERMINAL_COPY } from './texts'

/** `folderOf` throws when there is no conversation with that key. */
export const terminalMethods = (
  shells: TerminalShells,
  folderOf: (sessionKey: string) => string,
): Handlers<TerminalMethods> => ({
  'terminal.open': async ({ sessionKey, cols, rows, slot }) => ({
    terminal: await shells.open(sessionKey, folderOf(sessionKey), cols, rows, slot),
  }),
  'terminal.run': async ({ sessionKey, code }) => ({
    terminal: await shells.run(sessionKey, folderOf(sessionKey), requireText(code)),
  }),
  'terminal.input': ({ id, data }) => {
    shells.input(id, requireText(data))
    return { ok: true }
  },
  'terminal.resize': ({ id, cols, rows }) => {
    shells.resize(id, cols, rows)
    return { ok: true }
  },
  'terminal.kill': ({ id }) => {
    shells.kill(id)
    return { ok: true }
  },
})

/**
 * Checks at run time, since the declared types do not bind what a caller really sends. An empty
 * text passes.
 */
const requireText = (text: unknown): string => {
  if (typeof text !== 'string') throw new Error(TERMINAL_COPY.notText)
  return text
}
