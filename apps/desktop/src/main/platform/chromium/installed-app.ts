import { randomBytes } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { MEET_ORIGIN } from '@pelmoria/contract'
import type { Session } from './devtools'
import { type AppKind, PAGE_HOSTS } from './page-hosts'
import type { MadeFile } from './page-server'

const ID_FILES: Record<AppKind, string> = { framed: 'pelmoria-app-id', frameless: 'pelmoria-small-app-id' }

/**
 * Permissions that the browser would otherwise ask the person for. Frameless windows need "window-management". An
 * embedded site can get the microphone only if our page has it.
 */
const PERMISSIONS = ['microphone', 'clipboard-read', 'clipboard-write', 'window-management']

/** Our pages as an app that is installed in the browser, with its own origin and windows. */
export interface InstalledApp {
  name: string
  version: string
  icon: Uint8Array
}

/**
 * Reads the app's id, or creates it. It is stored in the browser profile, since neither is of use without the other.
 */
export async function readAppId(profile: string, kind: AppKind): Promise<string> {
  const file = path.join(profile, ID_FILES[kind])
  const known = await readFile(file, 'utf8').catch(() => '') // the file does not exist before the first start
  if (/^[a-z2-7]{56}$/.test(known)) return known
  const created = newAppId()
  await mkdir(profile, { recursive: true })
  await writeFile(file, created, { flush: true })
  return created
}

/**
 * A signed app's id is its 32-byte key and a suffix for the kind of key. These are random bytes, with the suffix for
 * apps in development.
 */
function newAppId(): string {
  const bits = [...randomBytes(32), 0, 0, 2].map((byte) => byte.toString(2).padStart(8, '0')).join('')
  return bits.replace(/.{5}/g, (five) => 'abcdefghijklmnopqrstuvwxyz234567'.charAt(Number.parseInt(five, 2)))
}

/** The generated files that describe the app to the browser. */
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
    // The browser reads these each time it starts, so changes need no new installation.
    permissions_policy: {
      'cross-origin-isolated': ['self'],
      'clipboard-read': ['self'],
      'display-capture': ['self'],
      fullscreen: ['self'],
      'screen-wake-lock': ['self'],
      // An embedded site gets a permission only if its list includes the site; others are refused without a question.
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
    // The icon of ordinary app windows.
    ['/favicon.ico', { type: 'image/png', body: icon }],
    ['/.well-known/icon.png', { type: 'image/png', body: icon }],
  ])
}

/**
 * Grants the permissions, so that the browser does not ask the person. Call it before the origin opens its first
 * window.
 */
export function grantPermissions(browser: Session, origin: string): void {
  for (const name of PERMISSIONS)
    browser
      .send('Browser.setPermission', { origin, permission: { name }, setting: 'granted' })
      .catch(() => {}) // then the browser asks the person
}

/** Rejects if the browser does not support installed apps. */
export function isInstalled(browser: Session, origin: string): Promise<boolean> {
  return browser.send('PWA.getOsAppState', { manifestId: origin }).then(
    () => true,
    (error: Error) => {
      if (error.message.includes('Unknown web-app')) return false
      throw error
    },
  )
}

/** Resolves when the app's windows can be opened; true if the app was installed just now. */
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
