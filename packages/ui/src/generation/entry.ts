import { ImageIcon, lazyComponent, PlayIcon } from '../kit'
import type { RailTab } from '../rail'
import { RAIL_LABEL } from '../rail/texts'
import { useTimelineOpening } from '../timeline/use-timeline-opening'
import { ImageButton, VideoButton } from './chat/graph-buttons'
import { useGraphOpening } from './chat/use-graph-opening'

export const imageTab: RailTab = {
  id: 'image',
  label: RAIL_LABEL.image,
  icon: ImageIcon,
  layout: 'wide',
  ownHeader: true,
  useStatus(rail, open) {
    useGraphOpening(rail, 'image', open)
    const { state, graphs } = rail.chat
    // `shown.image`: the image app is installed.
    return { offered: state.key !== null && graphs.shown.image }
  },
  button: ImageButton,
  body: lazyComponent(async () => (await import('./view/hosts')).ImageInRail),
  panel: lazyComponent(async () => (await import('./view/hosts')).ImageInPanel),
}

export const videoTab: RailTab = {
  id: 'video',
  label: RAIL_LABEL.video,
  icon: PlayIcon,
  layout: 'wide',
  ownHeader: true,
  useStatus(rail, open) {
    useGraphOpening(rail, 'video', open)
    const { state, graphs } = rail.chat
    const shown = state.key !== null && graphs.shown.video
    const hasTimelines = useTimelineOpening(rail, shown, open)
    return { offered: shown && (graphs.count.video > 0 || hasTimelines || 'while-open') }
  },
  button: VideoButton,
  body: lazyComponent(async () => (await import('./view/hosts')).VideoInRail),
  panel: lazyComponent(async () => (await import('./view/hosts')).VideoInPanel),
}
