import type { Area } from '../area'
import type { SessionManager } from '../sessions'
import { workFileMethods } from './methods'

/** The documents, whiteboards, sheets and timelines in a conversation's folder. */
export const workFilesArea = ({ sessions }: { sessions: Pick<SessionManager, 'existing'> }) =>
  ({ methods: [workFileMethods({ sessions, watch: () => {} })] }) satisfies Area
