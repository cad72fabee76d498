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
  const boards = new Map([['doc', new FolderBoards({ emit, clock, dirOf: docsDir, event: 'doc.changed' })]])
  for (const kind of WORK_KINDS) {
    const event = (sessionKey: string) => ({ type: 'work.changed', sessionKey, kind }) as const
    boards.set(kind, new FolderBoards({ emit, clock, dirOf: (cwd) => workDir(cwd, kind), event }))
  }
  return {
    methods: [
      workFileMethods({ sessions, watch: (folder, key, cwd) => boards.get(folder)?.watch(key, cwd) }),
    ],
    sessionHooks: {
      forgetConversation: (key) => {
        for (const board of boards.values()) board.forget(key)
      },
    },
    stop: () => {
      for (const board of boards.values()) board.stop()
    },
  } satisfies Area
}
