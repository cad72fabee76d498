/*
 * Maps the mod requests to calls on the mod service, looking up the conversation for a session key
 * first.
 */
import type { ModMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { SessionManager } from '../sessions'
import type { ModService } from './mod-service'

export const modMethods = (
  mods: ModService,
  sessions: Pick<SessionManager, 'existing'>,
): Handlers<ModMethods> => ({
  'mods.list': ({ sessionKey }) => ({ mods: mods.list(sessions.existing(sessionKey)), allOff: mods.allOff }),
  'mods.trust': (params) => {
    const { sessionKey } = params
    // Without a session key, the service picks the folder from the project id.
    return {
      mods: mods.trust(params, typeof sessionKey === 'string' ? sessions.existing(sessionKey) : undefined),
    }
  },
  'mods.data': async ({ sessionKey, id }) => ({
    data: await mods.data(sessions.existing(sessionKey), String(id)),
  }),
  'mods.settings': () => mods.settings(),
  'mods.setAllOff': ({ allOff }) => {
    // A value other than `true` turns the switch off.
    mods.setAllOff(allOff === true)
    return mods.settings()
  },
})
