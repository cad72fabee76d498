/*
 * Exposes the account store as named methods: a handler turns its untyped argument into a string,
 * lets the store act on the disk and logs the outcome, while the status call only reads. Errors of
 * the store pass on to the caller.
 */
import { type GoogleMethods, text } from '@pelmoria/contract'
import { errorText, type Handlers, type Log } from '../../core'
import type { GoogleStore } from './google-store'

export const googleMethods = (store: GoogleStore, log: Log): Handlers<GoogleMethods> => ({
  'google.status': async () => ({
    configured: (await store.client()) !== null,
    accounts: store.list(),
    builtIn: store.usesBuiltIn(),
    builtInAvailable: store.hasBuiltIn(),
  }),
  'google.setClient': async ({ json }) => {
    await store.setClient(text(json) ?? '')
    log('google.client', null, {})
    return { ok: true }
  },
  'google.clearClient': () => {
    store.clearClient()
    log('google.client', null, { cleared: true })
    return { ok: true }
  },
  'google.add': async ({ label }) => {
    try {
      const account = await store.add(text(label) ?? '')
      log('google.add', null, { id: account.id })
      return { account }
    } catch (error) {
      // Logged and thrown on, so a failed sign-in leaves a trace and still reaches the caller.
      log('google.add', null, { error: errorText(error) })
      throw error
    }
  },
  'google.remove': ({ id }) => {
    store.remove(text(id) ?? '')
    log('google.remove', null, { id })
    return { ok: true }
  },
})
