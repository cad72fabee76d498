import type { AppEntry, AppId } from './built-in-app'

export interface AppMethods {
  'apps.list': (p: object) => { apps: AppEntry[] }
  'apps.install': (p: { id: AppId }) => { apps: AppEntry[] }
  'apps.remove': (p: { id: AppId }) => { apps: AppEntry[] }
}

export interface AppEvents {
  'apps.changed': { apps: AppEntry[] }
}
