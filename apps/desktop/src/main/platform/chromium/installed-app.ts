import { randomBytes } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { MEET_ORIGIN } from '@pelmoria/contract'
import type { Session } from './devtools'
import { NOTICE_ORIGIN } from './notice-page'
import type { MadeFile } from './page-server'

/** The browser gives all windows of an app the same kind of frame, so floating windows have an app of their own. */
export type AppKind = 'framed' | 'frameless'

/** The names that the apps were installed from. They stay, while the port behind them changes with each start. */
export const PAGE_HOSTS: Record<AppKind, string> = {
  framed: 'ui.pelmoria.localhost',
  frameless: 'small.pelmoria.localhost',
}

const ID_FILES: Record<AppKind, string> = { framed: 'pelmoria-app-id', frameless: 'pelmoria-small-app-id' }

/**
 * Without these the browser asks the person. Frameless windows depend on "window-management", and a view
 * gets the microphone only when its host has it.
 */
const PERMISSIONS = ['microphone', 'notifications', 'clipboard-read', 'clipboard-write', 'window-management']

/** The pages as an installed app of the browser, with an origin and windows of its own. */
export interface InstalledApp {
  name: string
  version: string
  icon: Uint8Array
}

/** The app's id lies in the browser profile, since one without the other is of no use. */
export async function readAppId(profile: string, kind: AppKind): Promise<string> {
  const file = path.join(profile, ID_FILES[kind])
  const known = await readFile(file, 'utf8').catch(() => '') // not there before the first start
  if (/^[a-z2-7]{56}$/.test(known)) return known
  const made = newAppId()
  await mkdir(profile, { recursive: true })
  await writeFile(file, made, { flush: true })
  return made
}

/** 32 bytes that stand for a key, and the browser's mark for apps in development. */
function newAppId(): string {
  const bits = [...randomBytes(32), 0, 0, 2].map((byte) => byte.toString(2).padStart(8, '0')).join('')
  return bits.replace(/.{5}/g, (five) => 'abcdefghijklmnopqrstuvwxyz234567'.charAt(Number.parseInt(five, 2)))
}

/** The files that describe the app to the browser. */
export function appDescription({ name, version, icon }: InstalledApp, kind: AppKind): Map<string, MadeFile> {
  const manifest = {
    name,
    version,
    id: '/',
    start_url: '/index.html',
    scope: '/',
    display: 'standalone',
    ...(kind === 'frameless' && { display_override: ['unframed'] }),
    theme_color: '#f5f5f5',
    background_color: '#ffffff',
    icons: [{ src: '/.well-known/icon.png', sizes: '256x256', type: 'image/png' }],
    // The browser reads these anew at each of its starts, so a change needs no new installation.
    permissions_policy: {
      'cross-origin-isolated': ['self'],
      'clipboard-read': ['self'],
      'display-capture': ['self'],
      fullscreen: ['self'],
      'screen-wake-lock': ['self'],
      // What is not listed is refused to embedded sites without a question.
      'clipboard-write': ['self', '*'],
      ...(kind === 'framed' && { 'controlled-frame': ['self'], microphone: ['self', MEET_ORIGIN] }),
      ...(kind === 'frameless' && { 'window-management': ['self'] }),
    },
  }
  return new Map<string, MadeFile>([
    [
      '/.well-known/manifest.webmanifest',
      { type: 'application/manifest+json', body: JSON.stringify(manifest) },
    ],
    // Ordinary app windows take their icon from here.
    ['/favicon.ico', { type: 'image/png', body: icon }],
    ['/.well-known/icon.png', { type: 'image/png', body: icon }],
  ])
}

/** Settles the questions that the browser would put to the person. Call it before the origin's first window. */
export function grantPermissions(browser: Session, origin: string): void {
  const grant = (name: string, embeddedOrigin?: string) =>
    browser
      .send('Browser.setPermission', { origin, embeddedOrigin, permission: { name }, setting: 'granted' })
      .catch(() => {}) // then the browser asks
  for (const name of PERMISSIONS) void grant(name)
  void grant('notifications', NOTICE_ORIGIN)
}

/** Fails in a browser that knows no installed apps. */
export function isInstalled(browser: Session, origin: string): Promise<boolean> {
  return browser.send('PWA.getOsAppState', { manifestId: origin }).then(
    () => true,
    (error: Error) => {
      if (error.message.includes('Unknown web-app')) return false
      throw error
    },
  )
}

/** Resolves when the app's windows can be opened; true when it had to be installed for that. */
export async function ensureInstalled(browser: Session, origin: string, kind: AppKind): Promise<boolean> {
  if (await isInstalled(browser, origin)) return false
  await browser.send(
    'PWA.install',
    {
      manifestId: origin,
      installUrlOrBundleUrl: `http://${PAGE_HOSTS[kind]}`,
    },
    60_000,
  )
  return true
}
