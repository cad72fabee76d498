import { type DirectorySession, fields, records, type TeamDirectory, text } from '@pelmoria/contract'
import { APP_AGENT, type NetworkDaemon, peerAddress } from '../network'
import { type AtComputerEnvelope, encode } from './envelope'

/** The key of the application's own mailbox. */
export const APP_KEY = 'pelmoria:app'

/** The open mailboxes of the team's applications, each with its peer address. */
export const appMailboxes = ({ sessions }: TeamDirectory): DirectorySession[] =>
  sessions
    .filter(({ agent, status }) => agent === APP_AGENT && status !== 'offline')
    .map((session) => ({ ...session, address: peerAddress(session.address) }))

/** Calls to the daemon outside the mailbox loop. All of them end when the signal aborts. */
export const appPost = (daemon: Pick<NetworkDaemon, 'ask' | 'directory'>, signal: AbortSignal) => ({
  directory: () => daemon.directory(signal),

  isApp: async (peer: string): Promise<boolean> =>
    appMailboxes(await daemon.directory(signal)).some(({ address }) => address === peer),

  /** Returns the delivery state that the daemon reports, with its note. */
  async send(to: string, envelope: AtComputerEnvelope): Promise<{ state: string | null; note: string }> {
    const message = { from: APP_KEY, to, body: encode(envelope), wake: true, notify: false, files: [] }
    const [first] = records(fields(await daemon.ask('send', message, signal)).recipients)
    return { state: text(first?.state) ?? null, note: text(first?.note) ?? '' }
  },
})

export type AppPost = ReturnType<typeof appPost>
