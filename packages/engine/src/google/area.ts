/*
 * Wires the Google features into the engine: one account store serves both the account methods and
 * the agents' tool server, and its changes go out as events. The mail tab's methods form a second
 * area, which gets its Google access from the caller.
 */
import path from 'node:path'
import type { SecretPaths } from '../approvals'
import type { Area } from '../area'
import type { AttachmentStore } from '../attachments'
import type { Core } from '../core'
import { isOwn } from '../tool-servers'
import type { VaultDeps } from '../vault'
import { GoogleStore } from './accounts/google-store'
import { googleMethods } from './accounts/methods'
import type { OAuthClient } from './accounts/oauth-client'
import { takeMailUploads } from './mailbox/mail-uploads'
import { type MailboxDeps, mailboxMethods } from './mailbox/methods'
import { reachGoogle } from './reach-google'
import { googleTools } from './tools/declared-tools'
import { FoundItems } from './tools/found-items'
import { GOOGLE_SERVER, googleMcp } from './tools/tools'

/**
 * Without a vault the store has no sealer, and linking an account fails. Without googleClient the
 * person must enter a client first.
 */
interface GoogleWorld {
  openUrl(url: string): unknown
  vault?: VaultDeps
  googleClient?: OAuthClient | null
  googleFetch?: typeof fetch
  googleOrigin?: string
}

/** The linked Google accounts, and the agents' tools for their Gmail and Drive. */
export const googleArea = (
  { dataDir, clock, emit, log }: Core,
  { world, secrets }: { world: GoogleWorld; secrets: SecretPaths },
) => {
  const { googleFetch = fetch, googleOrigin } = world
  // Swaps scheme and host but keeps path and query, so a consent URL still carries its
  // redirect_uri. Requests and the browser both go through it, which keeps a sign-in on one
  // origin.
  const atGoogleOrigin = (url: string) => (googleOrigin ? url.replace(/^https:\/\/[^/]+/, googleOrigin) : url)
  const dir = path.join(dataDir, 'google')
  const store = new GoogleStore(dir, {
    fetch: reachGoogle((url, init) => googleFetch(atGoogleOrigin(String(url)), init)),
    openUrl: (url) => world.openUrl(atGoogleOrigin(url)),
    now: () => clock.now(),
    changed: () => emit({ type: 'google.changed' }),
    builtIn: world.googleClient ?? null,
    sealer: world.vault?.sealer,
  })
  // Shared by the tool declarations and the servers made below, so it outlives a single server.
  const found = new FoundItems()
  return {
    store,
    methods: [googleMethods(store, log)],
    toolServers: [
      {
        name: GOOGLE_SERVER,
        tools: googleTools(found),
        tool: 'google',
        // list() reads the disk on each check, so the tools come with the first linked account and
        // go with the last, without a restart.
        available: (kind) => isOwn(kind) && store.list().length > 0,
        server: ({ cwd }) =>
          googleMcp({
            google: store,
            downloadDir: path.join(dir, 'downloads'),
            cwd,
            secretPath: (file) => secrets.secretPath(file),
            found,
            changed: () => emit({ type: 'mailbox.changed' }),
          }),
      },
    ],
    stop: () => store.stop(),
  } satisfies Area & { store: GoogleStore }
}

interface MailboxNeeds extends Pick<MailboxDeps, 'google' | 'autopilotDraft'> {
  attachments: AttachmentStore
}

/** The methods of the mail tab. A separate area, since it is built after the mail autopilot. */
export const mailboxArea = ({ emit }: Core, { attachments, ...needs }: MailboxNeeds) =>
  ({
    methods: [
      mailboxMethods({
        ...needs,
        uploads: (ids) => takeMailUploads(attachments, ids),
        // The same event as the agents' tools send, so a listener handles both alike.
        changed: () => emit({ type: 'mailbox.changed' }),
      }),
    ],
  }) satisfies Area
