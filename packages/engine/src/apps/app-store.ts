import { APP_IDS, type AppEntry, type AppId, isRecord } from '@pelmoria/contract'
import type { Log, Settings } from '../core'
import { APP_CATALOG } from './catalog'
import { APP_COPY } from './texts'
import type { AppUse } from './used-apps'

interface AppStoreDeps {
  settings: Settings
  /** What the person has used so far. Called at most once on each PC. */
  used(): AppUse
  changed(apps: AppEntry[]): void
  log: Log
}

const KEY = 'apps.installed'
/** Apps that are on if the stored choice is older than they are. */
const ON_FOR_EARLIER_PCS: readonly AppId[] = ['slides']
/** If the stored choice is older than these apps, they are on only if the person has used them. */
const DETECTED_FOR_EARLIER_PCS: readonly AppId[] = ['meeting']
/** Assumed if the traces of earlier use cannot be read. */
const USED_BY_DEFAULT: AppUse = {
  image: true,
  video: true,
  tax: false,
  dispatch: false,
  cards: false,
  slides: true,
  meeting: true,
}

/** Which of the built-in apps are on. */
export class AppStore {
  private known: AppUse | undefined

  constructor(private readonly deps: AppStoreDeps) {}

  list(): AppEntry[] {
    return APP_CATALOG.map(({ skill, needs, ...app }) => ({
      ...app,
      needs: [...needs],
      installed: this.installed(app.id),
    }))
  }

  installed(id: AppId): boolean {
    return this.state()[id]
  }

  set(id: AppId, on: boolean): AppEntry[] {
    if (!APP_IDS.includes(id)) throw new Error(APP_COPY.unknown(id))
    this.write({ ...this.state(), [id]: on })
    this.deps.log(on ? 'apps.install' : 'apps.remove', null, { id })
    const apps = this.list()
    this.deps.changed(apps)
    return apps
  }

  /** Whether agents get the tools for pictures, which also make videos. */
  get imageTools(): boolean {
    return this.installed('image') || this.installed('video')
  }

  /** The skills of apps that are off, in the form in which the Claude program's settings deny them. */
  get deniedSkills(): string[] {
    return APP_CATALOG.flatMap(({ id, skill }) => (skill && !this.installed(id) ? `Skill(${skill})` : []))
  }

  private state(): AppUse {
    this.known ??= this.read()
    return this.known
  }

  /**
   * Reads the stored choice, or derives it from earlier use. `ON_FOR_EARLIER_PCS` and `DETECTED_FOR_EARLIER_PCS` decide
   * about apps that are newer than a stored choice.
   */
  private read(): AppUse {
    const stored = this.deps.settings.getJson(KEY)
    if (!isRecord(stored)) return this.storeFirstState(this.usedOr())
    const isMissing = (id: AppId): boolean => !Object.hasOwn(stored, id)
    const used = DETECTED_FOR_EARLIER_PCS.some(isMissing) ? this.usedOr() : undefined
    const isOn = (id: AppId): boolean => {
      if (!isMissing(id)) return stored[id] === true
      return ON_FOR_EARLIER_PCS.includes(id) || (DETECTED_FOR_EARLIER_PCS.includes(id) && used?.[id] === true)
    }
    const state = Object.fromEntries(APP_IDS.map((id) => [id, isOn(id)])) as AppUse
    return used ? this.storeFirstState(state) : state
  }

  private storeFirstState(state: AppUse): AppUse {
    this.write(state)
    this.deps.log('apps.default', null, state)
    return state
  }

  private write(state: AppUse): void {
    this.deps.settings.set(KEY, JSON.stringify(state))
    this.known = state
  }

  /** What the person has used so far, or the defaults if that cannot be read. */
  private usedOr(): AppUse {
    try {
      return this.deps.used()
    } catch (error) {
      this.deps.log('apps.detect-failed', null, { error: String(error) })
      return USED_BY_DEFAULT
    }
  }
}
