import { useLayoutEffect, useRef, useState } from 'react'
import {
  BusyDot,
  classes,
  EllipsisIcon,
  IconButton,
  Menu,
  MenuItem,
  rovingList,
  rovingStrip,
  usePopup,
} from '../kit'
import type { OfferedTab } from './rail-tab'
import { RAIL_COPY } from './texts'

interface Props {
  offered: OfferedTab[]
  shown: OfferedTab[]
  /** A column beside the rail instead of a row in the chat's header. */
  upright: boolean
  onToggle: (tab: OfferedTab) => void
}

const GAP = 4
/** From one button to the next. */
const STEP = 32 + GAP

/** A button for each tool. Closed tools that find no room in the row are in a menu at its end. */
export const RailStrip = ({ offered, shown, upright, onToggle }: Props) => {
  const [row, room] = useRoom()
  const more = usePopup('menu')
  const surplus = upright || offered.length <= room ? 0 : offered.length + 1 - room
  const hidden = surplus > 0 ? offered.filter((tab) => !shown.includes(tab)).slice(-surplus) : []

  const propsOf = (tab: OfferedTab) => ({
    disabled: tab.lacking !== undefined,
    'data-opens': tab.takesKeys && !shown.includes(tab) ? tab.id : undefined,
    onClick: () => onToggle(tab),
  })
  return (
    <div
      ref={row}
      data-guide="rail-tools"
      className={classes('flex min-w-0 gap-1', upright && 'shrink-0 flex-col py-3')}
      // The width of all buttons, so that the row grows again when there is room.
      style={upright ? undefined : { width: offered.length * STEP - GAP }}
    >
      <div
        ref={upright ? rovingList : rovingStrip}
        role="tablist"
        aria-label={RAIL_COPY.tools}
        aria-multiselectable
        aria-orientation={upright ? 'vertical' : 'horizontal'}
        className={classes('flex gap-1', upright && 'flex-col')}
      >
        {offered
          .filter((tab) => !hidden.includes(tab))
          .map((tab) => (
            <IconButton
              key={tab.id}
              role="tab"
              aria-selected={shown.includes(tab)}
              label={tab.lacking ?? tab.label}
              {...propsOf(tab)}
              className="relative"
            >
              <tab.icon size={17} />
              <Mark mark={tab.mark} />
            </IconButton>
          ))}
      </div>
      {hidden.length > 0 && (
        <>
          <IconButton {...more.button} label={RAIL_COPY.moreTools} className="relative">
            <EllipsisIcon size={17} />
            <Mark mark={hidden.find(({ mark }) => mark)?.mark} />
          </IconButton>
          <Menu popup={more} label={RAIL_COPY.moreTools}>
            {hidden.map((tab) => (
              <MenuItem key={tab.id} icon={<tab.icon size={16} />} {...propsOf(tab)}>
                {tab.lacking ?? tab.label}
              </MenuItem>
            ))}
          </Menu>
        </>
      )}
    </div>
  )
}

const Mark = ({ mark }: Pick<OfferedTab, 'mark'>) => {
  if (mark === 'busy') return <BusyDot className="absolute top-1 right-1 size-1.5" />
  return mark && <span className="absolute top-1 right-1 size-1.5 rounded-full bg-accent-text" />
}

/** How many buttons fit side by side into the element with the returned ref. */
const useRoom = () => {
  const element = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState(Number.POSITIVE_INFINITY)
  useLayoutEffect(() => {
    const { current } = element
    if (!current) return
    const measure = () => setRoom(Math.floor((current.clientWidth + GAP) / STEP))
    measure()
    const sizes = new ResizeObserver(measure)
    sizes.observe(current)
    return () => sizes.disconnect()
  }, [])
  return [element, room] as const
}
