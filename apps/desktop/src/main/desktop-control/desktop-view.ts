import type { DesktopTarget } from '@pelmoria/engine'
import { systemTarget } from './commands'
import { type DesktopApp, type DesktopWindow, isOwnApp } from './upstream-results'

export const isApp = ({ key }: DesktopTarget): boolean => key.startsWith('app:')

/** The applications and windows at one moment, as targets of a command. */
export class DesktopView {
  constructor(
    readonly apps: readonly DesktopApp[],
    readonly windows: readonly DesktopWindow[],
    private readonly selfPids: ReadonlySet<number>,
  ) {}

  /**
   * The application as a target. Its key is the id or the name, since the person approves applications, not processes.
   */
  targetOf(app: DesktopApp): DesktopTarget {
    const self = isOwnApp(app, this.selfPids) || /^ai\.pelmoria\./i.test(app.bundleId ?? '')
    return { key: `app:${(app.bundleId ?? app.name).toLowerCase()}`, label: app.name, ...(self && { self }) }
  }

  ofWindow(window: DesktopWindow): DesktopTarget {
    return this.targetOf(this.appOf(window))
  }

  ofWindowId(id: unknown): DesktopTarget | undefined {
    const window = this.windows.find((one) => one.id === id)
    return window && this.ofWindow(window)
  }

  /**
   * Finds an application by name or id. If several match, ours wins: our windows belong to a browser, which may have
   * the same name as the person's own.
   */
  appNamed(nameOrId: string): DesktopTarget {
    const wanted = nameOrId.toLowerCase()
    const named = [...this.apps, ...this.windows.map((window) => this.appOf(window))]
      .filter(({ name, bundleId }) => [name.toLowerCase(), bundleId?.toLowerCase()].includes(wanted))
      .map((app) => this.targetOf(app))
    const self = /^(ai\.pelmoria\.|pelmoria)/.test(wanted)
    return ownOrFirst(named) ?? { key: `app:${wanted}`, label: nameOrId, ...(self && { self }) }
  }

  /**
   * The target at a point of the screen. The listing does not tell which window is on top, so a window of ours there
   * comes first: agents must not operate it.
   */
  atPoint(x: number, y: number): DesktopTarget {
    const there = this.windows.filter(
      ({ visible, bounds: b }) =>
        visible && b && x >= b.x && x < b.x + b.width && y >= b.y && y < b.y + b.height,
    )
    return ownOrFirst(there.map((window) => this.ofWindow(window))) ?? systemTarget('screen')
  }

  /** This application as a target, if one of its windows is visible. */
  ownVisible(): DesktopTarget | undefined {
    return this.windows
      .filter(({ visible }) => visible)
      .map((window) => this.ofWindow(window))
      .find(({ self }) => self)
  }

  private appOf({ pid, appName }: DesktopWindow): DesktopApp {
    return this.apps.find((app) => pid !== undefined && app.pid === pid) ?? { name: appName, pid }
  }
}

const ownOrFirst = (targets: DesktopTarget[]) => targets.find(({ self }) => self) ?? targets[0]
