import type { Message, MessageBus } from 'dbus-native'
import type { NoticeOptions } from '../desktop-platform'

const SERVICE = 'org.freedesktop.Notifications'

/** Shows notices through the Linux desktop. `show` rejects if the desktop shows none. */
export class LinuxNotices {
  private connection: Promise<{ bus: MessageBus; markup: boolean }> | undefined
  private readonly shown = new Map<number, NoticeOptions>()

  constructor(
    private readonly app: { name: string; iconFile: string },
    private readonly env: NodeJS.ProcessEnv,
  ) {}

  /** Returns a function that closes the notice. */
  async show(options: NoticeOptions): Promise<() => void> {
    this.connection ??= this.connect()
    const { bus, markup } = await this.connection.catch((error) => {
      this.connection = undefined // the desktop may be able to show notices later
      throw error
    })
    const { name, iconFile } = this.app
    const body = markup
      ? options.body.replace(/[&<>]/g, (letter) => `&#${letter.charCodeAt(0)};`)
      : options.body
    const id = await bus.invoke<number>({
      ...call('Notify', 'susssasa{sv}i'),
      body: [name, 0, iconFile, options.title, body, ['default', ''], {}, -1],
    })
    this.shown.set(id, options)
    options.show?.()
    return () => void bus.invoke({ ...call('CloseNotification', 'u'), body: [id] })
  }

  private async connect(): Promise<{ bus: MessageBus; markup: boolean }> {
    const { default: dbus } = await import('dbus-native')
    const bus = dbus.sessionBus({ plainValues: true, busAddress: this.env.DBUS_SESSION_BUS_ADDRESS })
    bus.connection.on('error', () => {
      this.connection = undefined
    })
    try {
      const abilities = await bus.invoke<string[]>(call('GetCapabilities'))
      await bus.watch(`type='signal',interface='${SERVICE}'`)
      // A signal may arrive together with the answer to `Notify`, which must be handled first.
      bus.connection.on('message', (message) => setImmediate(() => this.handleSignal(message)))
      return { bus, markup: abilities.includes('body-markup') }
    } catch (error) {
      void bus.close()
      throw error
    }
  }

  private handleSignal({ interface: service, member, body }: Message): void {
    if (service !== SERVICE || !body) return
    const id = Number(body[0])
    const notice = this.shown.get(id)
    if (member === 'ActionInvoked') notice?.click?.()
    if (member === 'NotificationClosed') {
      this.shown.delete(id)
      notice?.close?.()
    }
  }
}

const call = (member: string, signature?: string): Message => ({
  destination: SERVICE,
  path: '/org/freedesktop/Notifications',
  interface: SERVICE,
  member,
  signature,
})
