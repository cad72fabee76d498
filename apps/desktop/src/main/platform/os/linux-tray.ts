import { setTimeout as pause } from 'node:timers/promises'
import type { InterfaceDefinition, MessageBus } from 'dbus-native'
import type { Tray, TrayOptions } from '../desktop-platform'
import { readPng } from './png-pixels'

const WATCHER = 'org.kde.StatusNotifierWatcher'
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/MenuBar'

/** Delay of the icon: loading the code for the session bus would slow the start. */
const AFTER_START_MS = 1500

/** An icon in the panel of a Linux desktop. The panel reads the icon and its menu over the session bus. */
export function linuxTray(options: TrayOptions, env: NodeJS.ProcessEnv): Tray {
  let shown = false
  let removed = false
  let bus: MessageBus | undefined

  function setShown(now: boolean): void {
    if (shown === now) return
    shown = now
    options.onShown?.(now)
  }

  async function showIcon(): Promise<void> {
    await pause(AFTER_START_MS, undefined, { ref: false })
    if (removed) return
    const { default: dbus } = await import('dbus-native')
    const session = dbus.sessionBus({ plainValues: true, busAddress: env.DBUS_SESSION_BUS_ADDRESS })
    bus = session
    session.connection.on('error', () => {
      setShown(false)
    })
    await session.export(ITEM_PATH, dbus.defineInterface(trayItem(options)))
    await session.export(MENU_PATH, dbus.defineInterface(trayMenu(options)))
    // The panel may start after us, and again after a crash.
    await session.watch(`type='signal',member='NameOwnerChanged',arg0='${WATCHER}'`)
    session.connection.on('message', ({ member }) => {
      if (member === 'NameOwnerChanged') void register(session)
    })
    await register(session)
  }

  async function register(session: MessageBus): Promise<void> {
    const call = { destination: WATCHER, path: '/StatusNotifierWatcher' }
    try {
      await session.invoke({
        ...call,
        interface: WATCHER,
        member: 'RegisterStatusNotifierItem',
        signature: 's',
        body: [session.name],
      })
      const hosted = await session.invoke<boolean>({
        ...call,
        interface: 'org.freedesktop.DBus.Properties',
        member: 'Get',
        signature: 'ss',
        body: [WATCHER, 'IsStatusNotifierHostRegistered'],
      })
      setShown(hosted)
    } catch {
      setShown(false) // this desktop shows no tray icons
    }
  }

  showIcon().catch(() => {}) // no session bus, so no panel either
  return {
    get shown() {
      return shown
    },
    remove: () => {
      removed = true
      setShown(false)
      void bus?.close()
    },
  }
}

function trayItem({ icon, tip, activate }: TrayOptions): InterfaceDefinition {
  const pictures = [icon.small, icon.large].map(panelPicture)
  const click = { in: { x: 'i', y: 'i' }, handler: activate }
  return {
    name: 'org.kde.StatusNotifierItem',
    methods: {
      Activate: click,
      SecondaryActivate: click,
      ContextMenu: { in: { x: 'i', y: 'i' }, handler: () => {} },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
    },
    properties: {
      Category: { type: 's', access: 'read', value: 'ApplicationStatus' },
      Id: { type: 's', access: 'read', value: tip },
      Title: { type: 's', access: 'read', value: tip },
      Status: { type: 's', access: 'read', value: 'Active' },
      IconName: { type: 's', access: 'read', value: '' },
      IconPixmap: { type: 'a(iiay)', access: 'read', value: pictures },
      ToolTip: { type: '(sa(iiay)ss)', access: 'read', value: ['', [], tip, ''] },
      ItemIsMenu: { type: 'b', access: 'read', value: false },
      Menu: { type: 'o', access: 'read', value: MENU_PATH },
    },
  }
}

/** The picture's pixels as the panel expects them: alpha first. */
function panelPicture(png: Uint8Array): [number, number, Buffer] {
  const { width, height, rgba } = readPng(png)
  const argb = Buffer.alloc(rgba.length)
  for (let at = 0; at < rgba.length; at += 4) argb.writeUInt32BE(rgbaToArgb(rgba.readUInt32BE(at)), at)
  return [width, height, argb]
}

/** Moves the alpha byte from the end to the beginning. */
const rgbaToArgb = (rgba: number): number => ((rgba >>> 8) | (rgba << 24)) >>> 0

/** The menu as the panel reads it. Item 0 is the menu itself; its entries start at 1. */
function trayMenu({ menu }: TrayOptions): InterfaceDefinition {
  const propertiesOf = (id: number): Record<string, unknown> => {
    const entry = menu[id - 1]
    return entry ? { label: entry.label } : { 'children-display': 'submenu' }
  }
  const node = (id: number, children: unknown[] = []) => [id, propertiesOf(id), children]
  const entries = menu.map((_, index) => ['(ia{sv}av)', node(index + 1)])
  const press = (id: number, event: string) => {
    if (event === 'clicked') menu[id - 1]?.run()
  }
  return {
    name: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: {
        in: { parent: 'i', depth: 'i', names: 'as' },
        out: { revision: 'u', layout: '(ia{sv}av)' },
        handler: ({ parent }) => ({ revision: 1, layout: node(parent, parent === 0 ? entries : []) }),
      },
      GetGroupProperties: {
        in: { ids: 'ai', names: 'as' },
        out: { properties: 'a(ia{sv})' },
        handler: ({ ids }) => ids.map((id: number) => [id, propertiesOf(id)]),
      },
      GetProperty: {
        in: { id: 'i', name: 's' },
        out: { value: 'v' },
        handler: ({ id, name }) => ['s', propertiesOf(id)[name] ?? ''],
      },
      Event: {
        in: { id: 'i', event: 's', data: 'v', time: 'u' },
        handler: ({ id, event }) => press(id, event),
      },
      EventGroup: {
        in: { events: 'a(isvu)' },
        out: { unknown: 'ai' },
        handler: ({ events }) => {
          for (const [id, event] of events) press(id, event)
          return []
        },
      },
      AboutToShow: { in: { id: 'i' }, out: { changed: 'b' }, handler: () => false },
      AboutToShowGroup: {
        in: { ids: 'ai' },
        out: { changed: 'ai', unknown: 'ai' },
        handler: () => ({ changed: [], unknown: [] }),
      },
    },
    properties: {
      Version: { type: 'u', access: 'read', value: 3 },
      TextDirection: { type: 's', access: 'read', value: 'ltr' },
      Status: { type: 's', access: 'read', value: 'normal' },
      IconThemePath: { type: 'as', access: 'read', value: [] },
    },
    signals: { LayoutUpdated: { args: { revision: 'u', parent: 'i' } } },
  }
}
