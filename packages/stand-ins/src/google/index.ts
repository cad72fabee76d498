// A stand-in for Google's sign-in, Gmail and Drive, all on one origin.
import { Traffic } from '../cloud/http'
import { closeServer, listen } from '../listen'
import { Drive, driveRoutes } from './drive'
import { errorBody } from './errors'
import { gmailRoutes } from './gmail-routes'
import { Mailbox } from './mailbox'
import { type Consent, SignIn } from './sign-in'

export type { Mailbox, NewMail } from './mailbox'

export type GoogleStandIn = Awaited<ReturnType<typeof startGoogle>>

const CLIENT = { clientId: 'stand-in.apps.googleusercontent.com', clientSecret: 'stand-in-secret' }

/** `email` is the first account. Other accounts are created when they are first used. */
export const startGoogle = async ({ email = 'gildong@example.com', now = Date.now } = {}) => {
  const traffic = new Traffic()
  const accounts = new Map<string, { mailbox: Mailbox; drive: Drive }>()
  const account = (address: string) => {
    const found = accounts.get(address) ?? {
      mailbox: new Mailbox(address, now),
      drive: new Drive(address, now),
    }
    accounts.set(address, found)
    return found
  }
  const consent: Consent = { email }
  const signIn = new SignIn(() => consent)
  const server = traffic.serve({
    ...signIn.routes,
    ...gmailRoutes((request) => account(signIn.emailOf(request)).mailbox),
    ...driveRoutes((request) => account(signIn.emailOf(request)).drive),
  })
  const url = await listen(server)

  const googleFetch: typeof fetch = (address, init) => {
    const { pathname, search } = new URL(String(address))
    return fetch(url + pathname + search, init)
  }
  /** The text of the page on which the browser ended, for each sign-in. */
  const pages: Promise<string>[] = []
  const openUrl = (address: string): void =>
    void pages.push(googleFetch(address).then((page) => page.text(), String))

  return {
    url,
    email,
    /** Also has the settings `offline` and `latency`. */
    traffic,
    /** The person's choices on the consent page. Change them before a sign-in. */
    consent,
    pages,
    mailbox: (address = email) => account(address).mailbox,
    drive: (address = email) => account(address).drive,
    refreshTokenFor: (address: string) => signIn.refreshTokenFor(address),
    refuseRefresh: (address = email) => signIn.refuseRefresh(address),
    /** Refuses the next request with this method and end of the path. The reply has this status. */
    failNext: (method: string, pathEnd: string, status: number) =>
      traffic.next(pathEnd, { method, status, body: errorBody(status) }),
    /** Carries out the next request with this method and path ending, but closes the connection before the reply. */
    cutNext: (method: string, pathEnd: string) => traffic.next(pathEnd, { method, cut: 'after' }),
    /** A `GoogleApiHandle` for the account, without a sign-in. */
    api: (address = email) => ({ token: async () => signIn.tokenFor(address), fetch: googleFetch }),
    /** Dependencies that make an engine use this server. It also needs a `sealer`, which encrypts its stored tokens. */
    deps: { googleClient: CLIENT, googleFetch, openUrl },
    /** The OAuth client's file, as a person downloads it from Google's console. */
    clientJson: JSON.stringify({
      installed: { client_id: CLIENT.clientId, client_secret: CLIENT.clientSecret },
    }),
    /** The environment variable that makes the application use this server. */
    env: { PELMORIA_GOOGLE_ORIGIN: url },
    close: () => closeServer(server),
  }
}
