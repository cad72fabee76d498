import path from 'node:path'
import { cloudChanges } from './changes/cloud-changes'
import { watchedRpc } from './changes/watched-rpc'
import { authFunctionUrl, changesUrl } from './cloud/addresses'
import { createCloudClock } from './cloud/cloud-clock'
import type { CloudConfig } from './cloud/config'
import { clientFetch, clientHeaderValue, type Fetch } from './cloud/http'
import { githubLinker } from './cloud/link-github'
import { nextRpc, nextSelect } from './cloud/rest'
import { DesktopAuth } from './sign-in/desktop-auth'
import { desktopSignInPage } from './sign-in/sign-in-page'

export interface CloudClientOptions {
  dataDir: string
  config: CloudConfig
  webOrigin?: string
  appVersion: string
  openUrl(address: string): unknown
  /** Called when the cloud requires a newer version of the application. */
  onUpdateRequired?(): void
  fetch?: Fetch
}

export type CloudClient = ReturnType<typeof createCloudClient>

/** The parts that all services of the account share: sign-in, calls and change stream. Nothing is started here. */
export const createCloudClient = (options: CloudClientOptions) => {
  const { dataDir, config, webOrigin, appVersion, openUrl, onUpdateRequired } = options
  const client = clientHeaderValue('pc', appVersion)
  const clock = createCloudClock()
  const fetch = clientFetch({ apiUrl: config.apiUrl, client, fetch: options.fetch, onUpdateRequired, clock })
  const auth = new DesktopAuth({
    file: path.join(dataDir, 'pelmoria-session.json'),
    authUrl: authFunctionUrl(config),
    openUrl,
    webOrigin,
    signInPage: (address) => desktopSignInPage(address, config) !== null,
    fetch,
    now: clock.now,
  })
  const rpc = nextRpc(config, auth, fetch)
  const changes = cloudChanges({
    url: changesUrl(config),
    signedIn: () => auth.userId !== null,
    token: () => auth.accessToken(),
    refresh: async () => (await auth.refresh())?.accessToken ?? null,
    roomCount: async () => {
      const rooms = await rpc('room_list', {})
      return Array.isArray(rooms) ? rooms.length : 0
    },
    fetch,
    onUpdateRequired,
  })
  return {
    config,
    /** The value of the client header. */
    client,
    clock,
    /** Adds the client header to requests for the cloud's API. */
    fetch,
    auth,
    rpc: watchedRpc(rpc, changes),
    select: nextSelect(config, auth, options.fetch),
    changes,
    linkGithub: githubLinker(config, auth, fetch),
  }
}
