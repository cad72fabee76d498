import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'
import dbus from 'dbus-native'

/** For `testWith`. */
export const DESKTOP_NEEDS = ['dbus-daemon']

const WATCHER = 'org.kde.StatusNotifierWatcher'
const NOTIFICATIONS = 'org.freedesktop.Notifications'

/**
 * Starts a session bus of our own, with a desktop that the test plays. At first it has no panel and shows no notices.
 */
export const startLinuxDesktop = async () => {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    // The services that the bus starts must not find the screen of whoever runs the tests.
    env: { PATH: process.env.PATH },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = await once(daemon.stdout as Readable, 'data')
  const env = { DBUS_SESSION_BUS_ADDRESS: String(address).trim() }
  const bus = dbus.sessionBus({ plainValues: true, busAddress: env.DBUS_SESSION_BUS_ADDRESS })
  /** The services of the panel's icons. */
  const registered: string[] = []
  /** Application, icon, title and body of each notice. Their numbers begin at 7. */
  const shown: unknown[][] = []

  const watcher = dbus.defineInterface({
    name: WATCHER,
    methods: {
      RegisterStatusNotifierItem: {
        in: { service: 's' },
        handler: ({ service }) => void registered.push(service),
      },
    },
    properties: { IsStatusNotifierHostRegistered: { type: 'b', access: 'read', value: true } },
  })
  const service = dbus.defineInterface({
    name: NOTIFICATIONS,
    methods: {
      GetCapabilities: { out: { abilities: 'as' }, handler: () => ['body', 'actions', 'body-markup'] },
      Notify: {
        in: {
          app: 's',
          replaces: 'u',
          icon: 's',
          title: 's',
          body: 's',
          actions: 'as',
          hints: 'a{sv}',
          time: 'i',
        },
        out: { id: 'u' },
        handler: ({ app, icon, title, body }) => shown.push([app, icon, title, body]) + 6,
      },
      CloseNotification: { in: { id: 'u' }, handler: ({ id }) => service.emit.NotificationClosed?.(id, 3) },
    },
    signals: {
      ActionInvoked: { args: { id: 'u', action: 's' } },
      NotificationClosed: { args: { id: 'u', reason: 'u' } },
    },
  })
  await bus.export('/StatusNotifierWatcher', watcher)
  await bus.export('/org/freedesktop/Notifications', service)

  return {
    env,
    bus,
    registered,
    shown,
    addPanel: () => bus.requestName(WATCHER, 0),
    removePanel: () => bus.releaseName(WATCHER),
    showNotices: () => bus.requestName(NOTIFICATIONS, 0),
    pressNotice: (id: number) => service.emit.ActionInvoked?.(id, 'default'),
    close: async () => {
      await bus.close()
      daemon.kill()
    },
  }
}

export type LinuxDesktop = Awaited<ReturnType<typeof startLinuxDesktop>>
