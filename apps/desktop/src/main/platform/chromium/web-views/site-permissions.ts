import { MEET_ORIGIN } from '@pelmoria/contract'
import type { Session } from '../devtools'
import { PAGE_HOSTS } from '../page-hosts'

const REFUSED = [
  'camera',
  'microphone',
  'geolocation',
  'notifications',
  'midi',
  'idle-detection',
  'local-fonts',
  'clipboard-read',
  'display-capture',
]

/**
 * Sets the permissions of sites in windows of their own, which cannot ask our page. All in `REFUSED` are denied, with
 * two exceptions for which the browser itself asks the person: the meeting site's microphone, and the windows that our
 * own page mirrors.
 */
export async function setWindowPermissions(browser: Session): Promise<void> {
  const setPermission = (name: string, setting: 'denied' | 'prompt', origin?: string) =>
    // If this fails, the browser asks the person.
    browser.send('Browser.setPermission', { origin, permission: { name }, setting }).catch(() => {})
  await Promise.all([
    ...REFUSED.map((name) => setPermission(name, 'denied')),
    setPermission('microphone', 'prompt', MEET_ORIGIN),
    setPermission('display-capture', 'prompt', `http://${PAGE_HOSTS.framed}`),
  ])
}
