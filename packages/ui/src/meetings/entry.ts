/*
 * Connects the meetings feature to the rest of the app: a hook on the recorder's state, a screen
 * imported dynamically, and a screen cell offered only while the `meeting` app is shown for the
 * client.
 */
import { appShown, useApps } from '../apps'
import { lazyComponent, MicIcon } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'
import { isCapturing } from './recorder/derived'
import { useMeetingRecorderStore } from './recorder/store'

export { MeetingBars } from './bars/meeting-bars'

/** Whether this page records a meeting. */
export const useRecording = (): boolean => useMeetingRecorderStore(isCapturing)

export const meetingScreen = lazyComponent(async () => (await import('./screen/meeting-route')).MeetingRoute)

export const meetingCell: ScreenCell = {
  route: { kind: 'meeting' },
  label: '회의',
  icon: MicIcon,
  useOffered: ({ client }) => appShown(useApps(client), 'meeting'),
}
