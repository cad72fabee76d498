import type { AppMethods } from '@pelmoria/contract'
import type { Handlers } from '../core'
import type { AppStore } from './app-store'
import { APP_COPY } from './texts'

export const appMethods = (apps: AppStore): Handlers<AppMethods> => ({
  'apps.list': () => ({ apps: apps.list() }),
  'apps.install': ({ id }) => {
    // Installing it means to fetch its models, and nothing here can do that yet.
    if (id === 'meeting') throw new Error(APP_COPY.notYet)
    return { apps: apps.set(id, true) }
  },
  'apps.remove': ({ id }) => ({ apps: apps.set(id, false) }),
})
