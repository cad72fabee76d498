// Google's sign-in, Gmail and Drive, all on one origin.
import { Traffic } from '../cloud/http'
import { listen } from '../listen'
import { Drive, driveRoutes } from './drive'
import { errorBody } from './errors'
import { gmailRoutes } from './gmail-routes'
import { Mailbox } from './mailbox'
import { type Consent, SignIn } from './sign-in'

export type { Mailbox, NewMail } from './mailbox'

export type GoogleStandIn = Awaited<ReturnType<typeof startGoogle>>

const CLIENT = { clientId: 'stand-in.apps.googleusercontent.com', clientSecret: 'stand-in-secret' }

/** `email` is the first account; further ones come into being when they are named. */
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
  /** The pages on which the browser ended, one for each sign-in. */
  const pages: Promise<string>[] = []
  const openUrl = (address: string): void =>
    void pages.push(googleFetch(address).then((page) => page.text(), String))

  return {
    url,
    email,
    /** Also has the switches `offline` and `latency`. */
    traffic,
    /** Change it before a sign-in. */
    consent,
    pages,
    mailbox: (address = email) => account(address).mailbox,
    drive: (address = email) => account(address).drive,
    refreshTokenFor: (address: string) => signIn.refreshTokenFor(address),
    refuseRefresh: (address = email) => signIn.refuseRefresh(address),
    /** The next such request is answered with this status, and not carried out. */
    failNext: (method: string, pathEnd: string, status: number) =>
      traffic.next(pathEnd, { method, status, body: errorBody(status) }),
    /** The next such request is carried out, but the line is cut before the answer. */
    cutNext: (method: string, pathEnd: string) => traffic.next(pathEnd, { method, cut: 'after' }),
    /** A `GoogleApiHandle` of the account, without a sign-in. */
    api: (address = email) => ({ token: async () => signIn.tokenFor(address), fetch: googleFetch }),
    /** The engine's dependencies that lead here. It needs a sealer too. */
    deps: { googleClient: CLIENT, googleFetch, openUrl },
    /** The client, as a person downloads it from Google's console. */
    clientJson: JSON.stringify({
      installed: { client_id: CLIENT.clientId, client_secret: CLIENT.clientSecret },
    }),
    /** The variable that leads a started application here. */
    env: { PELMORIA_GOOGLE_ORIGIN: url },
    close: () => new Promise((resolve) => server.close(resolve).closeAllConnections()),
  }
}
