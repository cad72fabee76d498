/*
 * Answers the calls that list and switch apps, and returns the whole list after each change.
 */
import type { AppMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { AppStore } from './app-store'

export const appMethods = (apps: AppStore, downloadMeetingModels: () => unknown): Handlers<AppMethods> => ({
  'apps.list': () => ({ apps: apps.list() }),
  'apps.install': async ({ id }) => {
    const list = apps.set(id, true)
    // The app is already stored as on and announced, so a failed download rejects the call but
    // leaves the app on.
    if (id === 'meeting') await downloadMeetingModels()
    return { apps: list }
  },
  'apps.remove': ({ id }) => ({ apps: apps.set(id, false) }),
})
