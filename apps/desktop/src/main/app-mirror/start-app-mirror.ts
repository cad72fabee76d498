import {
  type AppWindow,
  type DesktopPlatform,
  type Display,
  matchingDisplay,
  type Rect,
  toPixels,
} from '../platform'
import { type AppMirrorDeps, createAppMirror } from './app-mirror'
import { registerAppMirror } from './mirror-channels'

const SCREEN_RECORDING_SETTINGS =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'

interface AppMirrorNeeds {
  platform: DesktopPlatform
  upstream: AppMirrorDeps['upstream']
  win(): AppWindow | null
  system?: NodeJS.Platform
}

/**
 * With `PELMORIA_APP_MIRROR=1` a development build on Linux behaves as on macOS, which uses the same screen
 * coordinates.
 */
const runningSystem = ({ packaged }: DesktopPlatform): NodeJS.Platform =>
  process.platform === 'linux' && !packaged && process.env.PELMORIA_APP_MIRROR === '1'
    ? 'darwin'
    : process.platform

export function startAppMirror({
  platform,
  upstream,
  win,
  system = runningSystem(platform),
}: AppMirrorNeeds): void {
  // On Windows the control program uses physical pixels.
  const toDeviceRect = (displays: Display[], rect: Rect) =>
    system === 'win32' ? toPixels(displays, rect) : rect
  const mirror = createAppMirror({
    platform: system,
    upstream,
    selfPids: () => platform.processIds(),
    // We cannot read the permission for screen recording, so assume it. The page learns of a refusal when it asks for a
    // capture.
    screenAccess: () => 'granted',
    openSettings: async () => {
      if (system === 'darwin') await platform.openExternal(SCREEN_RECORDING_SETTINGS)
    },
    origin: async () => (await win()?.contentOrigin()) ?? null,
    toDevice: async (rect) => toDeviceRect(await platform.displays(), rect),
    workArea: async (rect) => {
      const displays = await platform.displays()
      const converted = displays.map((one) => ({ ...one, bounds: toDeviceRect(displays, one.bounds) }))
      return toDeviceRect(displays, matchingDisplay(converted, rect).workArea)
    },
  })
  registerAppMirror(platform, mirror, win)
}
