/*
 * Connects the work files of conversations to the engine: the methods start a watcher for a
 * folder, the watchers emit change events, and the hooks end the watching.
 */
import { WORK_KINDS } from '@pelmoria/contract'
import type { Area } from '../area'
import type { Core } from '../core'
import { FolderBoards } from '../folder-boards'
import type { SessionManager } from '../sessions'
import { workFileMethods } from './methods'
import { docsDir } from './read-text'
import { workDir } from './work'

interface WorkFilesNeeds {
  sessions: Pick<SessionManager, 'existing'>
}

/** The documents, whiteboards, sheets and timelines in a conversation's folder. */
export const workFilesArea = ({ emit, clock }: Core, { sessions }: WorkFilesNeeds) => {
  // One watcher per kind, found by folder name. Documents have a fixed event; the other kinds
  // share `work.changed` and are told apart by `kind`.
  const watchers = new Map([['doc', new FolderBoards({ emit, clock, dirOf: docsDir, event: 'doc.changed' })]])
  for (const kind of WORK_KINDS) {
    const event = (sessionKey: string) => ({ type: 'work.changed', sessionKey, kind }) as const
    watchers.set(kind, new FolderBoards({ emit, clock, dirOf: (cwd) => workDir(cwd, kind), event }))
  }
  return {
    methods: [
      workFileMethods({ sessions, watch: (folder, key, cwd) => watchers.get(folder)?.watch(key, cwd) }),
    ],
    sessionHooks: {
      // Asks every watcher, since a conversation may be watched in several folders.
      forgetConversation: (key) => {
        for (const watcher of watchers.values()) watcher.forget(key)
      },
    },
    stop: () => {
      for (const watcher of watchers.values()) watcher.stop()
    },
  } satisfies Area
}
