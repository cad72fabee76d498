import { type AppWindow, type DesktopPlatform, matchingDisplay, type Rect } from '../platform'
import { type AppMirrorDeps, createAppMirror } from './app-mirror'
import { scaled } from './geometry'
import { registerAppMirror } from './mirror-channels'

const SCREEN_RECORDING_SETTINGS =
  'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'

interface AppMirrorNeeds {
  platform: DesktopPlatform
  upstream: AppMirrorDeps['upstream']
  win(): AppWindow | null
  system?: NodeJS.Platform
}

/** With `PELMORIA_APP_MIRROR=1` a development build on Linux mirrors as on macOS, whose coordinates it shares. */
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
  // On Windows the control program counts real pixels.
  const inDevice = (rect: Rect, scale: number) => (system === 'win32' ? scaled(rect, scale) : rect)
  const mirror = createAppMirror({
    platform: system,
    upstream,
    selfPids: () => platform.processIds(),
    // The permission cannot be read. The page learns of a refusal when it asks for a capture.
    screenAccess: () => 'granted',
    openSettings: async () => {
      if (system === 'darwin') await platform.openExternal(SCREEN_RECORDING_SETTINGS)
    },
    origin: async () => (await win()?.contentOrigin()) ?? null,
    toDevice: async (rect) => inDevice(rect, (await platform.displayMatching(rect)).scale),
    workArea: async (rect) => {
      const displays = await platform.displays()
      const converted = displays.map((one) => ({ ...one, bounds: inDevice(one.bounds, one.scale) }))
      const { workArea, scale } = matchingDisplay(converted, rect)
      return inDevice(workArea, scale)
    },
  })
  registerAppMirror(platform, mirror, win)
}
