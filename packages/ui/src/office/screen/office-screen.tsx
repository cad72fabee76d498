/*
 * Chooses between the list and the map with its side panel, and holds the two pieces of state that
 * the map and the panel share: the filter and the id of the picked seat. A press on the map stores
 * only that id, and each render looks the seat up again in the current view, so the panel follows
 * live changes. The map's second press and the panel's open button both get their action from
 * `openerOf`.
 */
import type { OfficeView } from '@pelmoria/contract'
import { useState } from 'react'
import { EmptyState, PageHead, ScrollArea, Segments, surfaceClass, useNarrower, useNow } from '../../kit'
import { useLounge } from '../../rooms'
import type { ScreenProps } from '../../routes/screen'
import type { Filter } from '../labels'
import { floorStyle } from '../map/floor-style'
import { OfficeMap } from '../map/office-map'
import { findSeat, ownKey, type SeatPick } from '../map-rooms'
import { FILTERS, OFFICE } from '../texts'
import { useOfficeView } from '../use-office-view'
import { officeActions } from './office-actions'
import { OfficeList } from './office-list'
import { SeatPanel } from './seat-panel'

const MAP_FROM = 1024

/** Shows who works on what: a map with a panel for the selected seat, or a list in a narrow window. */
export const OfficeScreen = (host: ScreenProps<'office'>) => {
  const { client, shell, rooms, me } = host
  const view = useOfficeView(client)
  const lounge = useLounge(rooms, Boolean(me))
  const now = useNow()
  const narrow = useNarrower(MAP_FROM)
  const [filter, setFilter] = useState<Filter>('all')
  // An id rather than the seat itself, which would go stale with the next view.
  const [pickedId, setPickedId] = useState<string>()
  const actions = officeActions(host)

  // This return comes after all hooks, so the filter and the picked seat survive while the window
  // is narrow and are back when the map returns.
  if (narrow) {
    return (
      <div className={surfaceClass('flex min-w-0 flex-1 flex-col overflow-hidden')}>
        <header className="p-4">
          <h1 className="text-xl font-semibold">{OFFICE.title}</h1>
        </header>
        {view && <OfficeList view={view} now={now} actions={actions} />}
      </div>
    )
  }

  /** Returns undefined for a seat that cannot be opened. */
  const openerOf = (pick: SeatPick) => {
    // A key from `ownKey` takes precedence and leads to that conversation. Only without one is the
    // lounge considered.
    const key = ownKey(pick)
    if (key !== null) return () => actions.onOpenSession(key, pick.table.id)
    // A lounge table carries the id of the room it stands for, so a table with id 'r1' opens the
    // lounge room 'r1'.
    const room = pick.room.lounge ? lounge?.rooms.find(({ id }) => id === pick.table.id) : undefined
    // Without a matching room this gives undefined. The map then ignores the second press, and the
    // panel receives no `onOpen`.
    return room && (() => actions.onOpenRoom(room))
  }
  // Stays undefined until the view has loaded and a seat has been pressed. Without a seat the
  // panel shows a hint to pick one.
  const pick = view && pickedId !== undefined ? findSeat(view, lounge, pickedId) : undefined

  // The panel's scroll area has the seat's id as its key. Picking another seat therefore mounts it
  // anew, with the scroll position at the top and no state left over from the previous seat.
  return (
    <div className={surfaceClass('flex min-w-0 flex-1 flex-col overflow-hidden')}>
      <div className="flex items-center justify-between gap-4 border-b px-6 py-4">
        <PageHead title={OFFICE.title} lead={OFFICE.explain} />
        <Segments label={OFFICE.filterLabel} options={FILTERS} chosen={filter} onChoose={setFilter} />
      </div>
      <div className="flex min-h-0 flex-1 bg-muted">
        <div
          className="min-w-0 flex-1 [scrollbar-gutter:stable] overflow-auto py-6 pr-4 pl-6"
          style={floorStyle}
        >
          {view && (
            <OfficeMap
              view={view}
              lounge={lounge}
              now={now}
              filter={filter}
              selected={pickedId}
              onSelect={({ id }) => setPickedId(id)}
              onOpen={(opened) => openerOf(opened)?.()}
              onMore={({ id }) => actions.onShowProject(id)}
              onDesk={actions.onOpenZun}
            />
          )}
        </div>
        <aside
          aria-label={OFFICE.picked}
          className="flex w-[clamp(280px,28%,360px)] shrink-0 flex-col border-l bg-background"
        >
          {pick ? (
            <ScrollArea key={pick.id} label={OFFICE.picked} className="min-h-0 flex-1">
              <SeatPanel
                client={client}
                atPc={shell !== undefined}
                pick={pick}
                onOpen={openerOf(pick)}
                onMessage={actions.onMessage}
              />
            </ScrollArea>
          ) : (
            <EmptyState className="flex-1">{OFFICE.pickSeat}</EmptyState>
          )}
          {view && <PanelFoot view={view} onSettings={actions.onSettings} />}
        </aside>
      </div>
    </div>
  )
}

/**
 * The split looks behind itself, so each separator stays at the end of its entry: 'a 1 · b 2'
 * becomes 'a 1 · ' and 'b 2'. `whitespace-pre` keeps the space at the end, which an inline block
 * would otherwise drop. The entries are also the React keys and must differ from one another.
 * `onSettings` is missing when the host has no `shell`, and then the note about the network has no
 * button.
 */
const PanelFoot = ({ view, onSettings }: { view: OfficeView; onSettings?: () => void }) => (
  // The padding leaves space for the team chat's floating button.
  <div className="flex flex-col gap-1 border-t p-4 pr-14">
    <h2 className="text-xs font-medium text-muted-foreground">{OFFICE.today}</h2>
    <p className="text-sm">
      {/* Breaks lines only between entries, so that a number stays beside its word. */}
      {OFFICE.todayLine(view.counts)
        .split(/(?<=· )/)
        .map((count) => (
          <span key={count} className="inline-block whitespace-pre">
            {count}
          </span>
        ))}
    </p>
    {view.team === null && (
      <p className="text-xs leading-4.5 text-muted-foreground">
        {OFFICE.noNetwork}
        {onSettings && (
          <>
            {' · '}
            <button
              type="button"
              onClick={onSettings}
              className="text-accent-text underline underline-offset-2"
            >
              {OFFICE.openNetwork}
            </button>
          </>
        )}
      </p>
    )}
  </div>
)
