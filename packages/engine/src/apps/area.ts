import type { Area } from '../area'
import type { Core } from '../core'
import type { ImageKeys } from '../vault'
import { AppStore } from './app-store'
import { appMethods } from './methods'
import { usedApps } from './used-apps'

interface AppsNeeds {
  /** Tells which picture and video services have a stored key. */
  imageKeys?: Pick<ImageKeys, 'has'>
  /** The assistant's folder. */
  zunDir: string
  meetingsDir: string
  /** Starts the download. */
  downloadMeetingModels(): unknown
}

/** The apps: larger features that the person turns on and off. */
export const appsArea = ({ db, settings, emit, log, dataDir }: Core, needs: AppsNeeds) => {
  const { zunDir, meetingsDir, imageKeys, downloadMeetingModels } = needs
  const store = new AppStore({
    settings,
    log,
    used: () => usedApps({ db, dataDir, folders: [zunDir], meetingsDir, imageKeys }),
    changed: (apps) => {
      emit({ type: 'apps.changed', apps })
      emit({ type: 'checks.changed' })
    },
  })
  return { store, methods: [appMethods(store, downloadMeetingModels)] } satisfies Area & { store: AppStore }
}
