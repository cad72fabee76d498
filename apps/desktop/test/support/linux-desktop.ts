import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { Readable } from 'node:stream'
import dbus from 'dbus-native'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const DESKTOP_NEEDS = ['dbus-daemon']

const WATCHER = 'org.kde.StatusNotifierWatcher'
const NOTIFICATIONS = 'org.freedesktop.Notifications'

/** Starts a private session bus with a simulated desktop. At first it has no panel and shows no notifications. */
export const startLinuxDesktop = async () => {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    // The services that the bus starts must not find the screen of whoever runs the tests.
    env: { PATH: process.env.PATH },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = await once(daemon.stdout as Readable, 'data')
  const env = { DBUS_SESSION_BUS_ADDRESS: String(address).trim() }
  const bus = dbus.sessionBus({ plainValues: true, busAddress: env.DBUS_SESSION_BUS_ADDRESS })
  /** The D-Bus names of the tray icons that programs have registered. */
  const registered: string[] = []
  /** Application, icon, title and body of each notification. The first one has the id 7. */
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
