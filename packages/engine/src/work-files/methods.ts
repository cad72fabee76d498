/*
 * Answers the requests to list and save documents and work files, to read and place canvas
 * sections, and to read a file that the conversation changed. Each handler looks up the
 * conversation by its key to get the folder, then hands over to the functions for that kind of
 * file. The handlers for documents and work files also start a watch on the way; the canvas and
 * file handlers do not.
 */
import type { WorkFileMethods, WorkKind } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { SessionManager } from '../sessions'
import { readChangedFile } from './changed-file'
import { listDocs, saveDoc } from './docs'
import { readPlaces, savePlaces } from './places'
import { docsDir } from './read-text'
import { listWork, saveWork, workDir, workKind } from './work'

interface WorkFileDeps {
  sessions: Pick<SessionManager, 'existing'>
  /** Starts to watch the folder, so that the conversation gets events for its changes. */
  watch(folder: WorkKind | 'doc', sessionKey: string, cwd: string): void
}

export const workFileMethods = ({ sessions, watch }: WorkFileDeps): Handlers<WorkFileMethods> => {
  const watchAndGetFolder = (sessionKey: string, folder: WorkKind | 'doc'): string => {
    const { cwd } = sessions.existing(sessionKey)
    // Runs before the caller lists or saves, so that a first save in a conversation is already
    // covered by the watch.
    watch(folder, sessionKey, cwd)
    return cwd
  }
  return {
    'doc.list': ({ sessionKey }) => {
      const cwd = watchAndGetFolder(sessionKey, 'doc')
      return { dir: docsDir(cwd), ...listDocs(cwd) }
    },
    'doc.save': ({ sessionKey, name, markdown, base }) =>
      saveDoc(watchAndGetFolder(sessionKey, 'doc'), name, markdown, base),
    'work.list': ({ sessionKey, kind }) => {
      // An unknown kind throws here, before a watch starts and before the kind is used to choose a
      // folder.
      const cwd = watchAndGetFolder(sessionKey, workKind(kind))
      return { dir: workDir(cwd, kind), ...listWork(cwd, kind) }
    },
    'work.save': ({ sessionKey, kind, name, text, base }) =>
      saveWork(watchAndGetFolder(sessionKey, workKind(kind)), kind, name, text, base),
    'canvas.places': ({ sessionKey }) => readPlaces(sessions.existing(sessionKey).cwd),
    'canvas.place': ({ sessionKey, sections, base }) =>
      savePlaces(sessions.existing(sessionKey).cwd, sections, base),
    'file.read': ({ sessionKey, path }) => {
      const { cwd, createdFiles } = sessions.existing(sessionKey)
      return readChangedFile(cwd, createdFiles, path)
    },
  }
}
