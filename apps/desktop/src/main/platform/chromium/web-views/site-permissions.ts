import { MEET_ORIGIN } from '@pelmoria/contract'
import type { Session } from '../devtools'

const REFUSED = [
  'camera',
  'microphone',
  'geolocation',
  'notifications',
  'midi',
  'idle-detection',
  'local-fonts',
]

/**
 * A window of its own has no host to ask, so its answers are settled beforehand: all are "no", and only the meeting
 * site may put the browser's own question about the microphone.
 */
export async function settleWindowPermissions(browser: Session): Promise<void> {
  const settle = (name: string, setting: 'denied' | 'prompt', origin?: string) =>
    browser.send('Browser.setPermission', { origin, permission: { name }, setting }).catch(() => {}) // then the browser asks
  await Promise.all([
    ...REFUSED.map((name) => settle(name, 'denied')),
    settle('microphone', 'prompt', MEET_ORIGIN),
  ])
}
