import { MEET_ORIGIN } from '@pelmoria/contract'
import type { Session } from '../devtools'
import { PAGE_HOSTS } from '../installed-app'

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
 * A window of its own has no host to ask, so its answers are settled beforehand: all are "no". The browser still puts
 * its own question for the meeting site's microphone, and for the windows that our own page mirrors.
 */
export async function settleWindowPermissions(browser: Session): Promise<void> {
  const settle = (name: string, setting: 'denied' | 'prompt', origin?: string) =>
    browser.send('Browser.setPermission', { origin, permission: { name }, setting }).catch(() => {}) // then the browser asks
  await Promise.all([
    ...REFUSED.map((name) => settle(name, 'denied')),
    settle('microphone', 'prompt', MEET_ORIGIN),
    settle('display-capture', 'prompt', `http://${PAGE_HOSTS.framed}`),
  ])
}
