import { appShown, useApps } from '../apps'
import { lazyComponent, MicIcon } from '../kit'
import type { ScreenCell } from '../routes/screen-cell'

export { MeetingBars } from './bars/meeting-bars'

export const meetingScreen = lazyComponent(async () => (await import('./screen/meeting-route')).MeetingRoute)

export const meetingCell: ScreenCell = {
  route: { kind: 'meeting' },
  label: '회의',
  icon: MicIcon,
  useOffered: ({ client }) => appShown(useApps(client), 'meeting'),
}
