import type { SetupStatus, SetupTool } from '@pelmoria/contract'
import type { Tone } from '../../kit'

export interface InstallNote {
  text: string
  tone: Tone
}

export interface SetupState {
  status: SetupStatus
  /** What is being installed now. */
  busy: SetupTool | null
  /** What the latest install of each tool came to. */
  notes: Partial<Record<SetupTool, InstallNote>>
  /** An installer of the system is open, whose end nobody reports. */
  dialog: boolean
  /** Everything missing has been tried. */
  tried: boolean
  loggingIn: boolean
  loginTried: boolean
  loginNote: string | null
}

export const firstState = (status: SetupStatus): SetupState => ({
  status,
  busy: null,
  notes: {},
  dialog: false,
  tried: false,
  loggingIn: false,
  loginTried: false,
  loginNote: null,
})

/** What follows for the person, and for what starts by itself. */
export const outlook = ({ status, busy, tried, loggingIn, loginTried }: SetupState) => {
  const absent = status.items.filter(({ installed }) => !installed)
  const missing = absent.some(({ how }) => how !== 'manual')
  const claudeHere = status.items.some(({ tool, installed }) => tool === 'claude' && installed)
  const loginNeeded = claudeHere && status.login === 'needed'
  const onlyManualLeft = !missing && absent.length > 0
  return {
    missing,
    claudeHere,
    loginNeeded,
    /** The login waits until there is nothing left to install first. */
    loginDue: loginNeeded && busy === null && !loggingIn && (!missing || tried),
    maySkip: busy === null && claudeHere && (tried || loginTried || loggingIn || onlyManualLeft),
  }
}
