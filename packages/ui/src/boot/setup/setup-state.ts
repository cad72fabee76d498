import type { SetupStatus, SetupTool } from '@pelmoria/contract'
import type { Tone } from '../../kit'

export interface InstallNote {
  text: string
  tone: Tone
}

export interface SetupState {
  status: SetupStatus
  /** The tool that is being installed. */
  busy: SetupTool | null
  /** The result of the latest installation of each tool. */
  notes: Partial<Record<SetupTool, InstallNote>>
  /** Whether an installer of the system was opened. Nothing reports when it ends. */
  dialog: boolean
  /** Whether the installation of everything missing was attempted. */
  installTried: boolean
  loggingIn: boolean
  loginTried: boolean
  loginNote: string | null
}

export const firstState = (status: SetupStatus): SetupState => ({
  status,
  busy: null,
  notes: {},
  dialog: false,
  installTried: false,
  loggingIn: false,
  loginTried: false,
  loginNote: null,
})

/** What the person can do next, and what starts automatically. */
export const nextSteps = ({ status, busy, installTried, loggingIn, loginTried }: SetupState) => {
  const absent = status.items.filter(({ installed }) => !installed)
  const missing = absent.some(({ how }) => how !== 'manual')
  const claudeHere = status.items.some(({ tool, installed }) => tool === 'claude' && installed)
  const loginNeeded = claudeHere && status.login === 'needed'
  const onlyManualLeft = !missing && absent.length > 0
  return {
    missing,
    claudeHere,
    loginNeeded,
    /** The login starts only once everything else is installed, or was tried. */
    loginDue: loginNeeded && busy === null && !loggingIn && (!missing || installTried),
    maySkip: busy === null && claudeHere && (installTried || loginTried || loggingIn || onlyManualLeft),
  }
}
